#include "Filters/JPEGSegments.h"

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"

namespace vnx::Filters::JPEG {

std::vector<Segment> FindSegments(Common::ByteSpan file) {
    std::vector<Segment> segments;
    const std::string_view text = Common::AsText(file);
    for (size_t at = text.starts_with("\xFF\xD8") ? 2 : text.size(); at < text.size(); at = segments.back().end) {
        const size_t start = text.find('\xFF', at), marker = text.find_first_not_of('\xFF', start);
        if (marker == text.npos || file[marker] == e_end_of_image || file[marker] == e_start_of_scan)
            break;
        const size_t length = Common::ReadBigEndian(file, marker + 1, 2);
        if (length < 2 || marker + 1 + length >= file.size())
            break;
        segments.push_back({file[marker], start, marker + 3, marker + 1 + length});
    }
    return segments;
}

}  // namespace vnx::Filters::JPEG
