#pragma once

#include "PDF/Annot.h"

namespace vnx::PDF::Annots {

/// The window in which a viewer shows the text of another annotation. It has no appearance.
class VNX_API Popup : public Annot {
public:
    explicit Popup(SDF::Obj* dict = nullptr) : Annot(dict) {}
    /// It isn't printed.
    static Popup Create(SDF::SDFDoc& doc, const Rect& pos);

    Annot GetParent() const;
    void SetParent(const Annot& parent);
    bool IsOpen() const;
    void SetOpen(bool is_open);
};

}  // namespace vnx::PDF::Annots
