#pragma once

#include "Layout/ResourceProvider.h"

namespace vnx::Layout {

class PaginationDescription;
class TextFaces;

/// What one pagination shares from its first page to the last.
class PaginationContextCore : public ElementStorage {
public:
    PaginationContextCore(ResourceProvider& resources, const PaginationDescription& description,
                          iContentHandler& stream);
    ~PaginationContextCore();

    ResourceProvider& Resources() const { return m_resources; }
    const PaginationDescription& Description() const { return m_description; }
    /// Where finished content goes.
    iContentHandler& Stream() const { return m_stream; }
    /// Made at the first call.
    TextFaces& GetTextFaces();

    uint32_t m_actual_page_num = 0;  ///< counts all pages from 1
    IntVec2 m_column_origin;         ///< the top left corner of the column that is being filled
    int32_t m_free_top = 0;          ///< between these the page has room for another section
    int32_t m_free_bottom = 0;

private:
    ResourceProvider& m_resources;
    const PaginationDescription& m_description;
    iContentHandler& m_stream;
    FT::FreeTypeLibrary m_font_library;
    std::unique_ptr<TextFaces> mp_text_faces;
};

/// Where an element is to be placed.
class PaginationCtx {
public:
    enum Flag : uint32_t {
        e_force = 1,           ///< place it even if it doesn't fit
        e_post_position = 16,  ///< it may leave its size and place open until its siblings are placed
    };

    explicit PaginationCtx(PaginationContextCore& core) : m_core(&core) {}

    PaginationContextCore& Core() const { return *m_core; }
    /// A new element that lives as long as the pagination.
    template <class Element, class... Arguments>
    Element& Make(Arguments&&... arguments) const {
        return m_core->Make<Element>(std::forward<Arguments>(arguments)...);
    }

    bool HasFlag(Direction d, Flag flag) const { return m_flags[Axis(d)] & flag; }
    void SetFlag(Direction d, Flag flag, bool on);
    bool ShouldForceLineBreak(Direction d) const { return HasFlag(d, e_force); }

    /// Leaves the space behind that `shape` takes in direction `d`, with `lead` before its origin.
    void Advance(Direction d, const DirExtents& shape, int32_t lead);

    IntVec2 m_origin;              ///< on the page
    DirExtents m_available;        ///< from there to the edges of the region; the margins are claimed by neighbours
    Direction m_stack = eDownDir;  ///< from line to line
    Direction m_flow = eRightDir;  ///< within a line

private:
    PaginationContextCore* m_core;
    uint32_t m_flags[2] = {};  // by axis
};

}  // namespace vnx::Layout
