#pragma once

#include <memory>
#include <vector>

#include "DLA/Lines/TextColumns.h"

namespace vnx::DLA {

/// Blocks of running text come apart into their paragraphs. Within these, lines that end early, as in a list or an
/// address, are marked to end there in the output, too.
void SeparateParagraphs(std::vector<std::shared_ptr<Region>>& regions, const TextColumns& columns);

}  // namespace vnx::DLA
