#include "SDF/SaveSteps.h"

#include <algorithm>
#include <mutex>

#include "Common/Numeric.h"
#include "SDF/DocImpl.h"
#include "SDF/PrivateData.h"
#include "SDF/Save/JBIG2Queue.h"

namespace vnx::SDF {
namespace {

constinit std::mutex steps_mutex;

/// Never deleted: threads may be saving while the process exits.
std::vector<SaveStep>& GetSteps() {
    static auto& steps = *new std::vector<SaveStep>;
    return steps;
}

Obj* FindPrivateDict(SDFDoc& doc) {
    const Obj* catalog = doc.GetTrailer()->FindDict("Root");
    return catalog ? catalog->FindObj(e_private_dict_key) : nullptr;
}

std::set<uint64_t> ReadUsedCodes(const Obj& font) {
    std::set<uint64_t> codes;
    if (const Obj* recorded = font.FindArray("_Subst"))
        for (const Obj* code : recorded->Elements())
            if (code->IsNumber())
                codes.insert(Common::SaturateCast<uint64_t>(code->GetNumber()));
    return codes;
}

}  // namespace

void AddSaveStep(SaveStep step) {
    const std::lock_guard lock(steps_mutex);
    std::vector<SaveStep>& steps = GetSteps();
    if (std::ranges::find(steps, step) == steps.end())
        steps.push_back(step);
}

void RunSaveSteps(SDFDoc& doc) {
    std::unique_lock lock(steps_mutex);
    const std::vector<SaveStep> due = GetSteps();
    lock.unlock();
    for (const SaveStep step : due)
        step(doc);
}

std::vector<RecordedFont> TakeRecordedFonts(SDFDoc& doc) {
    std::vector<RecordedFont> recorded;
    Obj* private_dict = FindPrivateDict(doc);
    if (const Obj* fonts = private_dict ? private_dict->FindDict("Font") : nullptr)
        for (auto [key, font] : fonts->Entries())
            if (font->IsIndirect() && font->IsDict() && font->FindArray("_Subst"))
                recorded.push_back({font, ReadUsedCodes(*font)});
    if (private_dict)
        private_dict->Erase("Font");
    return recorded;
}

void DocImpl::ProcessPrivateDict() {
    EncodeQueuedJBIG2(JBIG2Queue::Of(*this));
    RunSaveSteps(m_owner);
    if (!FindPrivateDict(m_owner))
        return;
    Obj* catalog = GetRoot();
    const bool was_modified = catalog->IsModified();
    catalog->Erase(e_private_dict_key);
    catalog->NotifyModified(was_modified);
}

}  // namespace vnx::SDF
