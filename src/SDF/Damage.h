#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Common/Damage.h"

namespace vnx::SDF {

class Obj;
class SDFDoc;

/// What of a document couldn't be read, or had to be left out when it was converted. All but the message may be
/// unknown.
struct DamageNote {
    std::string message;
    int page = 0;         ///< Counted from 1.
    std::string element;  ///< What on the page, such as "image" or "Glyphs".
    uint32_t obj_num = 0;
    uint64_t offset = 0;  ///< Of the object, from the start of the file.

    bool operator==(const DamageNote&) const = default;
    /// Such as "page 3, image, object 12 at byte 4711: Unknown filter".
    VNX_API std::string ToString() const;
};

/// What has been noted since the document was opened, each thing once: the first hundred of them. Content is read when
/// it is needed, so the list grows while pages are drawn, searched or converted.
VNX_API std::vector<DamageNote> GetDamageNotes(const SDFDoc& doc);

/// Any number of threads may note damage at once.
VNX_API void NoteDamage(const SDFDoc& doc, DamageNote note);
/// Adds the place of the indirect object that `where` is or lies in. Without one there is no document to tell.
VNX_API void NoteDamage(const Obj& where, DamageNote note);

using Common::SurviveDamage;

/// Notes the damage with the document of `where`, the object that the work reads.
template <std::invocable Work>
bool SurviveDamage(const Obj& where, Work&& work) {
    return Common::SurviveDamage(work, [&](const Common::Exception& error) {
        DamageNote note;
        note.message = error.GetMessage();
        NoteDamage(where, std::move(note));
    });
}

}  // namespace vnx::SDF
