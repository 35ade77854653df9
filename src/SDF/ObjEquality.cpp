// `Obj::IsEqualValue`.

#include <algorithm>
#include <set>
#include <vector>

#include "Filters/FilterReader.h"
#include "SDF/Obj.h"

namespace vnx::SDF {
namespace {

using Pair = std::pair<const Obj*, const Obj*>;

bool HaveEqualData(const Obj& left, const Obj& right) {
    const auto left_data = left.GetDecodedStream();
    const auto right_data = right.GetDecodedStream();
    Filters::FilterReader left_reader(*left_data), right_reader(*right_data);
    for (;;) {
        const auto a = left_reader.Window(), b = right_reader.Window();
        const size_t size = std::min(a.size(), b.size());
        if (size == 0)
            return a.size() == b.size();
        if (!std::ranges::equal(a.first(size), b.first(size)))
            return false;
        left_reader.Advance(size);
        right_reader.Advance(size);
    }
}

bool PairUpEntries(const Obj& left, const Obj& right, std::vector<Pair>& pending) {
    if (left.Size() != right.Size())
        return false;
    for (DictIterator a = left.DictBegin(), b = right.DictBegin(); a.HasNext(); a.Next(), b.Next()) {
        if (a.Key()->GetNameView() != b.Key()->GetNameView())
            return false;
        pending.emplace_back(a.Value(), b.Value());
    }
    return true;
}

bool PairUpElements(const Obj& left, const Obj& right, std::vector<Pair>& pending) {
    if (left.Size() != right.Size())
        return false;
    for (size_t i = 0; i < left.Size(); ++i)
        pending.emplace_back(left.GetAt(i), right.GetAt(i));
    return true;
}

/// Compares all but the children, which join `pending`.
bool CompareShallow(const Obj& left, const Obj& right, std::vector<Pair>& pending) {
    if (left.GetType() != right.GetType())
        return false;
    switch (left.GetType()) {
        case Obj::e_null:
            return true;
        case Obj::e_bool:
            return left.GetBool() == right.GetBool();
        case Obj::e_number:
            return left.GetNumber() == right.GetNumber();
        case Obj::e_name:
            return left.GetNameView() == right.GetNameView();
        case Obj::e_string:
            return left.GetStringView() == right.GetStringView();
        case Obj::e_array:
            return PairUpElements(left, right, pending);
        case Obj::e_dict:
            return PairUpEntries(left, right, pending);
        case Obj::e_stream:
            return PairUpEntries(left, right, pending) && HaveEqualData(left, right);
    }
    return false;
}

}  // namespace

bool Obj::IsEqualValue(const Obj* other) const {
    std::vector<Pair> pending;
    if (!other || !(IsEqual(other) || CompareShallow(*this, *other, pending)))
        return false;

    std::set<Pair> seen;
    while (!pending.empty()) {
        const auto [left, right] = pending.back();
        pending.pop_back();
        const bool may_repeat = left->IsIndirect() || right->IsIndirect();
        if (left->IsEqual(right) || (may_repeat && !seen.emplace(left, right).second))
            continue;
        if (!CompareShallow(*left, *right, pending))
            return false;
    }
    return true;
}

}  // namespace vnx::SDF
