#include "Convert/Office/MathLetters.h"

#include "Common/UString.h"
#include "Common/Unicode.h"

namespace vnx::PDF::convert_detail {

std::string UseOrdinaryLetters(std::string_view utf8) {
    constexpr std::u32string_view latin = U"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz",
                                  greek = U"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡϴΣΤΥΦΧΨΩ∇αβγδεζηθικλμνξοπρςστυφχψω∂ϵϑϰϕϱϖ";
    std::u32string text = UString::FromUtf8(utf8).ConvertToUtf32();
    for (char32_t& letter : text) {
        // Of each there are three alphabets in a row: bold, slanted, and both.
        const size_t latin_place = letter - U'\U0001D400', greek_place = letter - U'\U0001D6A8',
                     digit = letter - U'\U0001D7CE';
        if (latin_place < 3 * latin.size())
            letter = latin[latin_place % latin.size()];
        else if (greek_place < 3 * greek.size())
            letter = greek[greek_place % greek.size()];
        else if (digit < 10)
            letter = U'0' + digit;
        else if (letter == U'ℎ')  // which had its place before the others
            letter = U'h';
    }
    return Uni::FromUTF32Native(text);
}

}  // namespace vnx::PDF::convert_detail
