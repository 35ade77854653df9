#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vnx::Test {

struct Outcome {
    int status;  ///< The exit status, or 128 plus the number of the signal that ended the program.
    std::string output;
    std::string errors;
};

/// Runs a program, without a shell, and waits for it: `RunProgram({"qpdf", "--check", path})`.
Outcome RunProgram(const std::vector<std::string>& command);

/// The path of one of our sample programs in this build.
std::string SamplePath(std::string_view name);

}  // namespace vnx::Test
