#include "Common/TextEncodings.h"

#include <array>
#include <string_view>

namespace vnx::Uni {
namespace {

constexpr char16_t e_undefined = 0xFFFD;

/// Latin-1, of which an encoding then replaces some stretches.
class CodeTable {
public:
    constexpr CodeTable() {
        for (char16_t code = 0; code < 256; ++code)
            m_units[code] = code;
    }
    constexpr CodeTable& Replace(size_t first_code, std::u16string_view units) {
        for (const char16_t unit : units)
            m_units[first_code++] = unit;
        return *this;
    }
    constexpr CodeTable& Undefine(size_t first_code, size_t last_code) {
        for (size_t code = first_code; code <= last_code; ++code)
            m_units[code] = e_undefined;
        return *this;
    }
    constexpr char16_t operator[](size_t code) const { return m_units[code]; }

private:
    std::array<char16_t, 256> m_units{};
};

constexpr CodeTable pdf_doc = CodeTable()
                                  .Undefine(0x01, 0x08)
                                  .Undefine(0x0B, 0x0C)
                                  .Undefine(0x0E, 0x17)
                                  .Replace(0x18, u"˘ˇˆ˙˝˛˚˜")
                                  .Replace(0x7F, u"\uFFFD•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž\uFFFD€")
                                  .Undefine(0xAD, 0xAD);

constexpr CodeTable win1252 = CodeTable().Replace(0x80, u"€\uFFFD‚ƒ„…†‡ˆ‰Š‹Œ\uFFFDŽ\uFFFD\uFFFD‘’“”•–—˜™š›œ\uFFFDžŸ");

}  // namespace

char16_t PDFDocEncoding_to_CodePoint(uint8_t code) { return pdf_doc[code]; }

char16_t Win1252_to_CodePoint(uint8_t code) { return win1252[code]; }

int CodePoint_to_PDFDocEncoding(char16_t unit) {
    if (unit < 0x100)
        return unit != 0 && pdf_doc[unit] == unit ? unit : -1;
    for (int code = 0x18; code <= 0xA0 && unit != e_undefined; ++code)
        if (pdf_doc[code] == unit)
            return code;
    return -1;
}

}  // namespace vnx::Uni
