#pragma once

#include "PDF/Content/GStateStack.h"
#include "PDF/Element.h"
#include "PDF/Writer/ContentOutput.h"
#include "PDF/Writer/ResourceNamer.h"

namespace vnx::PDF {

/// Knows the graphics state that a reader of the output has so far, and writes what it takes to reach another.
class GStateEmitter {
public:
    /// Without `entry_state`, the output starts in the default state.
    GStateEmitter(ContentOutput& out, ResourceNamer& resources, const GState* entry_state);

    /// The transform and the text matrix are not compared: they are written whenever the element has them.
    void Write(const Element& element);

    void BeginGroup();
    void EndGroup();
    size_t GetOpenGroupCount() const { return m_states.Size() - 1; }

private:
    template <class Value>
    bool Differs(const GState& state, Value (GState::*get)() const);
    template <class Value>
    void WriteNumber(const GState& state, Value (GState::*get)() const, const char* op);

    Common::Matrix2D WriteParameters(const GState& state);
    Common::Matrix2D MoveToMaskSpace(const GState& state);
    void WritePaint(const GState& state, GState::Side side);
    void WritePattern(const GState::Paint& paint, const char* op);
    void WriteLineStyle(const GState& state);
    void WriteTextStyle(const GState& state);

    ContentOutput& m_out;
    ResourceNamer& m_resources;
    GStateStack m_states;
    bool m_has_changed = false;
};

}  // namespace vnx::PDF
