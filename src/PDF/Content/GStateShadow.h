#pragma once

#include "PDF/GState.h"

namespace vnx::PDF {

/// A state laid over another: it answers as that one did when it was attached, but for what was set since.
/// The other state is never written.
class VNX_API GStateShadow final : public GState {
public:
    /// Forgets all that was set.
    void Attach(const GState* source) {
        m_source_transform = source->GetTransform();
        GState::operator=(*source);
        ResetTransform();
    }

    /// Back to the source's transform.
    void ResetTransform() override { Set(e_transform, m_transform, m_source_transform); }

    void SetCTM(const Common::Matrix2D& matrix) override {
        m_ctm = matrix;
        m_transform = Common::Matrix2D();
    }

    /// The colour stays.
    void SetColorSpace(Side side, ColorSpace color_space) override { ReplaceColorSpace(side, color_space); }

    /// The mask's transform stays.
    void SetSoftMask(const SoftMask* mask) override { m_soft_mask = mask ? *mask : SoftMask(); }

private:
    Common::Matrix2D m_source_transform;
};

}  // namespace vnx::PDF
