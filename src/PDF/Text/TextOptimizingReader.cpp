#include "PDF/Text/TextOptimizingReader.h"

namespace vnx::PDF {

void TextOptimizingReader::Begin(const Page& page, OCG::Context* layers) {
    DropUnread();
    m_reader.Begin(page, layers);
}

Element* TextOptimizingReader::Next() {
    mp_current = nullptr;
    return mp_current = ReadNext();
}

Element* TextOptimizingReader::ReadNext() {
    for (;;) {
        if (!m_is_pending) {
            while (!EndsLine(m_reader.Next())) {
            }
            m_is_pending = true;
        }
        if (Element* merged = m_optimizer.Next())
            return merged;
        m_is_pending = false;
        Element* waiting = m_reader.Current();
        if (!waiting || waiting->GetType() != Element::e_text)
            return waiting;
        m_optimizer.AddElement(*waiting);
    }
}

bool TextOptimizingReader::End() {
    DropUnread();
    return m_reader.End();
}

/// Text that goes with the line is taken on the way.
bool TextOptimizingReader::EndsLine(Element* element) {
    if (element && element->GetType() == Element::e_text)
        return element->IsOCVisible() && m_optimizer.AddElement(*element);
    return !element || element->GetType() == Element::e_path || ElementMarksPage(*element);
}

void TextOptimizingReader::DropUnread() {
    m_optimizer.Clear();
    m_is_pending = false;
    mp_current = nullptr;
}

}  // namespace vnx::PDF
