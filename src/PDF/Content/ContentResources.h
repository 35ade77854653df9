#pragma once

#include <vector>

#include "SDF/Obj.h"

namespace vnx::PDF {

/// The resource dictionaries of nested content. Names are looked for from the innermost one outwards.
class ContentResources {
public:
    /// Starts afresh. The document gives the font that stands in for missing ones; it may be null.
    void Reset(SDF::SDFDoc* doc) {
        mp_doc = doc;
        m_dicts.clear();
    }
    SDF::SDFDoc* GetDoc() const { return mp_doc; }

    /// Content without resources pushes null.
    void Push(SDF::Obj* dict) { m_dicts.push_back(dict); }
    size_t Size() const { return m_dicts.size(); }
    void PopTo(size_t size) { m_dicts.resize(size); }
    SDF::Obj* GetAt(size_t position) const { return m_dicts[position]; }

    /// Null when no level has it.
    SDF::Obj* FindResource(SDF::DictKey category, SDF::DictKey name) const;
    /// Throws "Missing resource" instead.
    SDF::Obj* GetResource(SDF::DictKey category, SDF::DictKey name) const;
    /// The document's default font when there is no such font.
    SDF::Obj* GetFont(SDF::DictKey name) const;
    /// How often a name was not found in the innermost dictionary.
    uint64_t GetOuterSearchCount() const { return m_outer_search_count; }

private:
    std::vector<SDF::Obj*> m_dicts;
    SDF::SDFDoc* mp_doc = nullptr;
    mutable uint64_t m_outer_search_count = 0;
};

}  // namespace vnx::PDF
