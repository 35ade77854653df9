#include "Platform/Printer.h"

#include <cups/cups.h>

namespace vnx::Platform {

bool HasPrinter(const std::string& name) {
    cups_dest_t* printer = cupsGetNamedDest(CUPS_HTTP_DEFAULT, name.c_str(), nullptr);
    cupsFreeDests(printer ? 1 : 0, printer);
    return printer != nullptr;
}

}  // namespace vnx::Platform
