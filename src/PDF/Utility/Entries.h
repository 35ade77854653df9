#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "Common/Exception.h"
#include "Common/UString.h"
#include "SDF/Indirect.h"
#include "SDF/Obj.h"

// Lenient reading of dictionaries and arrays, as the document model's handles do it. All take null for the container.

namespace vnx::PDF {

inline bool IsDict(const SDF::Obj* obj) { return obj && obj->IsDict(); }

inline bool IsSameObj(const SDF::Obj* a, const SDF::Obj* b) { return SDF::Identity(a) == SDF::Identity(b); }

inline SDF::Obj* FindEntry(const SDF::Obj* dict, SDF::DictKey key) {
    return dict && dict->HasDict() ? dict->FindObj(key) : nullptr;
}

inline SDF::Obj* FindEntry(const SDF::Obj* dict, SDF::DictKey key, SDF::Obj::Type type) {
    return dict ? dict->FindObj(key, type) : nullptr;
}

/// Empty for anything but a string.
inline UString TextOf(const SDF::Obj* obj) { return obj && obj->IsString() ? obj->GetAsPDFText() : UString(); }

inline UString FindText(const SDF::Obj* dict, SDF::DictKey key) { return TextOf(FindEntry(dict, key)); }

/// None for anything but an array. Good until the array changes.
inline std::span<SDF::Obj* const> ElementsOf(const SDF::Obj* obj) {
    return obj && obj->IsArray() ? obj->Elements() : std::span<SDF::Obj* const>();
}

inline std::span<SDF::Obj* const> FindElements(const SDF::Obj* dict, SDF::DictKey key) {
    return ElementsOf(FindEntry(dict, key));
}

inline bool StartsWithNumbers(const SDF::Obj* array, size_t count) {
    const auto elements = ElementsOf(array);
    return elements.size() >= count && std::ranges::all_of(elements.first(count), &SDF::Obj::IsNumber);
}

/// For entries that hold one object or an array of them. `obj` must outlive the result.
inline std::span<SDF::Obj* const> OneOrMany(SDF::Obj* const& obj) {
    return obj && !obj->IsArray() ? std::span(&obj, 1) : ElementsOf(obj);
}
std::span<SDF::Obj* const> OneOrMany(SDF::Obj*&&) = delete;

/// Where that very object stands in the array.
inline std::optional<size_t> IndexOf(const SDF::Obj* array, const SDF::Obj* obj) {
    const auto elements = ElementsOf(array);
    const auto found = std::ranges::find(elements, SDF::Identity(obj), SDF::Identity);
    return found != elements.end() ? std::optional<size_t>(found - elements.begin()) : std::nullopt;
}

/// For calls that attach an object. Files do refer to missing ones, but no caller means to.
inline void CheckExists(const SDF::Obj* obj) {
    VNX_CHECK(
        !obj || !obj->IsNull(),
        "The object doesn't exist any more. Saving with e_remove_unused or e_linearized removes what nothing refers "
        "to: attach it before, or create it anew.");
}

/// The enumeration value whose place in `names` holds the name `obj`.
template <class Enum>
Enum EnumOfName(const SDF::Obj* obj, std::span<const char* const> names, Enum fallback) {
    for (size_t i = 0; obj && i < names.size(); ++i)
        if (obj->IsName(names[i]))
            return static_cast<Enum>(i);
    return fallback;
}

inline void PutOrErase(SDF::Obj* dict, SDF::DictKey key, const SDF::Obj* value) {
    if (value)
        dict->Put(key, value);
    else
        dict->Erase(key);
}

/// Has changes of `obj` counted in its document's GetWatchedChangeCount, for what is cached about it. Returns `obj`.
inline SDF::Obj* Watched(SDF::Obj* obj) {
    if (SDF::Indirect* record = obj ? obj->GetIndirect() : nullptr)
        record->Watch();
    return obj;
}

}  // namespace vnx::PDF
