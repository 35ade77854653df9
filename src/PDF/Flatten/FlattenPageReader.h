#pragma once

#include <vector>

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Flatten/PageElements.h"

namespace vnx::PDF::Flatten {

/// Reads a page whose elements are known, and can leave out what isn't to get into its picture. An element has its
/// number whether the forms before it were entered, passed over or read twice.
class FlattenPageReader final : public ElementReaderImpl {
public:
    static constexpr uint32_t e_no_number = OverlapAnalysis::e_no_element;

    /// Without `skips_damage`, `Next` throws where the content is damaged.
    explicit FlattenPageReader(const PageElements& elements, bool skips_damage)
        : m_elements(elements), m_skips_damage(skips_damage) {}

    /// For a drawing by which text is judged, or for the picture, elements are left out that have no part in it.
    enum Purpose { e_everything, e_judging, e_picture };
    void SetPurpose(Purpose purpose) { m_purpose = purpose; }

    /// Of the element that `Next` gave last; none inside of transparency groups, patterns, masks and glyphs.
    uint32_t GetNumber() const { return m_number; }
    Mark GetMark() const { return m_number != e_no_number ? Mark{m_elements.marks[m_number]} : e_in_picture; }

    using ElementReaderImpl::Begin;
    void Begin(const Page& page, OCG::Context* context = nullptr) override;
    Element* Next() override;
    void FormBegin() override;
    void SoftMaskBegin(bool ignore_transform = false) override;
    void PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm = false) override;
    void Type3FontBegin(const CharData& char_data, SDF::Obj* resources = nullptr) override;
    void TransparencyGroupBegin() override;
    bool End() override;

private:
    /// The numbers of a level's elements that are still to come.
    struct Level {
        uint32_t next = 0, end = 0;
        uint32_t opened_at = e_no_number;
    };

    Element* ReadElement();
    bool IsLeftOut() const;
    void EnterUnnumbered() { m_levels.push_back({.opened_at = m_number}); }

    const PageElements& m_elements;
    const bool m_skips_damage;
    Purpose m_purpose = e_everything;
    std::vector<Level> m_levels;
    uint32_t m_number = e_no_number;
};

}  // namespace vnx::PDF::Flatten
