#pragma once

#include <string>

namespace vnx::Test {

/// Reads the whole package as viewers do, and fails the test where a part is missing, unreadable or without a content
/// type, where a page needs a part that its relationships don't list, and where a font lacks a glyph.
void CheckXps(const std::string& path);

}  // namespace vnx::Test
