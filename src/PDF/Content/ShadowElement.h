#pragma once

#include "PDF/Content/GStateShadow.h"
#include "PDF/Element.h"

namespace vnx::PDF {

/// An element laid over another, so that it and its state can be changed while the source, and the reading that it
/// comes from, stay as they are. It borrows the source's text, and is good only as long as that is.
class VNX_API ShadowElement final : public Element {
public:
    ShadowElement() { mp_state = &m_state; }
    explicit ShadowElement(const Element* source) { Attach(source); }
    ShadowElement(const ShadowElement&) = delete;

    /// Forgets all changes.
    void Attach(const Element* source) {
        m_state.Attach(source->GetGState());
        Element::operator=(*source);
        mp_state = &m_state;
        mp_source_xobject = mp_xobject;
    }

    /// The type stays. Null brings the source's object back.
    void SetXObject(SDF::Obj* xobject) override { mp_xobject = xobject ? xobject : mp_source_xobject; }

private:
    GStateShadow m_state;
    SDF::Obj* mp_source_xobject = nullptr;
};

}  // namespace vnx::PDF
