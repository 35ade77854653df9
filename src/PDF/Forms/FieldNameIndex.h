#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// The partial names in a document's long lists of sibling fields, so that creating a field takes no look at each of
/// the others. It stays true however the objects are edited. Using it takes the document's write lock.
class FieldNameIndex : public SDF::DocAttachment {
public:
    explicit FieldNameIndex(SDF::DocImpl& doc);
    ~FieldNameIndex() override;
    void BeforeReOpen() override;

    /// The part of the array `siblings` that is worth searching for a name: mostly one node, or none.
    static std::span<SDF::Obj* const> GetCandidates(const SDF::Obj* siblings, std::u16string_view partial_name);

private:
    struct List {
        /// The nodes as they were entered; null for one that has changed since.
        std::vector<const SDF::Obj*> nodes;
        /// The lowest position at which each name was ever seen.
        std::unordered_map<std::u16string, size_t> positions;
        /// It has held a node that has no name, or whose renaming we would not hear of.
        bool has_gaps = false;
    };
    struct Place {
        List* list;
        size_t position;
    };

    const List& Update(const SDF::Obj* siblings);
    void Enter(List& list, size_t position, const SDF::Obj* node);
    void OnModified(const SDF::Obj& record);

    SDF::DocImpl& m_doc;
    std::unordered_map<const SDF::Obj*, List> m_lists;
    std::unordered_map<const SDF::Obj*, Place> m_places;
};

}  // namespace vnx::PDF
