#include "Image/JXRDecoder.h"

#ifndef CORVIX_JPEG_XR

std::optional<vnx::Img::JXRPixels> vnx::Img::DecodeJXR(std::span<const uint8_t>) { return std::nullopt; }

#else

#include <algorithm>
#include <cstring>
#include <memory>

#include "Common/Exception.h"
#include "Platform/Isolation.h"

// Last, and in this file only: it defines macros with everyday names.
#include <JXRGlue.h>
#undef min
#undef max

namespace vnx::Img {
namespace {

// Callers rely on this text, with its line feed: never mend it.
constexpr const char* e_unreadable = "Failed to attach stream to decoder\n";

/// The library reads whole packets, also beyond the end of the file, and doesn't mind getting less.
struct FileStream : WMPStream {
    explicit FileStream(std::span<const uint8_t> bytes) : WMPStream{}, file(bytes) {
        Read = [](WMPStream* stream, void* buffer, size_t size) -> ERR {
            FileStream& self = Of(stream);
            const auto rest = self.file.subspan(std::min(self.position, self.file.size()));
            const size_t count = std::min(size, rest.size());
            std::fill_n(std::copy_n(rest.data(), count, static_cast<uint8_t*>(buffer)), size - count, 0);
            self.position += size;
            return count > 0 || size == 0 ? WMP_errSuccess : WMP_errFileIO;
        };
        SetPos = [](WMPStream* stream, size_t offset) -> ERR {
            Of(stream).position = offset;
            return WMP_errSuccess;
        };
        GetPos = [](WMPStream* stream, size_t* offset) -> ERR {
            *offset = Of(stream).position;
            return WMP_errSuccess;
        };
        EOS = [](WMPStream* stream) -> Bool { return Of(stream).position >= Of(stream).file.size(); };
    }

    static FileStream& Of(WMPStream* stream) { return *static_cast<FileStream*>(stream); }

