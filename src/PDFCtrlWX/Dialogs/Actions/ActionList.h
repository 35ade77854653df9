#pragma once

#include <wx/string.h>

#include <optional>
#include <vector>

#include "PDF/Action.h"

namespace vnx::PDF {

class Annot;

/// An event that starts actions, and its key among a widget's additional actions.
struct ActionTrigger {
    const char *label, *key;
};
/// By the position in the lists of the dialogs. A click is the first: its actions stand apart from the additional ones.
inline constexpr ActionTrigger action_triggers[] = {
    {"Mouse Up",    "U" },
    {"Mouse Down",  "D" },
    {"Mouse Enter", "E" },
    {"Mouse Exit",  "X" },
    {"On Focus",    "Fo"},
    {"On Blur",     "Bl"},
};

/// The actions that users can make, by the position in the lists of the dialogs.
enum class ActionKind { e_goto, e_launch, e_hide, e_submit, e_reset, e_import, e_script, e_uri };
struct ActionKindInfo {
    const char* label;
    Action::Type type;
};
inline constexpr ActionKindInfo action_kinds[] = {
    {"Go to a page in this document", Action::e_GoTo      },
    {"Open a file",                   Action::e_Launch    },
    {"Show/Hide a field",             Action::e_Hide      },
    {"Submit a form",                 Action::e_SubmitForm},
    {"Reset a form",                  Action::e_ResetForm },
    {"Import form data",              Action::e_ImportData},
    {"Run a JavaScript",              Action::e_JavaScript},
    {"Open a web link",               Action::e_URI       },
};

/// Where an annotation has an action.
struct ActionPlace {
    int trigger = 0;
    bool is_additional = false;  ///< A click can have both.
    int position = -1;           ///< Among all that the event starts, also those that aren't listed. -1 is all of them.

    bool operator==(const ActionPlace&) const = default;
};

struct ActionItem {
    ActionPlace place;
    ActionKind kind;
    std::vector<wxString> details;  ///< Translated.
};

/// What one event starts.
struct ActionBranch {
    ActionPlace place;
    std::vector<ActionItem> items;
};

/// The actions that users can change, in the order in which they are carried out.
std::vector<ActionBranch> ListActions(const Annot& annot);

/// None for one that users can't change, and for null.
std::optional<ActionKind> FindActionKind(SDF::Obj* action);
/// Null when there is none. It can be a bare destination.
SDF::Obj* FindAction(const Annot& annot, const ActionPlace& place);

// Changes count all positions anew.

/// Null when there is none; else always a dictionary.
SDF::Obj* FindActionToChange(const Annot& annot, const ActionPlace& place);
void AppendAction(const Annot& annot, int trigger, const Action& action);
void DeleteAction(const Annot& annot, const ActionPlace& place);
/// Puts the action where one before it stands.
void MoveActionUp(const Annot& annot, const ActionPlace& place, int position);

/// 0 "Fit Page", 1 "Actual Size", 2 "Fit Width", 3 "Fit Visible", 4 "Inherit Zoom"; -1 for any other.
inline constexpr const char* zoom_labels[] = {"Fit Page", "Actual Size", "Fit Width", "Fit Visible", "Inherit Zoom"};
int GetZoomChoice(const Destination& dest);

}  // namespace vnx::PDF
