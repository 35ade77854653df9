#pragma once

#include <string>

#include "PDF/Element.h"

namespace vnx::PDF {

/// What marked content says in its /ActualText that it stands for, if that is no longer than a syllable. Browsers and
/// office programs do so for ligatures and Indic letters, whose glyphs alone don't tell, or tell in another order.
struct SpanText {
    SpanText() = default;
    explicit SpanText(const Element& marked_content);

    std::u16string text;        ///< empty for most
    bool is_invisible = false;  ///< a soft hyphen, for which there may be a blank
};

}  // namespace vnx::PDF
