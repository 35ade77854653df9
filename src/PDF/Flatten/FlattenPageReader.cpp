#include "PDF/Flatten/FlattenPageReader.h"

#include "PDF/Content/NextReadable.h"

namespace vnx::PDF::Flatten {

void FlattenPageReader::Begin(const Page& page, OCG::Context* context) {
    ElementReaderImpl::Begin(page, context);
    m_levels.assign(1, {.next = 0, .end = static_cast<uint32_t>(m_elements.marks.size())});
    m_number = e_no_number;
}

Element* FlattenPageReader::ReadElement() {
    Element* element = nullptr;
    if (!m_skips_damage)
        return ElementReaderImpl::Next();
    while (!SDF::SurviveDamage([&] { element = ElementReaderImpl::Next(); })) {
    }
    return element;
}

Element* FlattenPageReader::Next() {
    while (Element* element = ReadElement()) {
        Level& level = m_levels.back();
        m_number = level.next < level.end ? level.next : e_no_number;
        if (m_number == e_no_number)
            return element;
        level.next += 1 + (element->GetType() == Element::e_form ? m_elements.GetForm(m_number).element_count : 0);
        if (!IsLeftOut())
            return element;
    }
    return nullptr;
}

bool FlattenPageReader::IsLeftOut() const {
    if (m_purpose == e_judging)
        return m_elements.is_idle[m_number];
    return m_purpose == e_picture && (GetMark() == e_kept_text || GetMark() == e_left_out);
}

void FlattenPageReader::FormBegin() {
    ElementReaderImpl::FormBegin();
    if (m_number == e_no_number)
        return EnterUnnumbered();
    const uint32_t first = m_number + 1;
    m_levels.push_back({first, first + m_elements.GetForm(m_number).element_count, m_number});
}

void FlattenPageReader::TransparencyGroupBegin() {
    ElementReaderImpl::TransparencyGroupBegin();  // which enters a form
    m_levels.back().end = 0;
}

void FlattenPageReader::SoftMaskBegin(bool ignore_transform) {
    ElementReaderImpl::SoftMaskBegin(ignore_transform);
    EnterUnnumbered();
}

void FlattenPageReader::PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm) {
    ElementReaderImpl::PatternBegin(gs, fill_pattern, reset_ctm_tfm);
    EnterUnnumbered();
}

void FlattenPageReader::Type3FontBegin(const CharData& char_data, SDF::Obj* resources) {
    ElementReaderImpl::Type3FontBegin(char_data, resources);
    EnterUnnumbered();
}

bool FlattenPageReader::End() {
    if (!m_levels.empty()) {
        m_number = m_levels.back().opened_at;
        m_levels.pop_back();
    }
    return ElementReaderImpl::End();
}

}  // namespace vnx::PDF::Flatten
