#include "Common/UString.h"
#include "Common/Unicode.h"
#include "Support/Expect.h"

namespace vnx {
namespace {

using namespace std::string_view_literals;

TEST(UString, ReadsEachEncoding) {
    const struct {
        const char* what;
        std::string_view bytes;
        UString::TextEncoding encoding;
        std::u16string_view expected;
    } cases[] = {
  // clang-format off
        {"bytes end at a zero", "a\xE9\0b"sv, UString::e_bytes, u"aé"},
        {"PDFDocEncoding", "\x18\x1F\x80\x93\x9E\xA0\xA1\x7F\xAD", UString::e_pdfdoc, u"˘˜•ﬁž€¡\uFFFD\uFFFD"},
        {"Windows-1252", "\x80\x81\x8E\x9F\xA0", UString::e_win1252, u"€\uFFFDŽŸ\u00A0"},
        {"big-endian text up to a zero unit", "\xFE\xFF\0A\0\0\0B"sv, UString::e_pdftext, u"A"},
        {"little-endian text with an odd byte", "\xFF\xFE" "A\0B"sv, UString::e_pdftext, u"A"},
        {"UTF-8 text", "\xEF\xBB\xBFω", UString::e_pdftext, u"ω"},
        {"no UTF-8 in spite of its mark", "\xEF\xBB\xBF\xE9", UString::e_pdftext, u"é"},
        {"big-endian text without its mark", "\0A\x03\xC9"sv, UString::e_pdftext, u"Aω"},
        {"a bare mark", "\xFE\xFF", UString::e_pdftext, u""},
        {"UTF-16BE without a mark", "\x03\xC9", UString::e_utf16be, u"ω"},
        {"UTF-8 with a zero inside", "A\0\xF0\x9F\x98\x80"sv, UString::e_utf8, u"A\0😀"sv},
        {"overlong UTF-8", "\xC1\x81", UString::e_utf8, u"A"},
  // clang-format on
    };
    for (const auto& c : cases)
        EXPECT_EQ(UString(c.bytes, c.encoding), UString(c.expected)) << c.what;
    EXPECT_FAILS(UString("a", -1, UString::e_pdfdoc), "Buffer size is negative");
}

TEST(UString, TakesLiteralsForUtf8WhereTheyAre) {
    EXPECT_EQ(UString("Übung"), UString(u"Übung"));
    EXPECT_EQ(UString("\xDC"
                      "bung"),
              UString(u"Übung"));
}

TEST(UString, RefusesBrokenUnicode) {
    EXPECT_FAILS(UString::FromUtf8("\xED\xA0\x80"), "Bad UTF8 code point");
    EXPECT_FAILS(UString::FromUtf8("\xF4\x90\x80\x80"), "UTF8 codepoint is out of range");
    EXPECT_FAILS(UString::FromUtf8("\x80"), "Invalid UTF8 sequence length");
    EXPECT_FAILS(UString::FromUtf8("\xC3"
                                   "A"),
                 "Invalid UTF8 data");
    EXPECT_FAILS(UString::FromUtf8("A\xE2\x82"), "Incomplete Unicode at end of string");
    EXPECT_FAILS(UString(u"\xDE00").ConvertToUtf8(), "leading low surrogate");
    EXPECT_FAILS(UString(u"\xD83D"
                         "A")
                     .ConvertToUtf8(),
                 "missing low surrogate");
    EXPECT_FAILS(UString(u"\xD83D").ConvertToUtf8(), "Incomplete Unicode at end of string");
}

TEST(UString, WritesPDFTextThatReadsBack) {
    const struct {
        UString text;
        std::string_view expected;
    } cases[] = {
        {u"A€",   "A\xA0"                       },
        {u"Aω",    "\xFE\xFF\0A\x03\xC9"sv       },
        {u"þÿA",  "\xFE\xFF\0\xFE\0\xFF\0A"sv   },
        {u"ÿþ",   "\xFE\xFF\0\xFF\0\xFE"sv      },
        {u"ï»¿", "\xFE\xFF\0\xEF\0\xBB\0\xBF"sv},
        {u"\uFFFD", "\xFE\xFF\xFF\xFD"            },
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.text.ConvertToPDFText(), c.expected);
        EXPECT_EQ(UString(c.expected, UString::e_pdftext), c.text);
    }
}

TEST(UString, FillsShortBuffersWithWholeItems) {
    const UString text = u"Aωb";
    char buffer[16];
    EXPECT_EQ(text.ConvertToAscii(), "A\\u03C9b");
    EXPECT_EQ(text.ConvertToAscii(nullptr, 0), 8);
    EXPECT_EQ(text.ConvertToAscii(buffer, 6), 1);
    EXPECT_EQ(text.ConvertToPDFText(buffer, 5), 4);
    EXPECT_EQ(text.ConvertToUtf8(buffer, 2), 2);
    EXPECT_EQ(UString(u"a😀\xD800").ConvertToUtf32(), U"a😀\x81");
}

TEST(UString, ComparesAndCuts) {
    UString text = "abcdef";
    EXPECT_EQ(text.Compare("abc", 3), 0);
    EXPECT_EQ(text.Compare("abcd", 3), -1);
    EXPECT_EQ(UString(u"\xFFFF").Compare("a"), 1);
    EXPECT_EQ(text.Find("cd"), 2);
    EXPECT_THROW(text.SubStr(7), std::out_of_range);
    text.Assign(text.GetBuffer() + 2, 3);
    EXPECT_EQ(text, "cde");
}

TEST(Unicode, ConvertsWholeCharactersInEitherByteOrder) {
    char16_t units[4];
    size_t read = 0, written = 0;
    Uni::UTF8_to_UTF16Nat("A😀B", 6, units, 2, read, written);
    EXPECT_EQ(std::pair(read, written), std::pair(1ul, 1ul));

    Uni::UTF8_to_UTF16Swp("A😀B", 6, units, 4, read, written);
    EXPECT_EQ(std::u16string_view(units, written), u"\x4100\x3DD8\x00DE\x4200");
    char32_t characters[4];
    Uni::UTF16Swp_to_UTF32Nat(units, 4, characters, 4, read, written);
    EXPECT_EQ(std::u32string_view(characters, written), U"A😀B");
}

TEST(Unicode, KnowsLigaturesAndCharacterSets) {
    EXPECT_EQ(Uni::DecomposeLigature(u'\uFB03'), u"ffi");
    EXPECT_EQ(Uni::DecomposeLigature(u'\uFB16'), u"\u057E\u0576");
    EXPECT_EQ(Uni::DecomposeLigature(u'\uFB0A'), u"\uFB0A");
    const std::pair<std::u16string_view, int> cases[] = {
        {u"",          0  },
        {u"plain",     1  },
        {u"aЖ",       204},
        {u"Erdős",    238},
        {u"ğ",        162},
        {u"あ가",    129},
        {u"漢",       128},
        {u"漢\uE000", 0  }
    };
    for (const auto& [text, charset] : cases)
        EXPECT_EQ(Uni::GuessWindowsCharset(text), charset) << UString(text);
}

}  // namespace
}  // namespace vnx
