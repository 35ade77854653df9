#pragma once

#include <utility>

#include "Common/Exception.h"
#include "Common/IteratorBase.h"
#include "FDF/FDFField.h"
#include "PDF/Utility/FieldTreeWalk.h"

namespace vnx::FDF {

/// Visits the leaves of an FDF document's field tree in document order.
class FDFFieldIterator : public Common::IteratorBase<FDFFieldIterator, FDFField, FDFField&> {
public:
    /// The end.
    FDFFieldIterator() = default;
    /// Stands on the first leaf below the array `fields`.
    explicit FDFFieldIterator(SDF::Obj* fields) : FDFFieldIterator(fields, PDF::FieldTreeWalk(fields)) {}
    /// Goes on from where `walk` stands below `fields`.
    FDFFieldIterator(SDF::Obj* fields, PDF::FieldTreeWalk walk)
        : mp_root(fields), m_walk(std::move(walk)), m_field(m_walk.GetLeaf(), fields) {}

    /// The fully qualified name of the present field.
    UString GetName() const { return m_walk.GetName(); }

    void increment() {
        VNX_CHECK(m_walk.GetLeaf(), "Invalid increment operation");
        m_walk.Next();
        m_field = FDFField(m_walk.GetLeaf(), mp_root);
    }
    bool equal(const FDFFieldIterator& other) const { return m_walk.GetLeaf() == other.m_walk.GetLeaf(); }
    FDFField& dereference() const { return m_field; }

private:
    SDF::Obj* mp_root = nullptr;
    PDF::FieldTreeWalk m_walk;
    mutable FDFField m_field;
};

}  // namespace vnx::FDF
