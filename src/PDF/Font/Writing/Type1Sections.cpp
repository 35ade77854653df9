#include "PDF/Font/Writing/Type1Sections.h"

#include "Common/ByteOrder.h"
#include "Common/Exception.h"

namespace vnx::PDF::Fnt {
namespace {

constexpr uint8_t e_pfb_marker = 0x80, e_pfb_text = 1, e_pfb_binary = 2;

/// Moves the segments of one type that come next into `data`, and returns their size. Some files cut a section up.
size_t TakeSegments(Common::ByteSpan& file, uint8_t type, std::vector<uint8_t>& data) {
    constexpr size_t e_header_size = 6;
    const auto is_next = [&] { return file.size() >= e_header_size && file[0] == e_pfb_marker && file[1] == type; };
    VNX_CHECK(is_next(), "Could not parse PFB font");

    const size_t before = data.size();
    while (is_next()) {
        const size_t size = Common::ReadLittleEndian(file, 2, 4);
        VNX_CHECK(size <= file.size() - e_header_size, "Could not parse PFB font");
        data.insert(data.end(), file.begin() + e_header_size, file.begin() + e_header_size + size);
        file = file.subspan(e_header_size + size);
    }
    return data.size() - before;
}

Type1Sections ReadPFB(Common::ByteSpan file) {
    Type1Sections sections;
    sections.length1 = TakeSegments(file, e_pfb_text, sections.data);
    sections.length2 = TakeSegments(file, e_pfb_binary, sections.data);
    sections.length3 = TakeSegments(file, e_pfb_text, sections.data);
    return sections;
}

bool IsBlank(char c) { return c == '\n' || c == '\r' || c == ' '; }

/// Where the 512 zeros before the last "cleartomark" begin.
size_t FindTrailer(std::string_view text, size_t cipher_begin) {
    size_t place = text.rfind("cleartomark");
    VNX_CHECK(place != text.npos && place > cipher_begin, "Could not parse PFA font - section 3");
    for (int zeros = 0; zeros < 512; --place) {
        VNX_CHECK(place > cipher_begin && (text[place - 1] == '0' || IsBlank(text[place - 1])),
                  "Could not parse PFA font - section 3");
        zeros += text[place - 1] == '0';
    }
    return place;
}

Type1Sections ReadPFA(Common::ByteSpan file) {
    constexpr std::string_view e_eexec = "currentfile eexec";
    const std::string_view text = Common::AsText(file);
    VNX_CHECK(text.starts_with("%!"), "Could not parse PFA font");
    VNX_CHECK(text.find(e_eexec) != text.npos, "Could not parse PFA font - section 1");

    size_t cipher = text.find(e_eexec) + e_eexec.size();
    for (int i = 0; i < 2 && cipher < text.size() && IsBlank(text[cipher]); ++i)
        ++cipher;
    const size_t trailer = FindTrailer(text, cipher);
    return {std::vector(file.begin(), file.end()), cipher, trailer - cipher, file.size() - trailer};
}

}  // namespace

Type1Sections DetermineType1Lengths(Common::ByteSpan file) {
    VNX_CHECK(!file.empty() && (file[0] == e_pfb_marker || file[0] == '%'), "Could not parse Type1 font");
    return file[0] == e_pfb_marker ? ReadPFB(file) : ReadPFA(file);
}

}  // namespace vnx::PDF::Fnt
