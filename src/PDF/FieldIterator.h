#pragma once

#include <utility>

#include "Common/Export.h"
#include "Common/IteratorBase.h"
#include "PDF/Field.h"
#include "PDF/Utility/FieldTreeWalk.h"

namespace vnx::PDF {

/// Visits the leaves of a form's field tree in document order: a field with several widgets once for each. A loop must
/// not rename fields, which moves them in the tree: collect them first.
class VNX_API FieldIterator : public Common::IteratorBase<FieldIterator, Field, Field&> {
public:
    /// The end.
    FieldIterator() = default;
    /// Stands on the first leaf below the form's /Fields array.
    explicit FieldIterator(SDF::Obj* fields) : FieldIterator(FieldTreeWalk(fields)) {}
    /// Goes on from where `walk` stands.
    explicit FieldIterator(FieldTreeWalk walk) : m_walk(std::move(walk)), m_field(m_walk.GetLeaf()) {}

    void increment();
    bool equal(const FieldIterator& other) const { return m_field.GetSDFObj() == other.m_field.GetSDFObj(); }
    Field& dereference() const { return m_field; }

private:
    FieldTreeWalk m_walk;
    mutable Field m_field;
};

}  // namespace vnx::PDF
