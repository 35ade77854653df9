#pragma once

#include <unordered_set>

#include "PDF/Content/GStateStack.h"
#include "PDF/Element.h"
#include "PDF/Writer/ContentOutput.h"
#include "PDF/Writer/ResourceNamer.h"

namespace vnx::PDF {

/// Knows the graphics state that a reader of the output has so far, and writes what it takes to reach another.
/// The output is taken to start in the default state.
class GStateEmitter {
public:
    GStateEmitter(ContentOutput& out, ResourceNamer& resources);

    /// The output may start in any state: what the elements' change lists name is written, whatever was in force, and
    /// what nobody has set stays as it is found.
    void FollowChangeLists() { m_follows_changes = true; }
    /// Whether nobody has set the value, which may then be another wherever the output is drawn.
    bool IsFound(const GState& state, GState::GStateAttribute attribute) const {
        return m_follows_changes && !state.IsChanged(attribute);
    }

    /// The transform and the text matrix are not compared: they are written whenever the element has them.
    void Write(const Element& element);

    void BeginGroup();
    void EndGroup();
    size_t GetOpenGroupCount() const { return m_states.Size() - 1; }

private:
    bool IsDue(const GState& state, GState::GStateAttribute attribute, bool differs);
    template <class Value>
    bool IsDue(const GState& state, GState::GStateAttribute attribute, Value (GState::*get)() const);
    template <class Value>
    void WriteNumber(const GState& state, GState::GStateAttribute attribute, Value (GState::*get)() const,
                     const char* op);

    Common::Matrix2D WriteParameters(const GState& state);
    Common::Matrix2D MoveToMaskSpace(const GState& state);
    void WritePaint(const GState& state, GState::Side side);
    void WritePattern(const GState::Paint& paint, const char* op);
    void WriteLineStyle(const GState& state);
    void WriteTextStyle(const GState& state, bool with_font);
    void WriteFont(const GState& state);

    ContentOutput& m_out;
    ResourceNamer& m_resources;
    GStateStack m_states;
    std::unordered_set<const SDF::Obj*> m_fonts;  ///< those that were written
    bool m_follows_changes = false;
    bool m_has_changed = false;
};

}  // namespace vnx::PDF
