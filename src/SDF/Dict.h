#pragma once

#include <vector>

#include "SDF/Name.h"
#include "SDF/ObjArena.h"

namespace vnx::SDF {

/// The storage of a dictionary; use it through the operations of `Obj`.
class VNX_API Dict : public Obj {
public:
    static constexpr Type e_type = e_dict;

    Dict() : Obj(e_dict) {}
    Dict(const Dict& other);
    ~Dict();

    static Obj* CreateIndirect(SDFDoc* doc);

private:
    friend class DictIterator;
    friend class Obj;
    friend class Parser;

    /// Key and value are owned as by `ObjPtr`. Most searches read nothing but the prefixes.
    struct Slot {
        uint64_t prefix;
        Name* key;
        Obj* value;

        bool IsBefore(const DictKey& other) const;
        bool Has(const DictKey& other) const;
    };

    size_t LowerBound(const DictKey& key) const;
    /// The size when there is no such entry.
    size_t IndexOf(const DictKey& key) const;
    size_t IndexOf(const DictIterator& pos) const;
    /// As `IndexOf`, but an entry whose value is null doesn't count.
    size_t IndexOfValue(const DictKey& key) const;
    DictIterator PositionOf(size_t index) const { return DictIterator(this, index); }

    Obj* PutEntry(const DictKey& key, ObjPtr value);
    void ReplaceEntry(size_t index, ObjPtr value);
    ObjPtr TakeEntry(size_t index);
    DictIterator RenameEntry(size_t index, const DictKey& new_key);

    /// For building: entries in any order, then `SortEntries` once. Of equal keys the last one stays.
    void AppendEntry(std::unique_ptr<Name> key, ObjPtr value);
    void SortEntries();

    std::vector<Slot, ObjAllocator<Slot>> m_slots;
};

}  // namespace vnx::SDF
