#pragma once

#include <functional>
#include <vector>

#include "SDF/Obj.h"

// Walks along references. They keep their own stack, so chains of any length and circles are safe.
namespace vnx::SDF {

/// Appends the references that lie in a direct object, in the order in which they are written, without following them.
void AppendReferences(const Obj& direct, std::vector<Indirect*>& references);

/// The records that `start` reaches, each once, in depth-first order; `start` too if it is one. Records for which
/// `enter` answers false are neither listed nor looked into. Free records are shown to it, but never listed.
std::vector<Indirect*> CollectReachable(const Obj& start, const std::function<bool(Indirect&)>& enter = {});

/// Those of `candidates` that neither the document's trailer reaches nor a changed placeholder, which only a save puts
/// into the page tree.
std::vector<Indirect*> SelectUnreferenced(const SDFDoc& doc, std::vector<Indirect*> candidates);

/// Clears the modified marks of an object that was just taken out of use, and of all that only it reaches, so that an
/// incremental save doesn't write them.
class DirtCleaner {
public:
    void Clean(const Obj& unused);
    /// What the calls so far have cleaned: nothing else refers to these, so they may be freed.
    const std::vector<Indirect*>& GetCleaned() const { return m_cleaned; }

private:
    std::vector<Indirect*> m_cleaned;
};

}  // namespace vnx::SDF
