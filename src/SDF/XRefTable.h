#pragma once

#include <deque>
#include <mutex>
#include <vector>

#include "SDF/Indirect.h"
#include "SDF/ObjArena.h"

namespace vnx::SDF {

/// The records of a document by object number. Record 0 is free, holds the trailer and heads the free list.
///
/// The main part is read without a lock and changed only under the document's write lock. The few records that are made
/// under read locks wait in a pending tail, which every change merges first.
class XRefTable {
public:
    explicit XRefTable(DocImpl& doc) : m_doc(doc) {}
    ~XRefTable() { Clear(); }

    /// Of the main part.
    size_t Size() const { return m_main.size(); }
    /// Null for an empty slot, or a number beyond the main part.
    Indirect* Find(uint64_t obj_num) const { return obj_num < m_main.size() ? m_main[obj_num] : nullptr; }
    /// As `Find`, but also reaches the pending tail.
    Indirect* At(uint64_t obj_num) const;
    /// The main part, empty slots included. Good until the table grows.
    std::span<Indirect* const> Records() const { return m_main; }
    bool IsModified() const;

    /// The record of that number; a missing one is made with `location`. Throws "Bad obj num" above the limit.
    Indirect& FindOrCreate(uint64_t obj_num, const Indirect::Location& location = {});
    /// A new record with the next number.
    Indirect& Append(const Indirect::Location& location);
    /// Adds empty slots; never shrinks.
    void Resize(size_t count);
    /// See `DocImpl::Renumber`. A record that loses its number leaves the table, and counts as null from then on.
    void Renumber(std::span<const uint32_t> numbers, size_t size);
    /// Exchanges two slots, and with them the numbers of their records.
    void SwapSlots(uint32_t obj_num1, uint32_t obj_num2);
    void MergePending();
    void Clear();

    /// For readers: the record that `published` remembers, which the first call makes from `make()`.
    Indirect& Publish(Indirect*& published, Indirect::State state, ObjPtr (*make)());

private:
    DocImpl& m_doc;
    std::deque<Indirect, ObjAllocator<Indirect>> m_storage;
    std::vector<Indirect*> m_main;
    std::vector<Indirect*> m_pending;
    mutable std::mutex m_pending_mutex;
};

}  // namespace vnx::SDF
