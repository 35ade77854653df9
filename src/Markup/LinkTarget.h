#pragma once

#include <string>

namespace vnx::pdf2html {

/// The address to link to for one that a document has, which may lack its scheme. Empty when there is none, or when a
/// page had better not link to it.
std::string CompleteLinkAddress(const std::string& address);

}  // namespace vnx::pdf2html
