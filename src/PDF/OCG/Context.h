#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "Common/Export.h"
#include "PDF/OCG/Config.h"
#include "PDF/OCG/Group.h"

namespace vnx::PDF::OCG {

/// Which layers are on in one viewing situation, and whether the content being read is therefore drawn.
/// Nothing here is written back to the document. A context serves one reader at a time: copy it for another. That takes
/// no longer where there are many layers.
class VNX_API Context {
public:
    /// What happens to content inside optional content. Callers store these values: never renumber them.
    enum OCDrawMode { e_VisibleOC, e_AllOC, e_NoOC };
    enum Usage : uint32_t { e_view, e_print, e_export };

    /// Every group of the document starts in its initial state in `config`.
    explicit Context(const Config& config);

    /// Whether the same groups are on, and the same content is drawn.
    bool IsLike(const Context& other) const;

    /// Groups that the context doesn't know are off and stay so.
    bool GetState(const Group& group) const;
    void SetState(const Group& group, bool state);
    void ResetStates(bool all_on);
    /// The state of a valid group; nothing for any other object.
    std::optional<bool> FindState(SDF::Obj* group) const;

    /// Switches the groups as the configuration wants them for viewing, printing or exporting.
    void ApplyAutoStates(uint32_t usage);
    uint32_t GetLastAutoStateUsage() const { return m_last_usage; }

    bool GetNonOCDrawing() const { return m_draw_non_oc; }
    void SetNonOCDrawing(bool draw_non_OC);
    OCDrawMode GetOCMode() const { return m_draw_mode; }
    void SetOCDrawMode(OCDrawMode oc_draw_mode) { m_draw_mode = oc_draw_mode; }

    /// For a group or a membership dictionary sets `visible` and returns `oc`; else returns null and leaves it alone.
    SDF::Obj* EvaluateOC(SDF::Obj* oc, bool& visible) const;

    // Readers of page content call these as they go.

    /// At the start of a page.
    void ResetOCStack();
    /// At every begin of marked content: its optional-content object, or null when it has none.
    void PushOC(SDF::Obj* oc);
    void PopOC();
    /// Whether content at the present place is drawn.
    bool IsContentDrawn() const {
        if (!m_inside_oc)
            return m_draw_non_oc;
        return m_draw_mode == e_VisibleOC ? m_visible : m_draw_mode == e_AllOC;
    }

private:
    struct Level {
        bool visible;
        bool within_oc;  ///< this level or one around it is optional content
    };

    using States = std::unordered_map<const SDF::Obj*, bool>;

    const bool* FindKnown(const SDF::Obj* group) const;
    void ApplyUsage(SDF::Obj* categories, SDF::Obj* groups);
    void ShareChanges();

    std::shared_ptr<const States> mp_states;  ///< of every group; copies share it
    States m_changes;                         ///< since then
    std::vector<Level> m_stack;
    SDF::Obj* mp_auto_states = nullptr;
    bool m_visible = true;
    bool m_inside_oc = false;
    OCDrawMode m_draw_mode = e_VisibleOC;
    bool m_draw_non_oc = true;
    uint32_t m_last_usage = e_view;
};

}  // namespace vnx::PDF::OCG
