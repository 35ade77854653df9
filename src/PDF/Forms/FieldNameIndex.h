#pragma once

#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// The partial names in a document's long lists of sibling fields, so that finding and creating a field takes no look
/// at each of the others. It stays true however the objects are edited. Several readers may use it at once.
class FieldNameIndex : public SDF::DocAttachment {
public:
    explicit FieldNameIndex(SDF::DocImpl& doc);
    ~FieldNameIndex() override;
    void BeforeReOpen() override;

    /// The part of the array `siblings` that holds all nodes whose names agree with that one up to the first dot:
    /// mostly one node, or none.
    static std::span<SDF::Obj* const> GetCandidates(const SDF::Obj* siblings, std::u16string_view name);

    /// Whether the way down to each field of a document's form gives the same name as the way up from it. Asked of the
    /// objects only once: those added later are taken for sound.
    static bool IsSoundTree(const SDF::Obj* fields);

private:
    struct List {
        /// The nodes as they were entered; null for one that has changed since.
        std::vector<const SDF::Obj*> nodes;
        /// Where each name may stand, up to its first dot, if it has one: from the first of these positions to the
        /// second, or before them by as many as were erased since.
        std::unordered_map<std::u16string, std::pair<size_t, size_t>> positions;
        size_t erased_count = 0;
        /// Since the last look: how often the object that holds the array has changed, and which nodes have.
        int change_count = 0;
        std::vector<size_t> changed_positions;
        const SDF::Obj* last_node = nullptr;
        /// It has held a node that has no name, or whose renaming we would not hear of.
        bool has_gaps = false;
    };
    struct Place {
        List* list;
        size_t position;
    };

    const List& Update(const SDF::Obj* siblings);
    bool UpdateByChanges(List& list, std::span<SDF::Obj* const> nodes);
    void Compare(List& list, std::span<SDF::Obj* const> nodes);
    void Enter(List& list, size_t position, const SDF::Obj* node);
    std::optional<Place> Forget(const SDF::Obj& node);

    SDF::DocImpl& m_doc;
    std::mutex m_mutex;
    std::optional<bool> m_is_sound_tree;
    std::unordered_map<const SDF::Obj*, List> m_lists;
    std::unordered_multimap<const SDF::Indirect*, List*> m_lists_by_holder;
    std::unordered_map<const SDF::Obj*, Place> m_places;
};

}  // namespace vnx::PDF
