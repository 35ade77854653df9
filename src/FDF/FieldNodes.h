#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "Common/UString.h"
#include "SDF/DocImpl.h"

namespace vnx::FDF {

/// The field tree of an FDF document while it grows: finds and makes nodes without looking at all their siblings.
class FieldNodes {
public:
    struct Result {
        SDF::Obj* node;
        bool is_new;
    };

    /// `fdf` is the dictionary that holds /Fields. Nobody else may change them meanwhile.
    explicit FieldNodes(SDF::Obj* fdf) : mp_fdf(fdf) {}

    /// The node of that name, which isn't empty. Throws unless `IsNameFit`.
    Result FindOrCreate(const UString& name);

    /// False for a name of so many parts that the nested nodes could not be saved, and for one of absurd length.
    static bool IsNameFit(std::u16string_view name) { return IsNameFit(name.size(), std::ranges::count(name, u'.')); }
    static bool IsNameFit(std::string_view utf8_name) {
        return IsNameFit(utf8_name.size(), std::ranges::count(utf8_name, '.'));
    }

private:
    static bool IsNameFit(size_t length, ptrdiff_t dot_count) {
        return length <= e_max_length && dot_count < e_max_parts;
    }

    void EnterKids(SDF::Obj* container);

    static constexpr size_t e_max_length = 32'767;
    static constexpr ptrdiff_t e_max_parts = 400;

    SDF::Obj* mp_fdf;
    std::map<std::pair<const SDF::Obj*, std::u16string>, SDF::Obj*> m_nodes;  // by their container and partial name
    std::set<const SDF::Obj*> m_entered;                                      // the containers whose kids are there
};

/// The fields of an FDF document from one call to the next, for as long as only its own members change it.
class KnownFields : public SDF::DocAttachment {
public:
    explicit KnownFields(SDF::DocImpl& doc) : m_doc(doc) {}
    void BeforeReOpen() override { m_change_count.reset(); }

    /// Null after a change from elsewhere, which may have renamed any field.
    FieldNodes* Find(SDF::Obj* fdf);
    /// Carries out a change that renames none.
    template <std::invocable Change>
    void Keep(Change change) {
        const bool are_known = m_change_count == m_doc.GetChangeCount();
        change();
        if (are_known)
            Confirm();
    }
    void Confirm() { m_change_count = m_doc.GetChangeCount(); }

private:
    SDF::DocImpl& m_doc;
    std::optional<FieldNodes> m_nodes;
    std::optional<uint64_t> m_change_count;  ///< when the names were known last
};

}  // namespace vnx::FDF
