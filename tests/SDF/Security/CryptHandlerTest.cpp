#include <gtest/gtest.h>

#include "SDF/Security/CryptHandler.h"
#include "Support/Bytes.h"

namespace vnx::SDF {
namespace {

using namespace std::string_literals;
using vnx::Test::AsText;

TEST(CryptHandler, ReadsTextsThatOtherWritersHaveNotEncrypted) {
    const struct {
        const char* what;
        std::string stored, text;
    } cases[] = {
        {"an empty text as an IV without a block", "\x7E\x0D\x32\xD4\x51\x80\xEC\xF8\xFB\x85\x27\xDD\xAE\x96\x98\x57",
         ""                                                                                                                                               },
        {"a date of 16 bytes in the clear",        "D:20240131120000",                                                 "D:20240131120000"                 },
        {"UTF-16 of 16 bytes in the clear",        "\xFE\xFF\0M\0\xFC\0l\0l\0e\0r\0s"s,                                "\xFE\xFF\0M\0\xFC\0l\0l\0e\0r\0s"s},
        {"less than an IV",                        "\x7E\x0D",                                                         "\x7E\x0D"                         },
    };
    CryptHandler handler(CryptHandler::e_AESV2);
    handler.SetFileKey(std::vector<uint8_t>(16));
    for (const auto& c : cases) {
        std::vector<uint8_t> bytes(c.stored.begin(), c.stored.end());
        handler.DecryptString(bytes, 1, 0);
        EXPECT_EQ(AsText(bytes), c.text) << c.what;
    }
}

}  // namespace
}  // namespace vnx::SDF
