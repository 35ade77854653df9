#pragma once

#include "Common/CancelFlag.h"
#include "Common/Export.h"
#include "PDF/Element.h"

namespace vnx::PDF {

class CachedImage;
struct CachedImageFormat;
class RepeatBudget;

/// A source of elements. It never descends by itself: each of the ...Begin calls opens one level of nested
/// content, which `Next` then reads and one `End` closes. Content that is open already, nested too deeply or
/// repeated too often gives a level without elements. A ...Begin that throws has opened nothing.
class VNX_API IElementReader {
public:
    virtual ~IElementReader() = default;

    /// Null at the end of the level. What throws has been consumed: call again to read on behind it.
    virtual Element* Next() = 0;
    /// What `Next` gave last on this level.
    virtual Element* Current() = 0;

    /// Enters the current form element. Clipping to its /BBox is left to the caller.
    virtual void FormBegin() = 0;
    /// Enters the soft mask of the current element's state.
    virtual void SoftMaskBegin(bool ignore_transform = false) = 0;
    /// Enters the cell of a state's tiling pattern; with `reset_ctm_tfm` in pattern space.
    virtual void PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm = false) = 0;
    /// Enters the procedure of one glyph of the current text element. `resources` serve a font without its own.
    virtual void Type3FontBegin(const CharData& char_data, SDF::Obj* resources = nullptr) = 0;
    /// As `FormBegin`, but the content starts opaque, unmasked and in the normal blend mode.
    virtual void TransparencyGroupBegin() = 0;
    /// True when no level is left open.
    virtual bool End() = 0;
    /// Whether the level has content that is nested too deeply or repeated too often to be given. Written back, it
    /// would be lost.
    virtual bool IsLevelWithheld() { return false; }

    /// Whether the current element is a form without a byte of content.
    virtual bool IsFormEmpty() = 0;
    /// The matrix to which the /Matrix of a state's pattern refers: that at the start of the content that chose it,
    /// even where its resources are borrowed.
    virtual Common::Matrix2D GetPatternBaseMatrix(const GState* gs, bool fill) = 0;

    /// Lets go of what the reader holds of a cache.
    virtual void EndAll() {}
    /// Whether the document's display-list cache serves the reading.
    virtual bool IsCaching() { return false; }
    /// The pixels that the reader keeps of the current image element or of its mask; null when it keeps none. The
    /// caller decodes them, under their lock, if they are not complete.
    virtual std::shared_ptr<CachedImage> GetCachedImage(const ImageBase& /*image*/, const CachedImageFormat&) {
        return nullptr;
    }
    /// Whoever does much work for an element adds it here. Null for a reader that keeps none.
    virtual RepeatBudget* GetRepeatBudget() { return nullptr; }
    /// While the flag is set, `Next` gives up waiting or reading and returns null.
    virtual void SetCancelFlag(const Common::CancelFlag* /*cancel*/) {}
};

}  // namespace vnx::PDF
