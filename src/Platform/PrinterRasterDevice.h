#pragma once

#include <memory>

#include "Platform/MemoryDevice.h"
#include "Platform/Printer.h"

struct _cups_raster_s;

namespace vnx::Platform {

class File;

/// Writes its pages into a file as PWG raster, which print servers and driverless printers take.
class VNX_API PrinterRasterDevice : public MemoryDevice {
public:
    /// `sheet_back` says how the printer wants the back of a sheet to lie, in the words of its attribute
    /// "pwg-raster-document-sheet-back".
    PrinterRasterDevice(std::shared_ptr<File> file, const Capabilities& capabilities,
                        PrintOptions::Sides sides = PrintOptions::e_any_sides, std::string sheet_back = "");
    ~PrinterRasterDevice() override;

    void EndPage() override;

private:
    std::shared_ptr<File> mp_file;
    _cups_raster_s* mp_raster;
    PrintOptions::Sides m_sides;
    std::string m_sheet_back;
    bool m_is_back = false;  ///< the next page
};

}  // namespace vnx::Platform
