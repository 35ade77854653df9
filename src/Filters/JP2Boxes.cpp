/*
 * Splits JP2 data into boxes, shortening the caller's span with each one taken.
 */
#include "Filters/JP2Boxes.h"

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"

namespace vnx::Filters {

JP2Box JP2Box::Take(Common::ByteSpan& boxes) {
    // A length of 1 means that the real one follows the type in 8 bytes. It includes the header:
    // 24 leaves 8 bytes of content.
    const bool is_long = Common::ReadBigEndian(boxes, 0, 4) == 1;
    const size_t header_size = is_long ? 16 : 8;
    uint64_t length = Common::ReadBigEndian(boxes, is_long ? 8 : 0, is_long ? 8 : 4);
    if (length == 0 || length > boxes.size())
        length = boxes.size();
    if (length < header_size) {
        // Dropping the rest ends the search in Find.
        boxes = {};
        return {};
    }
    const JP2Box box{Common::AsText(boxes.subspan(4, 4)), boxes.subspan(header_size, length - header_size)};
    boxes = boxes.subspan(length);
    return box;
}

Common::ByteSpan JP2Box::Find(Common::ByteSpan boxes, std::string_view type) {
    for (JP2Box box = Take(boxes); !box.type.empty(); box = Take(boxes))
        if (box.type == type)
            return box.content;
    return {};
}

}  // namespace vnx::Filters
