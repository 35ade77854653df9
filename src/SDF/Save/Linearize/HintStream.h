#pragma once

#include <vector>

#include "SDF/Save/Linearize/LinInfo.h"

namespace vnx::SDF {

/// The hint tables (ISO 32000-1, F.4), by which a viewer knows which bytes to fetch for a page. Returns the data, and
/// enters in `dict` where each table begins. The units must have their sizes; `position` is where the stream will
/// stand, just before the first page.
std::vector<uint8_t> BuildHintStream(const LinInfo& info, uint64_t position, Obj& dict);

}  // namespace vnx::SDF
