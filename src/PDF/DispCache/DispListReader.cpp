/*
 * Decodes the segments of a view, one operation per call of `Next`, into a single `Operation` that
 * is reused. What `Next` returns is therefore good only until the next call. The parts must be
 * taken in the order and with the types that `DispListBuilder` put them.
 */
#include "PDF/DispCache/DispListReader.h"

#include <cstring>

namespace vnx::PDF {

using namespace DispRecord;

void DispListReader::Open(DispView& view) {
    mp_view = &view;
    m_next_segment = 0;
    // Two equal pointers make the first `Next` fetch segment 0.
    mp_next = mp_end = nullptr;
}

const Operation* DispListReader::Next(const Common::CancelFlag* cancel) {
    if (mp_next == mp_end) {
        const Common::ByteSpan segment = mp_view->GetSegment(m_next_segment, cancel);
        if (segment.empty())
            return nullptr;
        ++m_next_segment;
        mp_next = segment.data();
        mp_end = mp_next + segment.size();
    }

    m_operation.op = Take<Operator>();
    const auto fields = Take<uint8_t>();
    const size_t count = fields & e_numbers;
    TakeNumbers(count == e_many_numbers ? Take<uint32_t>() : count);
    // Members that the record doesn't contain keep their values from earlier operations, so a
    // caller may use only those that `GetFields` names for the operator. The numbers are the
    // exception: they are set each time, if only to none.
    if (fields & e_object)
        m_operation.object = Take<SDF::Obj*>();
    if (fields & e_shared) {
        const auto* shared = Take<const SharedOperands*>();
        m_operation.owner = shared->owner;
        m_operation.tag = shared->tag;
        m_operation.image = shared->image;
    }
    if (fields & e_text)
        TakeText();
    return &m_operation;
}

template <class Value>
Value DispListReader::Take() {
    Value value;
    // Records aren't aligned, so a value can't be read through a cast pointer.
    std::memcpy(&value, mp_next, sizeof value);
    mp_next += sizeof value;
    return value;
}

void DispListReader::TakeNumbers(size_t count) {
    // The buffer only grows, and it must do so before the span takes its address.
    if (m_numbers.size() < count)
        m_numbers.resize(count);
    m_operation.numbers = {m_numbers.data(), count};
    for (double& number : std::span(m_numbers.data(), count))
        number = Take<float>();
}

void DispListReader::TakeText() {
    const size_t count = Take<uint32_t>();
    if (m_text.size() < count)
        m_text.resize(count);
    m_operation.text = {m_text.data(), count};
    for (TextArrayItem& item : std::span(m_text.data(), count)) {
        if (const auto size = Take<uint32_t>(); size == e_adjustment) {
            item = {{}, Take<float>(), false};
        } else {
            // The text isn't copied but points into the segment.
            item = {std::span(mp_next, size), 0, true};
            mp_next += size;
        }
    }
}

}  // namespace vnx::PDF
