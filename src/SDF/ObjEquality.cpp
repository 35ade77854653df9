#include "SDF/ObjEquality.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "Filters/FilterReader.h"

namespace vnx::SDF {
namespace {

using Pair = std::pair<const Obj*, const Obj*>;

/// Those that were taken for equal: two rings of p and q objects take p + q comparisons, not p times q.
class EqualObjects {
public:
    /// False if they were taken for equal before.
    bool Unite(const Obj* left, const Obj* right) {
        left = GetFirst(left);
        right = GetFirst(right);
        return left != right && m_next.emplace(left, right).second;
    }

private:
    /// The one that stands for all that are equal.
    const Obj* GetFirst(const Obj* obj) {
        for (auto next = m_next.find(obj); next != m_next.end(); next = m_next.find(obj)) {
            if (const auto second = m_next.find(next->second); second != m_next.end())
                next->second = second->second;  // the way is half as long the next time
            obj = next->second;
        }
        return obj;
    }

    std::unordered_map<const Obj*, const Obj*> m_next;
};

bool Spend(uint64_t& budget, uint64_t cost) {
    const bool is_enough = cost <= budget;
    budget = is_enough ? budget - cost : 0;
    return is_enough;
}

bool HaveEqualData(const Obj& left, const Obj& right, uint64_t& budget) {
    const auto left_data = left.GetDecodedStream();
    const auto right_data = right.GetDecodedStream();
    Filters::FilterReader left_reader(*left_data), right_reader(*right_data);
    for (;;) {
        const auto a = left_reader.Window(), b = right_reader.Window();
        const size_t size = std::min(a.size(), b.size());
        if (size == 0)
            return a.size() == b.size();
        if (!std::ranges::equal(a.first(size), b.first(size)) || !Spend(budget, size / 1024))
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
bool CompareShallow(const Obj& left, const Obj& right, std::vector<Pair>& pending, uint64_t& budget) {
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
            return PairUpEntries(left, right, pending) && HaveEqualData(left, right, budget);
    }
    return false;
}

}  // namespace

bool HaveEqualValue(const Obj& left, const Obj& right, uint64_t& budget, bool (*is_unique)(const Obj&)) {
    std::vector<Pair> pending{
        {&left, &right}
    };
    EqualObjects equal;
    while (!pending.empty()) {
        const auto [a, b] = pending.back();
        pending.pop_back();
        const bool may_repeat = a->IsIndirect() || b->IsIndirect();
        if (a->IsEqual(b) || (may_repeat && !equal.Unite(a, b)))
            continue;
        if (!Spend(budget, 1) || (is_unique && is_unique(*a)) || !CompareShallow(*a, *b, pending, budget))
            return false;
    }
    return true;
}

bool Obj::IsEqualValue(const Obj* other) const {
    uint64_t budget = UINT64_MAX;
    return other && HaveEqualValue(*this, *other, budget, nullptr);
}

}  // namespace vnx::SDF
