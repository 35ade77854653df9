/*
 * Runs a piece of code and tells, as a gtest result, whether it threw `Common::Exception` with the
 * expected text in its message.
 */
#pragma once

#include <gtest/gtest.h>

#include <string_view>

#include "Common/Exception.h"

namespace vnx::Test {

// Exceptions of other types aren't caught and go on to the caller.
template <class Work>
testing::AssertionResult Fails(Work&& work, std::string_view expected) {
    try {
        work();
    } catch (const Common::Exception& error) {
        if (std::string_view(error.GetMessage()).find(expected) != std::string_view::npos)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "expected \"" << expected << "\", got " << error.ToString();
    }
    return testing::AssertionFailure() << "expected \"" << expected << "\", but nothing was thrown";
}

}  // namespace vnx::Test

/// The statement throws `Common::Exception`, and its message contains the text.
#define EXPECT_FAILS(statement, text) EXPECT_TRUE(::vnx::Test::Fails([&] { statement; }, text))
