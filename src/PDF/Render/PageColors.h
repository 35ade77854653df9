#pragma once

#include "Common/CancelFlag.h"
#include "PDF/Page.h"

namespace vnx::PDF {

/// Many programs name a profile in place of DeviceRGB.
bool HasGroupOfRGB(const Page& page);
/// Whether anything on the page seems to have colours in RGB. It means reading the content where no resource tells.
bool UsesRGB(const Page& page, const Common::CancelFlag* cancel = nullptr);

}  // namespace vnx::PDF
