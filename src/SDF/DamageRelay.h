#pragma once

#include <optional>

#include "SDF/Damage.h"

namespace vnx::SDF {

/// Work on a copy notes damage there, where no caller looks: this tells the original. The notes lose their objects,
/// which have other numbers there.
class DamageRelay {
public:
    /// The first `already_told` notes aren't passed on.
    DamageRelay(const SDFDoc& copy, const SDFDoc& original, size_t already_told = 0)
        : m_copy(copy), m_original(original), m_told(already_told) {}

    /// What is new. Without `page`, each note names its own.
    void PassOn(std::optional<int> page = {}) {
        const std::vector<DamageNote> notes = GetDamageNotes(m_copy);
        for (; m_told < notes.size(); ++m_told)
            NoteDamage(m_original, {.message = notes[m_told].message,
                                    .page = page.value_or(notes[m_told].page),
                                    .element = notes[m_told].element});
    }

private:
    const SDFDoc& m_copy;
    const SDFDoc& m_original;
    size_t m_told;
};

}  // namespace vnx::SDF
