#include "PDF/Content/RepeatBudget.h"

#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {
namespace {

/// Of the file, not of the decoded content, which can be had for next to nothing.
constexpr uint64_t e_steps_per_stored_byte = 1000;
constexpr uint64_t e_steps_per_level = 8;
/// Content may be packed like an image, and then the time to decode it has little to do with its size.
constexpr uint64_t e_steps_per_image_filter = 1 << 22;

}  // namespace

void RepeatBudget::Reset() {
    m_seen.clear();
    m_open_repeats = m_spent = 0;
    m_allowed = least_steps;
}

bool RepeatBudget::IsRepeat(const SDF::Obj& content) {
    if (!content.IsStream()) {
        SDF::SurviveDamage([&] {
            SDF::Obj* const streams = content.FindObj("Contents");
            for (const SDF::Obj* stream : OneOrMany(streams))
                Admit(*stream);
        });
    }
    return !Admit(content);
}

/// False for content that is known.
bool RepeatBudget::Admit(const SDF::Obj& content) {
    const auto [seen, is_new] = m_seen.try_emplace(SDF::Identity(&content));
    m_spent += seen->second;
    if (is_new && content.IsStream() && !IsUsedUp()) {
        m_allowed += e_steps_per_stored_byte * content.GetRawStreamLength();
        seen->second = SDF::HasImageFilter(content) ? e_steps_per_image_filter : 0;
    }
    return is_new;
}

void RepeatBudget::EnterRepeat() {
    ++m_open_repeats;
    Spend(e_steps_per_level);
}

}  // namespace vnx::PDF
