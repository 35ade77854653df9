#pragma once

#include <memory>
#include <vector>

#include "DLA/Lines/TextColumns.h"

namespace vnx::DLA {

/// Puts the regions of a page into the order in which people read them: down a column, then the next one. They must be
/// in the reading frame. What lies in one of the `columns` stays together.
void SortReadingOrder(std::vector<std::shared_ptr<Region>>& regions, bool is_rtl, const TextColumns& columns = {});

}  // namespace vnx::DLA
