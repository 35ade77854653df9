#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "SDF/SDFDoc.h"

namespace vnx::SDF {

/// Copies objects into a document. Within one importer each indirect object is copied once, and every reference to it
/// leads to that copy. Copies of streams are encrypted as their new document says, whatever the originals say of
/// themselves.
class ObjImporter {
public:
    /// Whether to leave `obj` out where the direct container `parent` holds it. `parent` is null for the objects asked
    /// for, and for the object behind a reference.
    using Skip = std::function<bool(Obj* parent, Obj* obj)>;

    explicit ObjImporter(SDFDoc& destination, Skip skip = {}) : m_destination(destination), m_skip(std::move(skip)) {}

    /// From now on the copies of streams share the data of their originals, where that can be done.
    void ShareStreamData() { m_shares_data = true; }

    Obj* Import(const Obj* obj, bool deep_copy);
    std::vector<Obj*> ImportAll(std::span<Obj* const> objs);
    /// Of an indirect object that has come along with others; null for the rest.
    Obj* FindCopy(const Obj& obj) const;

private:
    Obj* CopyStreamData(const Obj& stream);
    Obj* ImportDeep(Obj& obj);
    Obj* ImportShallow(const Obj& direct);
    /// Null for what is skipped.
    ObjPtr CloneObj(Obj* parent, Obj& obj);
    Indirect* CloneRecord(Indirect& source);
    void CloneEntries(Obj& source, Obj& copy);
    void Finish(const Obj& source, const Obj& copy);
    void CompletePending();

    SDFDoc& m_destination;
    Skip m_skip;
    bool m_shares_data = false;
    std::unordered_map<const Indirect*, Indirect*> m_copies;
    std::vector<Indirect*> m_pending;           ///< Sources whose copies still lack their content.
    std::vector<Obj*> m_streams;                ///< Copies that may still say how they are encrypted.
    std::unordered_set<const Obj*> m_metadata;  ///< Copies that /Metadata entries name.
};

}  // namespace vnx::SDF
