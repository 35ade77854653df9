#include <gtest/gtest.h>

#include <cstdlib>

#include "WebPrinter/Options.h"

namespace vnx::WebPrinter {
namespace {

TEST(Options, TakeOnlySecretsFromTheEnvironment) {
    setenv("SECRET", "sesame", true);
    std::vector<std::string> arguments = {"--password", "env:SECRET", "--username", "env:SECRET", "page.html"};
    const Options options = Options::Take(arguments);
    EXPECT_EQ(options.Get("password"), "sesame");
    EXPECT_EQ(options.Get("username"), "env:SECRET");
    unsetenv("SECRET");
}

}  // namespace
}  // namespace vnx::WebPrinter
