#include "ZIP/PartsMergerFilter.h"

namespace vnx::opc {

PartsMergerFilter::PartsMergerFilter(const Filters::AbstractPackage& package, std::string name)
    : BufFilter(nullptr, 0, true), m_package(package), m_name(std::move(name)) {
    OpenNextPiece();
}

void PartsMergerFilter::OpenNextPiece() {
    const std::string stem = m_name + "/[" + std::to_string(m_next_index) + "]";
    const bool is_last = !m_package.HasEntry(stem + ".piece");
    auto piece = m_package.GetEntryStream(stem + (is_last ? ".last.piece" : ".piece"));
    VNX_CHECK(piece, "Package file is corrupted");
    AttachFilter(std::move(piece));
    m_is_last_piece = is_last;
    ++m_next_index;
}

/// The window is the piece's own.
size_t PartsMergerFilter::Process() {
    mp_attached->Consume(Buffer().size());
    UseBuffer({});
    while (mp_attached->Size() == 0) {
        if (m_is_last_piece)
            return 0;
        OpenNextPiece();
    }
    UseBuffer({mp_attached->Begin(), mp_attached->Size()});
    return Buffer().size();
}

}  // namespace vnx::opc
