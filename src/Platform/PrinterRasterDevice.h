#pragma once

#include <memory>

#include "Platform/MemoryDevice.h"

struct _cups_raster_s;

namespace vnx::Platform {

class File;

/// Writes its pages into a file as PWG raster, which print servers and driverless printers take.
class VNX_API PrinterRasterDevice : public MemoryDevice {
public:
    PrinterRasterDevice(std::shared_ptr<File> file, const Capabilities& capabilities);
    ~PrinterRasterDevice() override;

    void EndPage() override;

private:
    std::shared_ptr<File> mp_file;
    _cups_raster_s* mp_raster;
};

}  // namespace vnx::Platform
