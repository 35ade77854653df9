// There is no printer of our own to install: the settings are kept for hosts that name one.

#include "Platform/Printer.h"

#include <mutex>

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Convert/Convert.h"

namespace vnx::PDF {
namespace {

const UString e_default_name = u"Gelvane Corvix";

struct Settings {
    UString name = e_default_name;
    Convert::Printer::Mode mode = Convert::Printer::e_auto;
};

std::mutex settings_mutex;
Settings settings;

}  // namespace

void Convert::Printer::Install(const UString& in_printerName) {
    {
        const std::scoped_lock lock(settings_mutex);
        settings.name = in_printerName.Empty() ? e_default_name : in_printerName;
    }
    VNX_THROW("Failed to install printer.");
}

void Convert::Printer::Uninstall() { VNX_CHECK(GetPrinterName() != e_default_name, "Failed to uninstall printer."); }

bool Convert::Printer::IsInstalled(const UString& in_printerName) {
    return Platform::HasPrinter(Common::ToPath(in_printerName));
}

UString Convert::Printer::GetPrinterName() {
    const std::scoped_lock lock(settings_mutex);
    return settings.name;
}

void Convert::Printer::SetPrinterName(const UString& in_printerName) {
    VNX_CHECK(!in_printerName.Empty(), "in_printerName cannot be empty");
    VNX_CHECK(IsInstalled(in_printerName), "Printer is not installed.");
    const std::scoped_lock lock(settings_mutex);
    settings.name = in_printerName;
}

void Convert::Printer::SetMode(Mode mode) {
    const std::scoped_lock lock(settings_mutex);
    settings.mode = mode;
}

Convert::Printer::Mode Convert::Printer::GetMode() {
    const std::scoped_lock lock(settings_mutex);
    return settings.mode;
}

}  // namespace vnx::PDF
