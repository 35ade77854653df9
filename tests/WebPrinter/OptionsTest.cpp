#include <gtest/gtest.h>

#include <cstdlib>

#include "WebPrinter/Options.h"

namespace vnx::WebPrinter {
namespace {

TEST(Options, TakeOnlySecretsFromTheEnvironment) {
    setenv("SECRET", "sesame", true);
    std::vector<std::string> arguments = {"--password",         "env:SECRET", "--username", "env:SECRET",
                                          "--user-style-sheet", "env:SECRET", "page.html"};
    const Options options = Options::Take(arguments);
    EXPECT_EQ(options.Get("password"), "sesame");
    EXPECT_EQ(options.Get("username"), "env:SECRET");
    EXPECT_EQ(options.Get("user-style-sheet"), "env:SECRET");
    unsetenv("SECRET");
}

TEST(CommandLine, LeavesNoLoginInAnAddress) {
    const CommandLine command({"http://me:sesame@a.org/", "http://you:guess@b.org/", "--username", "me",
                               "http:/me:sesame@c.org/", "HTTPS:\\\\\\me:sesame@d.org/", "out.pdf"});
    const std::pair<const char*, const char*> expected[] = {
        {"http://a.org/",  "sesame"},
        {"http://b.org/",  ""      },
        {"http://c.org/",  "sesame"},
        {"HTTPS://d.org/", "sesame"}
    };
    for (size_t i = 0; i < command.parts.size(); ++i) {
        EXPECT_EQ(command.parts[i].address, expected[i].first);
        EXPECT_EQ(command.parts[i].options.Get("username"), "me");
        EXPECT_EQ(command.parts[i].options.Get("password"), expected[i].second);
    }
}

}  // namespace
}  // namespace vnx::WebPrinter
