/*
 * Finds the size and colour count of JPEG and JPEG 2000 pictures. OfJPEG takes them from the
 * decompressor's header. OfJPX reads ahead until FindSizeSegment succeeds, then prefers the size
 * in a composition box; failing that, it computes the size from the segment and lets a JP2 header
 * overrule the component count.
 */
#include "Filters/CodedGeometry.h"

#include <algorithm>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Common/Numeric.h"
#include "Filters/JP2Boxes.h"
#include "Filters/JP2Header.h"
#include "Filters/JPEGDecompressor.h"
#include "Filters/OpenJPEG.h"

namespace vnx::Filters {
namespace {

constexpr size_t e_max_header_size = 16 << 20;

/// The start of the codestream, up to the sampling of its first component. Empty when `file` ends before that.
Common::ByteSpan FindSizeSegment(Common::ByteSpan file) {
    // The last bytes needed are the sampling steps at 43 and 44.
    constexpr ptrdiff_t size = 45;
    const ptrdiff_t start = Common::Find(file, Common::AsBytes(OpenJPEG::e_codestream_start));
    return start >= 0 && start + size <= std::ssize(file) ? file.subspan(start, size) : Common::ByteSpan();
}

/// In samples of the first component, as the decoder delivers them. `axis`: 0 for the width, 1 for the height.
int GetExtent(Common::ByteSpan size_segment, size_t axis) {
    // A step of 0 counts as 1, since it would divide by zero below.
    const int64_t step = std::max<int64_t>(size_segment[43 + axis], 1);
    // Each edge is rounded up by itself, before the subtraction. With edges at 100 and 1 and a
    // step of 2, that gives 50 - 1 = 49, where rounding half of 99 would give 50.
    const auto edge = [&](size_t field) {
        return (static_cast<int64_t>(Common::ReadBigEndian(size_segment, field + 4 * axis, 4)) + step - 1) / step;
    };
    const int64_t extent = edge(8) - edge(16);
    VNX_CHECK(extent > 0, OpenJPEG::e_failure);
    return Common::SaturateCast<int>(extent);
}

}  // namespace

CodedGeometry CodedGeometry::OfJPEG(Filter& data, int fallback_height) {
    FilterReader reader(data);
    JPEGDecompressor decompressor(reader, JPEGDecompressor::e_fail);
    decompressor.ReadHeader(fallback_height);
    const jpeg_decompress_struct& info = decompressor.Info();
    return {static_cast<int>(info.image_width), static_cast<int>(info.image_height), info.num_components};
}

CodedGeometry CodedGeometry::OfJPX(Filter& data) {
    constexpr size_t usual_header_size = 4096;
    FilterReader reader(data);
    std::vector<uint8_t> file;
    while (FindSizeSegment(file).empty()) {
        const size_t known = file.size();
        // Tested before the buffer doubles, so up to twice the limit can be held.
        VNX_CHECK(known <= e_max_header_size, OpenJPEG::e_failure);
        file.resize(std::max(2 * known, usual_header_size));
        // Cuts the buffer to what was really read. If it has not grown, the data ended without a
        // size segment, and the next check throws.
        file.resize(known + reader.Read(std::span(file).subspan(known)));
        VNX_CHECK(file.size() > known, OpenJPEG::e_failure);
    }

    // The box stores the height first, at 0, and the width at 4.
    if (const Common::ByteSpan options = JP2Box::Find(JP2Box::Find(file, "comp"), "copt"); !options.empty())
        return {Common::SaturateCast<int>(Common::ReadBigEndian(options, 4, 4)),
                Common::SaturateCast<int>(Common::ReadBigEndian(options, 0, 4)), 3};

    const Common::ByteSpan size_segment = FindSizeSegment(file);
    int colors = static_cast<int>(Common::ReadBigEndian(size_segment, 40, 2));
    bool has_inks = false;
    if (const std::optional<JP2Header> header = JP2Header::Read(file)) {
        colors = header->color_space == JP2Header::e_gray ? 1 : header->channels - header->alpha_channels;
        has_inks = header->color_space == JP2Header::e_cmyk && header->profile.empty();
    }
    return {GetExtent(size_segment, 0), GetExtent(size_segment, 1), colors, has_inks};
}

}  // namespace vnx::Filters
