#pragma once

#include <string>

#include "Filters/BufFilter.h"
#include "ZIP/AbstractPackage.h"

namespace vnx::opc {

/// Reads a part that its package stores in pieces, "name/[0].piece" to "name/[n].last.piece", as one stream.
class VNX_API PartsMergerFilter : public Filters::BufFilter {
public:
    /// The package must outlive the filter.
    PartsMergerFilter(const Filters::AbstractPackage& package, std::string name);

    const char* GetName() const override { return "PartsMergerFilter"; }

protected:
    size_t Process() override;

private:
    void OpenNextPiece();

    const Filters::AbstractPackage& m_package;
    std::string m_name;
    uint32_t m_next_index = 0;
    bool m_is_last_piece = false;
};

}  // namespace vnx::opc
