#pragma once

#include "PDF/GState.h"

namespace vnx::PDF {

/// A graphics state of its own, with the list of the attributes that were set. A copy has the same list.
class VNX_API GStateImpl final : public GState {
public:
    GStateImpl() = default;
    explicit GStateImpl(const GState& other) : GState(other) {}

    using GState::MarkChanged;
    GSChangesIterator ChangesBegin() const { return {m_next_change.data(), m_last_change}; }
    GSChangesIterator ChangesEnd() const { return {}; }
    void ClearChangeList() {
        m_next_change.fill(e_not_listed);
        m_last_change = e_null;
    }

    /// What is concatenated from now on is the next element's transform.
    void BeginElement() { m_transform = Common::Matrix2D(); }

    /// Like `SetColorSpace`, but the colour stays.
    using GState::ReplaceColorSpace;
    /// Keeps the definition of the side's colour space alive as long as this state or a copy of it.
    void SetColorSpaceSource(Side side, std::shared_ptr<SDF::Obj> source) {
        m_paints[side].color_space_source = std::move(source);
    }
    void SetSoftMaskTransform(const Common::Matrix2D& matrix) { m_soft_mask_transform = matrix; }

    /// Lets go of everything shared, so that a spare state holds nothing of a document.
    void ReleaseResources();
};

}  // namespace vnx::PDF
