#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "PDF/IElementReader.h"

namespace vnx::PDF::Flatten {

/// Finds Type 3 text whose glyphs set a soft mask or a blend mode by themselves: other formats can't show these.
class GlyphEffects {
public:
    /// `text` is the reader's current element.
    bool IsUsedBy(const Element& text, IElementReader& reader);

private:
    std::map<std::pair<uint64_t, uint32_t>, bool> m_known;  ///< by font and code
};

}  // namespace vnx::PDF::Flatten
