// Finding fields by their names.

#include "PDF/Forms/AcroForms.h"
#include "PDF/Forms/FieldNameIndex.h"
#include "PDF/Utility/Entries.h"
#include "SDF/CacheIdentifier.h"

namespace vnx::PDF::acroforms {

using SDF::Obj;

namespace {

/// Whether each byte of a partial name is one unit of text.
bool IsPlain(std::string_view bytes) {
    return bytes.empty() || (static_cast<uint8_t>(bytes.front()) < 0xEF && bytes.back() != 0);
}

/// Compares partial names with one text. Forms have thousands, so only those in Unicode are decoded.
class WantedName {
public:
    explicit WantedName(std::u16string_view text) : m_text(text), m_bytes(m_text.ConvertToPDFText()) {}

    bool Matches(const Obj& name) const {
        const std::string_view bytes = name.GetStringView();
        return IsPlain(bytes) ? bytes == m_bytes : name.GetAsPDFText() == m_text;
    }

    /// False when the text surely doesn't end with that partial name, which may be null.
    bool MayEndWith(const Obj* name) const {
        return !name || !IsPlain(m_bytes) || !IsPlain(name->GetStringView()) ||
               m_bytes.ends_with(name->GetStringView());
    }

private:
    UString m_text;
    std::string m_bytes;
};

/// Looks through nodes that have no name.
Obj* FindFieldByPartialName(const Obj* siblings, std::u16string_view partial_name) {
    const WantedName wanted(partial_name);
    for (Obj* node : FieldNameIndex::GetCandidates(siblings, partial_name)) {
        if (const Obj* name = node->FindString("T")) {
            if (wanted.Matches(*name))
                return node;
            continue;
        }
        for (Obj* below : GetDescendants(node, false))
            if (const Obj* name = below->FindString("T"); name && wanted.Matches(*name))
                return below;
    }
    return nullptr;
}

/// Takes a dot and the partial name of `node`, if it has one, off `rest`. False when that begins otherwise.
bool TakeNameOf(const Obj* node, std::u16string_view& rest) {
    const Obj* name = node->FindString("T");
    if (!name)
        return true;
    const std::string_view bytes = name->GetStringView();
    if (!bytes.empty() && IsPlain(bytes) && bytes.back() > ' ' &&
        (rest.size() <= bytes.size() || rest[bytes.size()] != static_cast<char16_t>(bytes.back())))
        return false;  // most names are different, and needn't be decoded

    const UString text = name->GetAsPDFText();
    if (rest.empty() || !rest.substr(1).starts_with(text.View()))
        return false;
    const std::u16string_view left = rest.substr(text.GetLength() + 1);
    if (!left.empty() && left.front() != u'.')
        return false;
    rest = left;
    return true;
}

}  // namespace

FieldIterator FieldFind(const SDF::SDFDoc& doc, const UString& field_name) {
    Obj* fields = FindEntry(GetAcroForm(doc), "Fields");
    if (!field_name.Empty() && FieldNameIndex::IsSoundTree(fields))
        return FieldIterator(FindLeaf(fields, field_name));

    const WantedName wanted(field_name.View());
    FieldIterator field(fields);
    for (; field->GetSDFObj(); ++field)
        if (wanted.MayEndWith(field->GetSDFObj()->FindString("T")) && field->GetName() == field_name)
            break;
    return field;
}

bool IsListed(const std::set<UString>& names, const UString& field_name) {
    for (int end = field_name.Find(u"."); end >= 0; end = field_name.Find(u".", end + 1))
        if (names.contains(field_name.SubStr(0, end)))
            return true;
    return names.contains(field_name);
}

std::u16string_view TakePartialName(std::u16string_view& name) {
    const std::u16string_view part = name.substr(0, name.find(u'.'));
    name.remove_prefix(std::min(part.size() + 1, name.size()));
    return part;
}

Obj* FindFieldPrefix(Obj* fields, std::u16string_view& name) {
    Obj* node = nullptr;
    for (const Obj* siblings = fields; !name.empty(); siblings = node->FindArray("Kids")) {
        std::u16string_view rest = name;
        Obj* kid = FindFieldByPartialName(siblings, TakePartialName(rest));
        if (!kid)
            break;
        node = kid;
        name = rest;
    }
    return node;
}

FieldTreeWalk FindLeaf(Obj* fields, const UString& name) {
    struct Candidates {
        std::span<Obj* const> nodes;
        std::u16string_view rest;  // of the name, with the dot before it
    };
    const std::u16string dotted_name = u'.' + std::u16string(name.View());
    std::vector<FieldTreeWalk::Level> path;
    std::vector<Candidates> candidates;
    std::unordered_set<const Obj*> entered;
    const auto enter = [&](Obj* siblings, std::u16string_view rest) {
        if (!entered.insert(siblings).second)
            return;
        std::u16string_view after_dot = rest.substr(std::min<size_t>(rest.size(), 1));
        path.push_back({siblings, 0});
        candidates.push_back({FieldNameIndex::GetCandidates(siblings, TakePartialName(after_dot)), rest});
    };
    for (enter(fields, dotted_name); !path.empty();) {
        auto& [nodes, rest] = candidates.back();
        if (nodes.empty()) {
            path.pop_back();
            candidates.pop_back();
            continue;
        }
        path.back().index = &nodes.front() - path.back().kids->Elements().data();
        const Obj* node = nodes.front();
        nodes = nodes.subspan(1);
        std::u16string_view below = rest;
        if (!TakeNameOf(node, below))
            continue;
        if (Obj* kids = node->FindArray("Kids"); !ElementsOf(kids).empty())
            enter(kids, below);
        else if (below.empty() && node->IsDict())
            return FieldTreeWalk(std::move(path));
    }
    return {};
}

Obj* FindParent(const Obj* node) {
    Obj* const parent = node->FindDict("Parent");
    const bool is_of_pages = parent && !parent->HasKey("T") &&
                             (SDF::IsPageTreeNode(*parent) || parent->HasKey("Count"));  // some lack their /Type
    return is_of_pages ? nullptr : parent;
}

Obj* GetSiblings(const Obj* node) {
    const Obj* parent = FindParent(node);
    return parent ? parent->FindArray("Kids") : FindEntry(GetAcroForm(*node->GetDoc()), "Fields");
}

std::optional<size_t> FindPlace(const Obj* siblings, const Obj* field) {
    for (Obj* const& likely : FieldNameIndex::GetCandidates(siblings, FindText(field, "T").View()))
        if (IsSameObj(likely, field))
            return &likely - siblings->Elements().data();
    return std::nullopt;
}

}  // namespace vnx::PDF::acroforms
