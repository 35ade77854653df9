#pragma once

#include <vector>

#include "PDF/DispCache/Disp.h"

namespace vnx::PDF {

/// Records what the operators of some content say, not what they mean: it keeps no graphics state.
class DispListBuilder {
public:
    /// With `records_forms` it also records each form that it meets, ahead of the readers.
    DispListBuilder(Disp& entry, DispView& view, bool records_forms, const DispListBuilder* outer = nullptr)
        : m_entry(entry), m_view(view), m_records_forms(records_forms), mp_outer(outer) {}

    /// Ends the view, whatever happens. Content with an error in it is aborted: readers then meet that by parsing.
    void Run(const Common::CancelFlag* cancel) noexcept;

private:
    bool Record(ContentResources& resources, const Common::CancelFlag* cancel);
    void Append(const Operation& operation);
    void AppendShared(const Operation& operation);
    void AppendText(std::span<const TextArrayItem> items);
    template <class Value>
    void Put(Value value);
    void Publish();
    void RecordForm(SDF::Obj* form, const Common::CancelFlag* cancel);
    bool IsBeingRecorded(const SDF::Obj* content) const;

    Disp& m_entry;
    DispView& m_view;
    bool m_records_forms;
    const DispListBuilder* mp_outer;

    std::vector<uint8_t> m_records;  ///< Not published yet.
    uint64_t m_kept_bytes = 0;       ///< What those hold on the heap.
};

}  // namespace vnx::PDF
