#pragma once

#include "PDF/DispCache/DispView.h"

namespace vnx::PDF {

/// Gives the operations of a display list back. Their numbers have single precision.
class DispListReader {
public:
    void Open(DispView& view);

    /// Null when the view has no more, because it is complete or was aborted, and on a cancel.
    const Operation* Next(const Common::CancelFlag* cancel);

private:
    template <class Value>
    Value Take();
    void TakeNumbers(size_t count);
    void TakeText();

    DispView* mp_view = nullptr;
    size_t m_next_segment = 0;
    const uint8_t* mp_next = nullptr;
    const uint8_t* mp_end = nullptr;

    Operation m_operation;
    std::vector<double> m_numbers;
    std::vector<TextArrayItem> m_text;
};

}  // namespace vnx::PDF
