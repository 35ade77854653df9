#include "SDF/DamageNotes.h"

#include <algorithm>

#include "SDF/Indirect.h"

namespace vnx::SDF {
namespace {

constexpr size_t e_max_notes = 100;

}  // namespace

std::string DamageNote::ToString() const {
    std::string place;
    const auto add = [&](const std::string& part) { place += (place.empty() ? "" : ", ") + part; };
    if (page != 0)
        add("page " + std::to_string(page));
    if (!element.empty())
        add(element);
    if (obj_num != 0)
        add("object " + std::to_string(obj_num) + (offset != 0 ? " at byte " + std::to_string(offset) : ""));
    return place.empty() ? message : place + ": " + message;
}

void DamageNotes::Add(DamageNote note) {
    const std::lock_guard lock(mp_list->mutex);
    std::vector<DamageNote>& notes = mp_list->notes;
    if (notes.size() < e_max_notes && std::ranges::find(notes, note) == notes.end())
        notes.push_back(std::move(note));
}

std::vector<DamageNote> DamageNotes::Get() const {
    const std::lock_guard lock(mp_list->mutex);
    return mp_list->notes;
}

void DamageNotes::Clear() {
    const std::lock_guard lock(mp_list->mutex);
    mp_list->notes.clear();
}

std::vector<DamageNote> GetDamageNotes(const SDFDoc& doc) {
    const DamageNotes* notes = doc.GetImpl().FindAttachment<DamageNotes>();
    return notes ? notes->Get() : std::vector<DamageNote>();
}

void NoteDamage(const SDFDoc& doc, DamageNote note) {
    if (DamageNotes* notes = doc.GetImpl().FindAttachment<DamageNotes>())  // none while the document is destroyed
        notes->Add(std::move(note));
}

void NoteDamage(const Obj& where, DamageNote note) {
    const Indirect* record = where.GetIndirect();
    if (!record)
        return;
    note.obj_num = record->GetObjNum();
    if (record->GetState() == Indirect::e_in_use && record->GetLocation().offset != Indirect::e_unset_offset)
        note.offset = record->GetLocation().offset;
    NoteDamage(record->GetDocImpl().GetOwner(), std::move(note));
}

}  // namespace vnx::SDF
