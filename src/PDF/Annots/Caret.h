#pragma once

#include <string_view>

#include "PDF/Annots/Markup.h"

namespace vnx::PDF::Annots {

/// Shows where text is to be inserted.
class VNX_API Caret : public Markup {
public:
    explicit Caret(SDF::Obj* dict = nullptr) : Markup(dict) {}
    static Caret Create(SDF::SDFDoc& doc, const Rect& pos);

    /// "None", or "P" for a paragraph sign. That is drawn below and to the right, and the rectangle grows over it.
    const char* GetSymbol() const;
    void SetSymbol(std::string_view symbol);

protected:
    void RefreshAppearanceImpl() override;
};

}  // namespace vnx::PDF::Annots
