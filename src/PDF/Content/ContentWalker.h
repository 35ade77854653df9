#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Common/Boxes.h"
#include "Common/CancelFlag.h"
#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Common/ScopeExit.h"
#include "PDF/IElementReader.h"

namespace vnx::PDF {

class ContentWalker;

/// Learns what a `ContentWalker` meets. Where one of its calls throws, the walk goes on with the next element.
class VNX_API ContentVisitor {
public:
    virtual ~ContentVisitor();

    /// Each element but the forms, markers and groups too. What a hidden layer would paint is passed over.
    virtual void Visit(ContentWalker& walker, Element& element) = 0;
    /// Enters it. Override this to pass over forms, to enter some otherwise, or to do something before and after.
    virtual void VisitForm(ContentWalker& walker, Element& form);
    /// An element was left out, wholly or in part; null when not even its kind is known. Does nothing: to end the walk,
    /// throw the failure on.
    virtual void OnDamage(ContentWalker& walker, const Common::Exception& failure, const Element* element);
    /// The extent of an element that clips, or whose visible box is asked for. It is `Element::GetBBox`, unless the
    /// visitor knows better.
    virtual bool GetBox(const Element& element, CommonRect& box);
};

/// Walks page content and the forms in it, past damage, and tells a visitor what it meets:
///
///     reader.Begin(page);
///     ContentWalker(reader, visitor).Walk(page.GetCropBox().Normalized());
///     reader.End();
///
/// Recursion needs no guard: content that is open already, nested too deeply or repeated too often reads as empty.
class VNX_API ContentWalker {
public:
    static constexpr CommonRect e_everywhere{-1e10, -1e10, 1e10, 1e10};

    /// When `cancel` is set, or after `max_elements`, the walk ends early. The reader has the flag while the walker
    /// lives.
    ContentWalker(IElementReader& reader, ContentVisitor& visitor, const Common::CancelFlag* cancel = nullptr,
                  uint64_t max_elements = Common::Limits::e_max_page_elements);
    ~ContentWalker();

    /// Walks the rest of the reader's present level, which shows within a normalised box.
    void Walk(const CommonRect& box = e_everywhere);

    // For the visitor

    /// Walks the form that is being visited, within its /BBox.
    void EnterForm();
    /// Opens a level with `begin(reader)`, walks and ends it: a transparency group, a soft mask, a pattern's cell, a
    /// glyph. `clip` is normalised.
    template <class Begin>
    void Enter(Begin&& begin, const CommonRect& clip) {
        begin(m_reader);
        const Common::ScopeExit end([this] { m_reader.End(); });
        Walk(clip);
    }

    /// Reads on within the level, for who takes several elements at once, such as those of a text object. Null at the
    /// level's end. The visitor isn't told of these.
    Element* Next();
    /// Ends the whole walk: the visitor has seen enough.
    void Stop() { m_is_stopped = true; }

    IElementReader& GetReader() const { return m_reader; }
    /// The box around what can be seen here; all zeros when that is nothing. Clipping paths and text count as their
    /// boxes.
    const CommonRect& GetClip() const { return m_level.clip.box; }
    /// Whether all of that box can be seen: no clip has another shape.
    bool IsClipRectangular() const { return m_level.clip.is_rectangular; }
    /// What the clip leaves of an element's box. Forms and shadings without a box fill the clip. None when nothing is
    /// left, or when the element has no extent.
    std::optional<CommonRect> GetVisibleBox(const Element& element) const;

    /// Whether the visitor has been told of everything: nothing was damaged, cancelled, stopped or repeated too often.
    bool IsComplete() const;

private:
    struct Clip {
        CommonRect box;
        bool is_rectangular = true;
    };
    /// What holds for one level of the content.
    struct Level {
        Clip clip;
        Clip next_clip;                       // from the next element on
        std::optional<CommonRect> text_clip;  // takes effect at the end of the text object
        size_t first_saved_clip = 0;
    };

    bool MustStop();
    void FollowClip(const Element& element);
    template <class Work>
    void Survive(const Element* element, Work&& work);

    IElementReader& m_reader;
    ContentVisitor& m_visitor;
    const Common::CancelFlag* mp_cancel;
    const uint64_t m_max_elements;

    uint64_t m_element_count = 0;
    bool m_is_stopped = false, m_has_damage = false;
    Level m_level{{e_everywhere}, {e_everywhere}};
    std::vector<Clip> m_saved_clips;  // of all levels
};

}  // namespace vnx::PDF
