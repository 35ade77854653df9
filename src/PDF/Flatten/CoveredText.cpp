#include "PDF/Flatten/CoveredText.h"

#include "Common/Boxes.h"
#include "Common/Numeric.h"

namespace vnx::PDF::Flatten {
namespace {

constexpr int e_grid_side = 48;
// About a second, and 64 MB. Beyond that, the whole page is drawn.
constexpr uint64_t e_max_steps = 300'000'000;
constexpr uint64_t e_max_entries = 16 << 20;

}  // namespace

CoveredText::CoveredText(const CommonRect& page) : m_page(page), m_cells(e_grid_side * e_grid_side) {}

template <class Visit>
void CoveredText::VisitCells(const CommonRect& box, Visit visit) {
    const auto cell = [](double position, double start, double size) {
        return std::clamp(Common::SaturateCast<int>((position - start) / size * e_grid_side), 0, e_grid_side - 1);
    };
    const int x1 = cell(box.x1, m_page.x1, m_page.Width()), x2 = cell(box.x2, m_page.x1, m_page.Width());
    const int y1 = cell(box.y1, m_page.y1, m_page.Height()), y2 = cell(box.y2, m_page.y1, m_page.Height());
    for (int y = y1; y <= y2; ++y)
        for (int x = x1; x <= x2; ++x)
            visit(m_cells[y * e_grid_side + x]);
}

void CoveredText::Add(const CommonRect& box) {
    VisitCells(box, [&](std::vector<uint32_t>& cell) {
        if (++m_entry_count > e_max_entries)
            GiveUp();
        else
            cell.push_back(static_cast<uint32_t>(m_records.size()));
    });
    m_records.push_back({box});
    ++m_sure_count;
}

void CoveredText::GiveUp() {
    m_region = m_page;
    m_has_given_up = true;
}

void CoveredText::DoubtLast() {
    Doubt(static_cast<uint32_t>(m_records.size() - 1));
    FollowPending();
}

void CoveredText::Paint(const CommonRect& box) {
    DoubtTouched(box, m_records.size());
    FollowPending();
}

void CoveredText::FollowPending() {
    while (!m_pending.empty()) {
        const uint32_t record = m_pending.back();
        m_pending.pop_back();
        DoubtTouched(m_records[record].box, record);
    }
}

void CoveredText::Doubt(uint32_t record) {
    const CommonRect& box = m_records[record].box;
    m_records[record].is_in_doubt = true;
    m_region = m_region ? UniteBoxes(*m_region, box) : box;
    m_pending.push_back(record);
    --m_sure_count;
}

void CoveredText::DoubtTouched(const CommonRect& box, size_t end) {
    if (m_sure_count == 0)
        return;
    VisitCells(box, [&](std::vector<uint32_t>& cell) {
        m_steps += 1 + cell.size();
        if (m_steps > e_max_steps)
            return GiveUp();
        std::erase_if(cell, [&](uint32_t i) {
            if (!m_records[i].is_in_doubt && i < end && BoxesTouch(m_records[i].box, box))
                Doubt(i);
            return m_records[i].is_in_doubt;
        });
    });
}

}  // namespace vnx::PDF::Flatten
