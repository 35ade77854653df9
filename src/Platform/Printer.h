#pragma once

#include <string>

namespace vnx::Platform {

/// Whether the print system knows a printer of that name.
bool HasPrinter(const std::string& name);

}  // namespace vnx::Platform
