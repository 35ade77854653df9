#include "PDF/Annots/ActionChain.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "Common/Exception.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {

using SDF::Obj;
using SDF::ObjPtr;

namespace {

void InsertAll(Obj& array, size_t pos, ObjPtr one_or_many) {
    if (!one_or_many->IsArray())
        array.Insert(pos, std::move(one_or_many));
    else
        for (const Obj* action : one_or_many->Elements())
            array.Insert(pos++, action->Clone());
}

/// Only the first can stand alone. It is copied, since others may use it without the rest.
ObjPtr MakeChain(const Obj& array) {
    ObjPtr rest = array.Resolve()->Clone();
    while (rest->Size() > 0 && !rest->GetAt(0)->IsDict())
        rest->EraseAt(0);
    if (rest->Size() < 2)
        return rest->TakeAt(0);
    ObjPtr chain = rest->GetAt(0)->Resolve()->Clone();
    rest->EraseAt(0);
    if (ObjPtr own = chain->Take("Next"))
        InsertAll(*rest, 0, std::move(own));
    chain->Put("Next", std::move(rest));
    return chain;
}

}  // namespace

Obj* ActionChain::Place::Get() const {
    return container->IsArray() ? container->GetAt(index) : container->FindObj(key);
}

ObjPtr ActionChain::Place::Take() const {
    return container->IsArray() ? container->TakeAt(index) : container->Take(key);
}

void ActionChain::Place::Put(ObjPtr value) const {
    if (container->IsArray())
        container->Insert(index, std::move(value));
    else
        container->Put(key, std::move(value));
}

/// `repeated` gets the places that lead to what was met before.
std::vector<ActionChain::Place> ActionChain::Walk(const Place& start, std::vector<Place>* repeated) {
    std::vector<Place> actions, waiting = {start};
    std::set<const Obj*> seen;
    while (!waiting.empty()) {
        const Place place = waiting.back();
        waiting.pop_back();
        Obj* const value = place.Get();
        if (!value || !(value->IsDict() || value->IsArray()))
            continue;
        if (!seen.insert(SDF::Identity(value)).second) {
            if (repeated)
                repeated->push_back(place);
        } else if (value->IsDict()) {
            actions.push_back(place);
            waiting.push_back({value, "Next", 0});
        } else {
            for (size_t i = value->Size(); i-- > 0;)
                waiting.push_back({value, "", i});
        }
    }
    return actions;
}

std::vector<ActionChain::Place> ActionChain::WalkOpened() {
    std::vector<Place> repeated;
    std::vector<Place> actions = Walk(GetStart(), &repeated);
    if (repeated.empty())
        return actions;
    for (const Place& place : repeated | std::views::reverse)  // so that the positions in an array stay right
        place.Take();
    return Walk(GetStart());
}

Obj* ActionChain::Get(int position) const {
    const std::vector<Place> actions = Walk(GetStart());
    const size_t index = std::max(position, 0);
    return index < actions.size() ? actions[index].Get() : nullptr;
}

std::vector<Obj*> ActionChain::GetAll() const {
    std::vector<Obj*> actions;
    for (const Place& place : Walk(GetStart()))
        actions.push_back(place.Get());
    return actions;
}

void ActionChain::Append(const Action& action) {
    Obj* const added = action.GetSDFObj();
    VNX_CHECK(IsDict(added), "Operation on invalid object");
    const std::vector<Place> actions = WalkOpened();
    if (actions.empty()) {
        m_holder.Put(m_key, added);
        return;
    }

    std::set<const Obj*> held;
    for (const Place& place : actions)
        held.insert(SDF::Identity(place.Get()));
    const bool is_held = !held.insert(SDF::Identity(added)).second;
    const bool leads_back = is_held || std::ranges::any_of(Walk({added, "Next", 0}), [&](const Place& place) {
                                return held.contains(SDF::Identity(place.Get()));
                            });
    ObjPtr value = leads_back ? added->Resolve()->Clone() : added->Clone();
    if (leads_back)
        value->Erase("Next");
    actions.back().Get()->Put("Next", std::move(value));
}

/// Puts what followed an action into its place.
void ActionChain::PutFollowers(const Place& place, ObjPtr followers) {
    if (followers && followers->IsArray() && place.container == &m_holder)
        followers = MakeChain(*followers);
    if (!followers)
        return;
    if (place.container->IsArray())
        InsertAll(*place.container, place.index, std::move(followers));
    else
        place.Put(std::move(followers));
}

void ActionChain::Delete(int position) {
    if (position == -1)
        return m_holder.Erase(m_key);
    const std::vector<Place> actions = WalkOpened();
    if (position < 0 || static_cast<size_t>(position) >= actions.size())
        return;
    const Place& place = actions[position];
    const ObjPtr action = place.Take();
    // Others may use an indirect action, so it keeps what follows it.
    const Obj* next = action->FindObj("Next");
    PutFollowers(place, next && action->IsIndirect() ? next->Clone() : action->Take("Next"));
}

void ActionChain::SwapUp(int position) {
    const std::vector<Place> actions = WalkOpened();
    if (position < 1 || static_cast<size_t>(position) >= actions.size())
        return;
    ObjPtr action = actions[position].Take();
    PutFollowers(actions[position], action->Take("Next"));
    const Place& upper = actions[position - 1];
    action->Put("Next", upper.Take());
    upper.Put(std::move(action));
}

}  // namespace vnx::PDF::Annots
