#pragma once

#include "PDF/Action.h"
#include "PDF/Annots/CharacterizedAnnot.h"

namespace vnx::PDF::Annots {

/// An area in which media are played.
class VNX_API Screen : public CharacterizedAnnot {
public:
    explicit Screen(SDF::Obj* dict = nullptr) : CharacterizedAnnot(dict) {}
    static Screen Create(SDF::SDFDoc& doc, const Rect& pos);

    UString GetTitle() const;
    void SetTitle(const UString& title);
    Action GetAction() const;
    void SetAction(const Action& action);
    /// The dictionary of the actions for further events.
    SDF::Obj* GetTriggerAction() const;
    void SetTriggerAction(SDF::Obj* actions);
};

}  // namespace vnx::PDF::Annots
