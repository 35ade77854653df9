#include "Filters/JPXFrame.h"

#include <algorithm>
#include <array>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Filters/JP2Boxes.h"
#include "Filters/JP2Header.h"

namespace vnx::Filters {
namespace {

using Common::ByteSpan;
using Common::ReadBigEndian;

void AppendBox(std::vector<uint8_t>& out, std::string_view type, ByteSpan content) {
    out.resize(out.size() + 4);
    Common::StoreBigEndian(&out[out.size() - 4], content.size() + 8, 4);
    out.insert(out.end(), type.begin(), type.end());
    out.insert(out.end(), content.begin(), content.end());
}

std::vector<uint8_t> MakeFile(std::vector<uint8_t> header, ByteSpan codestream) {
    using namespace std::string_view_literals;
    // The size that a header gives for several codestreams isn't that of each.
    if (const ByteSpan image = JP2Box::Find(header, "ihdr"); image.size() >= 10) {
        uint8_t* const fields = header.data() + (image.data() - header.data());
        Common::StoreBigEndian(fields, ReadBigEndian(codestream, 12, 4) - ReadBigEndian(codestream, 20, 4), 4);
        Common::StoreBigEndian(fields + 4, ReadBigEndian(codestream, 8, 4) - ReadBigEndian(codestream, 16, 4), 4);
        Common::StoreBigEndian(fields + 8, ReadBigEndian(codestream, 40, 2), 2);
    }

    std::vector<uint8_t> file;
    AppendBox(file, "jP  ", Common::AsBytes("\r\n\x87\n"));
    AppendBox(file, "ftyp", Common::AsBytes("jp2 \0\0\0\0jp2 "sv));
    AppendBox(file, "jp2h", header);
    AppendBox(file, "jp2c", codestream);
    return file;
}

// ---- Motion JPEG 2000

/// Boxes with a version and flags have these first.
constexpr size_t e_full = 4;

struct Track {
    uint64_t number = UINT64_MAX;
    ByteSpan samples;  ///< The table that describes and locates them.
};

Track ReadTrack(ByteSpan boxes) {
    const ByteSpan header = JP2Box::Find(boxes, "tkhd"), media = JP2Box::Find(boxes, "mdia");
    const ByteSpan samples = JP2Box::Find(JP2Box::Find(media, "minf"), "stbl");
    const bool has_long_times = ReadBigEndian(header, 0, 1) == 1;
    const bool is_video = ReadBigEndian(JP2Box::Find(media, "hdlr"), e_full + 4, 4) == 0x76696465;  // "vide"
    const bool has_samples = ReadBigEndian(JP2Box::Find(samples, "stsz"), e_full + 4, 4) > 0;
    return is_video && has_samples ? Track{ReadBigEndian(header, has_long_times ? 20 : 12, 4), samples} : Track();
}

std::optional<JPXFrame> ReadFilm(ByteSpan file, ByteSpan film) {
    Track first;
    for (JP2Box box = JP2Box::Take(film); !box.type.empty(); box = JP2Box::Take(film))
        if (const Track track = box.type == "trak" ? ReadTrack(box.content) : Track(); track.number < first.number)
            first = track;

    const ByteSpan short_places = JP2Box::Find(first.samples, "stco"), places = JP2Box::Find(first.samples, "co64");
    const uint64_t offset =
        places.empty() ? ReadBigEndian(short_places, e_full + 4, 4) : ReadBigEndian(places, e_full + 4, 8);
    if (offset == 0 || offset >= file.size())
        return std::nullopt;
    ByteSpan sample = file.subspan(offset);
    const ByteSpan codestream = JP2Box::Find(sample, "jp2c");

    constexpr size_t e_visual_fields_size = 78;
    ByteSpan descriptions = JP2Box::Find(first.samples, "stsd");
    descriptions = descriptions.subspan(std::min(descriptions.size(), e_full + 4));
    const ByteSpan description = JP2Box::Take(descriptions).content;
    const ByteSpan header =
        JP2Box::Find(description.subspan(std::min(description.size(), e_visual_fields_size)), "jp2h");
    if (codestream.empty() || header.empty())
        return std::nullopt;
    return JPXFrame{.layers = {{MakeFile({header.begin(), header.end()}, codestream), {}, {}}}};
}

// ---- Compositions

struct Parts {
    ByteSpan defaults, composition;
    std::vector<ByteSpan> codestreams, codestream_headers, layer_headers;
};

Parts ReadParts(ByteSpan file) {
    Parts parts;
    for (JP2Box box = JP2Box::Take(file); !box.type.empty(); box = JP2Box::Take(file)) {
        if (box.type == "jp2h")
            parts.defaults = box.content;
        else if (box.type == "jpch")
            parts.codestream_headers.push_back(box.content);
        else if (box.type == "jplh")
            parts.layer_headers.push_back(box.content);
        else if (box.type == "jp2c")
            parts.codestreams.push_back(box.content);
        else if (box.type == "comp" && parts.codestreams.empty())  // who asks for the size reads no further
            parts.composition = box.content;
    }
    return parts;
}

/// The layer's opacity box says that its last channel is alpha.
std::vector<uint8_t> DefineAlpha(size_t channels, bool is_premultiplied) {
    std::vector<uint8_t> definitions(2 + 6 * channels);
    Common::StoreBigEndian(definitions.data(), channels, 2);
    for (size_t i = 0; i < channels; ++i) {
        const bool is_alpha = i + 1 == channels;
        Common::StoreBigEndian(&definitions[2 + 6 * i], i, 2);
        Common::StoreBigEndian(&definitions[4 + 6 * i], is_alpha ? 1 + is_premultiplied : 0, 2);
        Common::StoreBigEndian(&definitions[6 + 6 * i], is_alpha ? 0 : i + 1, 2);
    }
    return definitions;
}

std::vector<uint8_t> MakeLayerFile(const Parts& parts, size_t layer, size_t codestream) {
    const auto part = [](const std::vector<ByteSpan>& list, size_t index) {
        return index < list.size() ? list[index] : ByteSpan();
    };
    const ByteSpan of_codestream = part(parts.codestream_headers, codestream),
                   of_layer = part(parts.layer_headers, layer);
    std::vector<uint8_t> header;
    const auto append = [&](std::string_view type, ByteSpan own_boxes) {
        const ByteSpan own = JP2Box::Find(own_boxes, type);
        if (const ByteSpan content = own.empty() ? JP2Box::Find(parts.defaults, type) : own; !content.empty())
            AppendBox(header, type, content);
    };
    for (const std::string_view type : {"ihdr", "bpcc", "pclr", "cmap"})
        append(type, of_codestream);
    append("colr", JP2Box::Find(of_layer, "cgrp"));
    if (const ByteSpan opacity = JP2Box::Find(of_layer, "opct"); !opacity.empty() && opacity[0] <= 1)
        AppendBox(header, "cdef", DefineAlpha(ReadBigEndian(JP2Box::Find(header, "ihdr"), 8, 2), opacity[0] == 1));
    else
        append("cdef", of_layer);
    return MakeFile(std::move(header), parts.codestreams[codestream]);
}

/// One layer after the other, up to the first pause.
std::vector<JPXFrame::Layer> ReadInstructions(ByteSpan composition) {
    enum { e_has_place = 1, e_has_size = 2, e_has_life = 4, e_has_source = 32 };
    std::vector<JPXFrame::Layer> layers;
    for (JP2Box box = JP2Box::Take(composition); !box.type.empty(); box = JP2Box::Take(composition)) {
        const uint64_t fields = ReadBigEndian(box.content, 0, 2);
        size_t position = 8;
        const auto next = [&] {
            position += 4;
            return static_cast<uint32_t>(ReadBigEndian(box.content, position - 4, 4));
        };
        while (box.type == "inst" && fields != 0 && position < box.content.size()) {
            JPXFrame::Layer& layer = layers.emplace_back();
            uint32_t life = 0;
            if (fields & e_has_place)
                layer.target = {next(), next()};
            if (fields & e_has_size)
                layer.target.width = next(), layer.target.height = next();
            if (fields & e_has_life)
                life = next() & 0x7FFFFFFF, next();
            if (fields & e_has_source)
                layer.source = {next(), next(), next(), next()};
            if (life > 0)
                return layers;
        }
    }
    return layers;
}

std::optional<JPXFrame> ReadComposition(ByteSpan file) {
    const Parts parts = ReadParts(file);
    if (parts.codestreams.empty() || (parts.layer_headers.empty() && parts.composition.empty()))
        return std::nullopt;

    JPXFrame frame;
    if (const ByteSpan options = JP2Box::Find(parts.composition, "copt"); !options.empty()) {
        frame.height = static_cast<uint32_t>(ReadBigEndian(options, 0, 4));
        frame.width = static_cast<uint32_t>(ReadBigEndian(options, 4, 4));
        frame.layers = ReadInstructions(parts.composition);
    }
    if (frame.width == 0 || frame.height == 0 || frame.layers.empty())
        frame = {.layers = std::vector<JPXFrame::Layer>(1)};

    std::vector<bool> is_used(parts.codestreams.size());  // a small file must not have one drawn again and again
    for (size_t i = 0; i < frame.layers.size(); ++i) {
        const ByteSpan header = i < parts.layer_headers.size() ? parts.layer_headers[i] : ByteSpan();
        const ByteSpan registration = JP2Box::Find(header, "creg");
        const size_t codestream = registration.size() >= 6 ? ReadBigEndian(registration, 4, 2) : i;
        if (codestream >= is_used.size() || is_used[codestream])
            continue;
        is_used[codestream] = true;
        frame.layers[i].file = MakeLayerFile(parts, i, codestream);
    }
    std::erase_if(frame.layers, [](const JPXFrame::Layer& layer) { return layer.file.empty(); });
    return frame.layers.empty() ? std::nullopt : std::optional(std::move(frame));
}

}  // namespace

std::vector<uint8_t> WrapCodestream(ByteSpan codestream) {
    const uint64_t channels = ReadBigEndian(codestream, 40, 2);
    const auto depth = static_cast<uint8_t>(ReadBigEndian(codestream, 42, 1));
    const uint8_t color_space = channels < 3    ? JP2Header::e_gray
                                : channels == 4 ? JP2Header::e_cmyk
                                                : JP2Header::e_srgb;
    std::vector<uint8_t> header;
    // `MakeFile` fills in the size and the channels.
    AppendBox(header, "ihdr", std::array<uint8_t, 14>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, depth, 7});
    AppendBox(header, "colr", std::array<uint8_t, 7>{1, 0, 0, 0, 0, 0, color_space});
    return MakeFile(std::move(header), codestream);
}

std::optional<JPXFrame> JPXFrame::Read(ByteSpan file) {
    if (!JP2Header::HasSignature(file))
        return std::nullopt;
    const ByteSpan film = JP2Box::Find(file, "moov");
    return film.empty() ? ReadComposition(file) : ReadFilm(file, film);
}

}  // namespace vnx::Filters
