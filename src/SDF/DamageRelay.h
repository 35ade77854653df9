#pragma once

#include <algorithm>
#include <optional>
#include <tuple>
#include <vector>

#include "SDF/Damage.h"

namespace vnx::SDF {

/// Work on a copy notes damage there, where no caller looks: this tells the original. The notes lose their objects,
/// which have other numbers there.
class DamageRelay {
public:
    /// The first `already_told` notes aren't passed on.
    DamageRelay(const SDFDoc& copy, const SDFDoc& original, size_t already_told = 0)
        : m_copy(copy), m_original(original), m_told(already_told) {}

    /// What is new to the original. Without `page`, each note names its own.
    void PassOn(std::optional<int> page = {}) {
        const std::vector<DamageNote> notes = GetDamageNotes(m_copy);
        for (; m_told < notes.size(); ++m_told) {
            const DamageNote note{.message = notes[m_told].message,
                                  .page = page.value_or(notes[m_told].page),
                                  .element = notes[m_told].element};
            const auto says_so = [&](const DamageNote& known) {
                return std::tie(known.message, known.page, known.element) ==
                       std::tie(note.message, note.page, note.element);
            };
            if (std::ranges::none_of(GetDamageNotes(m_original), says_so))
                NoteDamage(m_original, note);
        }
    }

private:
    const SDFDoc& m_copy;
    const SDFDoc& m_original;
    size_t m_told;
};

}  // namespace vnx::SDF
