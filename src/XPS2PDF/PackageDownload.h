#pragma once

#include <memory>

#include "PDF/Download/LinearDownloader.h"

namespace vnx::xps2pdf {

/// For `PDF::Download::open_package`, which the library fills with it.
PDF::Download::OpenedPackage OpenArrivingPackage(std::unique_ptr<Filters::Filter> file);

}  // namespace vnx::xps2pdf
