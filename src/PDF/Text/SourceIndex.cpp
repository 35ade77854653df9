#include "PDF/Text/SourceIndex.h"

#include <algorithm>

#include "Common/PlaneGeometry.h"
#include "PDF/Text/TextExtractorImpl.h"

namespace vnx::PDF {

namespace {

/// How far apart the characters of a run may stand, in widths of the later one.
constexpr double e_max_character_gap = 2.5;

}  // namespace

SourceIndex::SourceIndex(std::shared_ptr<const TextExtractorImpl> store, int page_num)
    : mp_store(std::move(store)), m_page_num(page_num) {
    const std::span<const int32_t> offsets = mp_store->GetSourceOffsets();
    m_characters.reserve(offsets.size());
    for (uint32_t i = 0; i < offsets.size(); ++i)
        if (offsets[i] >= 0)
            m_characters.push_back({offsets[i], i});
    if (!std::ranges::is_sorted(m_characters, {}, &Character::offset))
        std::ranges::stable_sort(m_characters, {}, &Character::offset);
}

std::vector<SourceIndex::Character>::const_iterator SourceIndex::FindFrom(int64_t offset) const {
    return std::ranges::lower_bound(m_characters, offset, {}, [](const Character& c) { return int64_t{c.offset}; });
}

bool SourceIndex::HasCharacterAt(int64_t offset) const {
    const auto found = FindFrom(offset);
    return found != m_characters.end() && found->offset == offset;
}

bool SourceIndex::HasEnds(const Highlights::Highlight& range) const {
    return HasCharacterAt(range.position) && HasCharacterAt(int64_t{range.position} + range.length - 1);
}

/// Also one that was left out: the range may yet be looked up in a text that has it.
bool SourceIndex::HasCharacterBetween(int32_t low, int32_t high) const {
    const auto next = FindFrom(int64_t{low} + 1);
    const auto unread = std::ranges::upper_bound(mp_store->GetUnread(), low, {}, &SourceRange::first);
    return (next != m_characters.end() && next->offset < high) ||
           (unread != mp_store->GetUnread().end() && unread->first < high);
}

void SourceIndex::AppendRuns(const Highlights::Highlight& range, std::vector<Highlights::Run>& runs) const {
    const auto end = FindFrom(int64_t{range.position} + range.length);
    for (auto character = FindFrom(range.position); character < end; ++character) {
        const QuadPoint quad = ToQuadPoint(mp_store->GetCharQuads()[character->index]).Mapped(mp_store->GetMirror());
        if (runs.empty() || runs.back().page_num != m_page_num ||
            !MergeQuad(runs.back().quad, quad, e_max_character_gap * Length(quad.p2 - quad.p1)))
            runs.push_back({m_page_num, {}, quad});
        runs.back().text.PushBack(mp_store->GetText()[character->index]);
    }
}

std::vector<Highlights::Highlight> SourceIndex::FindRanges(std::span<const int32_t> offsets) const {
    std::vector<Highlights::Highlight> ranges;
    bool is_open = false;
    int32_t first = 0, last = 0;
    for (const int32_t offset : offsets) {
        if (offset < 0) {
            is_open = is_open && offset != TextExtractorImpl::e_line_end;
            continue;
        }
        // The content need not show the characters in the order of reading: a range grows at either end.
        if (!is_open || HasCharacterBetween(last, offset) || HasCharacterBetween(offset, first)) {
            ranges.emplace_back();
            first = last = offset;
            is_open = true;
        }
        first = std::min(first, offset);
        last = std::max(last, offset);
        ranges.back() = {m_page_num, first, last - first + 1};
    }
    return ranges;
}

}  // namespace vnx::PDF
