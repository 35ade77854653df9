#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "PDF/Font/GlyphOutlineCache.h"

namespace vnx::PDF::Fnt {

/// The glyph outlines of one font that were asked for lately. A program gives out one glyph at a time, so threads that
/// draw the same text would mostly wait for each other if each of them loaded its own.
class SharedOutlines {
public:
    using OutlinePtr = std::shared_ptr<const CachedGlyphOutline>;

    /// `load` is called for the glyphs that aren't there, once at a time.
    OutlinePtr Get(uint32_t char_code, const std::function<CachedGlyphOutline()>& load);

private:
    OutlinePtr Find(uint32_t char_code);

    std::mutex m_load_mutex;
    std::mutex m_mutex;  ///< Innermost: nothing is loaded under it.
    std::unordered_map<uint32_t, OutlinePtr> m_outlines;
};

}  // namespace vnx::PDF::Fnt
