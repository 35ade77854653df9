#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "Common/CommonRect.h"

namespace vnx::PDF::Flatten {

/// Finds the part of a page that must be drawn to see whether its text can stand above the picture of all the rest:
/// the box around the texts that something in the picture touches, and around those that lie under such texts.
class CoveredText {
public:
    explicit CoveredText(const CommonRect& page);

    /// Text that is to stay, if it can.
    void Add(const CommonRect& box);
    /// The text that was added last is in doubt by itself.
    void DoubtLast();
    /// Something that joins the picture is painted there.
    void Paint(const CommonRect& box);

    const std::optional<CommonRect>& GetRegion() const { return m_region; }
    /// By the order in which they were added.
    bool IsInDoubt(size_t text) const { return m_has_given_up || m_records[text].is_in_doubt; }

private:
    struct Record {
        CommonRect box;
        bool is_in_doubt = false;
    };

    template <class Visit>
    void VisitCells(const CommonRect& box, Visit visit);
    void Doubt(uint32_t record);
    /// Of the records before `end`.
    void DoubtTouched(const CommonRect& box, size_t end);
    void FollowPending();
    void GiveUp();

    const CommonRect m_page;
    std::vector<Record> m_records;
    std::vector<std::vector<uint32_t>> m_cells;  ///< Records by place. Those in doubt are dropped when met.
    std::vector<uint32_t> m_pending;             ///< Records in doubt; what lies under them is still to be looked up.
    size_t m_sure_count = 0;
    uint64_t m_entry_count = 0, m_steps = 0;
    std::optional<CommonRect> m_region;
    bool m_has_given_up = false;
};

}  // namespace vnx::PDF::Flatten