    std::span<const uint8_t> file;
    size_t position = 0;
};

struct Release {
    void operator()(PKImageDecode* decoder) const { decoder->Release(&decoder); }
};

struct Depth {
    BITDEPTH_BITS kind;
    size_t bits;
    JXRPixels::Numbers numbers;
};

constexpr Depth depths[] = {
    {BD_1,   1,  JXRPixels::e_unsigned     },
    {BD_8,   8,  JXRPixels::e_unsigned     },
    {BD_16,  16, JXRPixels::e_unsigned     },
    {BD_32,  32, JXRPixels::e_unsigned     },
    {BD_16S, 16, JXRPixels::e_fixed_point  },
    {BD_32S, 32, JXRPixels::e_fixed_point  },
    {BD_16F, 16, JXRPixels::e_float        },
    {BD_32F, 32, JXRPixels::e_float        },
    {BD_5,   16, JXRPixels::e_packed_555   },
    {BD_565, 16, JXRPixels::e_packed_565   },
    {BD_10,  32, JXRPixels::e_packed_101010},
};

bool IsKnownColorFormat(COLORFORMAT format) {
    return format == Y_ONLY || format == CF_RGB || format == CF_RGBE || format == CMYK || format == NCOMPONENT;
}

std::optional<JXRFormat> Describe(const PKImageDecode& decoder) {
    PKPixelInfo format{};
    format.pGUIDPixFmt = &decoder.guidPixFormat;
    if (PixelFormatLookup(&format, LOOKUP_FORWARD) != WMP_errSuccess || !IsKnownColorFormat(format.cfColorFormat))
        return std::nullopt;
    const auto found = std::ranges::find(depths, format.bdBitDepth, &Depth::kind);
    if (found == std::end(depths))
        return std::nullopt;
    const bool is_rgbe = format.cfColorFormat == CF_RGBE;
    const Depth depth = is_rgbe ? Depth{BD_8, 32, JXRPixels::e_rgbe} : *found;

    // The container names the format, for which we make room; the codestream decides what the library writes.
    const CWMImageInfo& stored = decoder.WMP.wmiI;
    if ((stored.bdBitDepth == BD_1alt ? BD_1 : stored.bdBitDepth) != format.bdBitDepth ||
        stored.cfColorFormat != format.cfColorFormat || decoder.WMP.wmiSCP.cChannel > format.cChannel)
        return std::nullopt;

    return JXRFormat{
        .layout = {decoder.uWidth, decoder.uHeight, depth.bits, format.cbitUnit / depth.bits},
        .colors = format.cfColorFormat == Y_ONLY       ? JXRPixels::e_gray
                  : format.cfColorFormat == CMYK       ? JXRPixels::e_cmyk
                  : format.cfColorFormat == NCOMPONENT ? JXRPixels::e_n_channels
                                                       : JXRPixels::e_rgb,
        .numbers = depth.numbers,
        .channels = is_rgbe ? 3 : format.cChannel,
        .has_alpha = (format.grBit & PK_pixfmtHasAlpha) != 0,
        .is_premultiplied = (format.grBit & PK_pixfmtPreMul) != 0,
        .x_resolution = decoder.fResX,
        .y_resolution = decoder.fResY,
    };
}

std::span<const uint8_t> FindProfile(const PKImageDecode& decoder, std::span<const uint8_t> file) {
    const size_t offset = decoder.WMP.wmiDEMisc.uColorProfileOffset,
                 size = decoder.WMP.wmiDEMisc.uColorProfileByteCount;
    return offset > 0 && offset + size <= file.size() ? file.subspan(offset, size) : file.first(0);
}

/// The format, the samples and the profile, one after the other; nothing on failure.
std::vector<uint8_t> Decode(PKImageDecode& decoder, std::span<const uint8_t> file) {
    FileStream stream(file);
    VNX_CHECK(decoder.Initialize(&decoder, &stream) == WMP_errSuccess, e_unreadable);
    const std::optional<JXRFormat> format = Describe(decoder);
    if (!format || format->layout.height == 0)
        return {};

    const std::span<const uint8_t> profile = FindProfile(decoder, file);
    std::vector<uint8_t> result(sizeof(JXRFormat) + format->layout.GetSize() + profile.size());
    constexpr uint8_t image_and_alpha = 2;
    decoder.WMP.wmiI.bRGB = true;
    decoder.WMP.wmiSCP.uAlphaMode = format->has_alpha ? image_and_alpha : 0;
    const PKRect all{0, 0, static_cast<I32>(decoder.uWidth), static_cast<I32>(decoder.uHeight)};
    if (decoder.Copy(&decoder, &all, &result[sizeof(JXRFormat)], static_cast<U32>(format->layout.GetRowSize())) !=
        WMP_errSuccess)
        return {};
    std::memcpy(result.data(), &*format, sizeof(JXRFormat));
    std::ranges::copy(profile, result.end() - profile.size());
    return result;
}

}  // namespace

std::optional<JXRPixels> DecodeJXR(std::span<const uint8_t> file) {
    constexpr int ample_seconds = 120;
    PKImageDecode* created = nullptr;
    PKImageDecode_Create_WMP(&created);  // here, so that the other process need not load the library
    const std::unique_ptr<PKImageDecode, Release> decoder(created);
    VNX_CHECK(decoder, e_unreadable);

    const auto result = Platform::RunIsolated([&] { return Decode(*decoder, file); }, ample_seconds);
    if (!result || result->size() < sizeof(JXRFormat))
        return std::nullopt;
    JXRFormat format;
    std::memcpy(&format, result->data(), sizeof format);
    const auto samples = result->begin() + sizeof format;
    const ptrdiff_t size = format.layout.GetSize();
    VNX_CHECK(size <= result->end() - samples, e_unreadable);
    return JXRPixels{format, std::vector(samples, samples + size), std::vector(samples + size, result->end())};
}

}  // namespace vnx::Img

#endif
