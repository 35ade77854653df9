#pragma once

#include <string>
#include <vector>

#include "PDF/Action.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

/// The actions that one event starts. The entry `key` of `holder` has the first, and each names those that follow it.
/// Positions count them in the order in which they are carried out, each once, also where they lead in a circle.
class VNX_API ActionChain {
public:
    ActionChain(SDF::Obj& holder, SDF::DictKey key) : m_holder(holder), m_key(key.GetText()) {}

    /// The first for a position below 1; null past the end.
    SDF::Obj* Get(int position) const;
    std::vector<SDF::Obj*> GetAll() const;

    // A change opens circles. Positions that don't exist change nothing.

    /// An action that leads back into the chain is added as a copy that leads nowhere.
    void Append(const Action& action);
    /// -1 deletes them all.
    void Delete(int position);
    /// Exchanges the action with the one before it.
    void SwapUp(int position);

private:
    /// Where an action is held: an entry of a dictionary, or an element of an array.
    struct Place {
        SDF::Obj* container;
        SDF::DictKey key;
        size_t index;

        SDF::Obj* Get() const;
        SDF::ObjPtr Take() const;
        void Put(SDF::ObjPtr value) const;
    };

    Place GetStart() const { return {&m_holder, m_key, 0}; }
    static std::vector<Place> Walk(const Place& start, std::vector<Place>* repeated = nullptr);
    std::vector<Place> WalkOpened();
    void PutFollowers(const Place& place, SDF::ObjPtr followers);

    SDF::Obj& m_holder;
    std::string m_key;
};

}  // namespace vnx::PDF::Annots
