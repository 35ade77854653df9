#pragma once

#include <cstddef>

#include "Common/Export.h"

namespace vnx::SDF {

class Dict;
class Name;
class Obj;

struct DictEntry {
    Obj* key;  ///< A name.
    Obj* value;
};

/// A position in a dictionary. It stays good, whatever else is put or erased, until its own entry is erased.
class VNX_API DictIterator {
public:
    /// The end of any dictionary.
    DictIterator() = default;

    /// False at the end.
    bool HasNext() const { return mp_key != nullptr; }
    void Next();
    Obj* Key() const;
    Obj* Value() const;

    DictEntry operator*() const { return {Key(), Value()}; }
    DictIterator& operator++() {
        Next();
        return *this;
    }
    bool operator==(const DictIterator& other) const { return mp_key == other.mp_key; }

private:
    friend class Dict;

    DictIterator(const Dict* dict, size_t index);
    size_t GetIndex() const;

    const Dict* mp_dict = nullptr;
    Name* mp_key = nullptr;
    size_t m_last_index = 0;  ///< Where the entry was when last seen.
};

struct DictRange {
    DictIterator first, last;

    DictIterator begin() const { return first; }
    DictIterator end() const { return last; }
};

}  // namespace vnx::SDF
