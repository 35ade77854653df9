#pragma once

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::SDF {
class Obj;
}
namespace vnx::PDF {
class PDFDoc;
}

namespace vnx::PDF::OCG {

/// One configuration of a document's layers: their initial states, their order, which are locked. A light handle.
/// Getters give null for a missing entry, and giving a setter null removes it.
class VNX_API Config {
public:
    explicit Config(SDF::Obj* ocg_config = nullptr) : mp_dict(ocg_config) {}

    /// Empty, and linked nowhere unless it is to replace the document's default.
    static Config Create(PDFDoc& doc, bool default_config);

    SDF::Obj* GetSDFObj() const { return mp_dict; }

    UString GetName() const;
    void SetName(const UString& name);
    UString GetCreator() const;
    void SetCreator(const UString& name);

    SDF::Obj* GetOrder() const;
    void SetOrder(SDF::Obj* ocgs_array);

    /// "ON", "OFF" or "Unchanged"; "ON" without an entry.
    const char* GetInitBaseState() const;
    void SetInitBaseState(const char* state);
    SDF::Obj* GetInitOnStates() const;
    void SetInitOnStates(SDF::Obj* on_array);
    SDF::Obj* GetInitOffStates() const;
    void SetInitOffStates(SDF::Obj* off_array);

    SDF::Obj* GetIntent() const;
    void SetIntent(SDF::Obj* intent);
    SDF::Obj* GetLockedOCGs() const;
    void SetLockedOCGs(SDF::Obj* locked_ocg_array);
    SDF::Obj* GetAutoStates() const;

private:
    friend class Context;
    friend class Group;

    SDF::Obj* GetDict() const;
    bool IsOnByDefault() const;
    /// The groups that start in the other state.
    SDF::Obj* GetExceptions() const;

    SDF::Obj* mp_dict;
};

}  // namespace vnx::PDF::OCG
