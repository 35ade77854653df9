#include "SDF/Save/JBIG2Queue.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/FilterReader.h"
#include "Filters/JBIG2/JBIG2Encoder.h"
#include "Filters/MemoryFilter.h"
#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/StreamFilters.h"

namespace vnx::SDF {
namespace {

Filters::BilevelImage ReadImage(const Obj& image) {
    const int width = image.GetValue("Width")->GetInt(), height = image.GetValue("Height")->GetInt();
    const uint64_t pixel_count = Common::CheckedProduct(width, height);
    VNX_CHECK(pixel_count > 0 && pixel_count <= Common::Limits::max_image_pixels, "Bad image size");

    Filters::BilevelImage bitmap(width, height);
    const std::unique_ptr<Filters::Filter> data = image.GetDecodedStream();
    Filters::FilterReader reader(*data);
    std::vector<uint8_t> row((static_cast<size_t>(width) + 7) / 8);
    for (int y = 0; y < height; ++y) {
        std::fill(row.begin() + reader.Read(row), row.end(), 0xFF);
        for (int x = 0; x < width; ++x)
            bitmap.Row(y)[x] = !(row[x / 8] >> (7 - x % 8) & 1);  // black is 0 here, and 1 in JBIG2
    }
    VNX_CHECK(!HasEndedEarly(*data), "The image in object " + std::to_string(image.GetObjNum()) + " is damaged");
    return bitmap;
}

void StoreEncoded(Obj& image, std::span<const uint8_t> data, Obj* globals) {
    Filters::ExtBufInputFilter source(data);
    image.As<FileStream>()->SetRawData(source);
    image.PutName("Filter", "JBIG2Decode");
    image.Erase("DecodeParms");
    if (globals)
        image.PutDict("DecodeParms")->Put("JBIG2Globals", globals);
}

void KeepSmaller(Obj& image, Obj& alternative) {
    DocImpl& doc = image.GetDoc()->GetImpl();
    if (alternative.GetRawStreamLength() < image.GetRawStreamLength())
        doc.Swap(image.GetObjNum(), alternative.GetObjNum());
    doc.FreeObj(&alternative);
}

void EncodeBatch(std::span<Obj* const> images, std::map<Obj*, Obj*>& alternatives) {
    EncodeAsJBIG2(images);
    for (Obj* image : images)
        if (const auto entry = alternatives.extract(image); entry && entry.mapped()->IsStream())
            KeepSmaller(*image, *entry.mapped());
}

/// A queued record may have been freed since, and its number given to something else.
bool IsStillBilevel(const Obj& record) {
    return record.IsStream() && (record.FindBool("ImageMask") || record.FindInt("BitsPerComponent") == 1);
}

}  // namespace

JBIG2Queue& JBIG2Queue::Of(DocImpl& doc) {
    struct Holder : DocAttachment {
        JBIG2Queue queue;
    };
    return doc.GetAttachment<Holder>().queue;
}

void EncodeAsJBIG2(std::span<Obj* const> images) {
    Filters::JBIG2Encoder encoder;
    for (const Obj* image : images)
        encoder.AddPage(ReadImage(*image));
    const std::vector<uint8_t> symbols = encoder.EncodeGlobals();
    Obj* globals = symbols.empty() ? nullptr : images.front()->GetDoc()->CreateIndirectStream(symbols);
    for (size_t i = 0; i < images.size(); ++i)
        StoreEncoded(*images[i], encoder.EncodePage(i), globals);
}

void EncodeQueuedJBIG2(JBIG2Queue& queue) {
    std::erase_if(queue.images, [](const Obj* image) { return !IsStillBilevel(*image); });
    while (!queue.images.empty()) {
        const size_t count = std::min<size_t>(std::max(queue.batch_size, 1), queue.images.size());
        EncodeBatch(std::span(queue.images).first(count), queue.alternatives);
        queue.images.erase(queue.images.begin(), queue.images.begin() + count);
    }
    queue.alternatives.clear();
}

}  // namespace vnx::SDF
