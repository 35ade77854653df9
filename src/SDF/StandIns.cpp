#include "SDF/StandIns.h"

#include <mutex>

#include "SDF/Dict.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {
namespace {

struct StandIns : DocAttachment {
    void BeforeReOpen() override { pages.clear(); }
    void BeforeFree(const Indirect& record) override {
        std::erase_if(pages, [&](const auto& entry) { return entry.second == &record; });
    }

    Indirect* font = nullptr;
    std::mutex mutex;
    std::unordered_map<const Obj*, Indirect*> pages;  ///< by their gaps
};

ObjPtr MakeDefaultFont() {
    auto font = std::make_unique<Dict>();
    font->PutName("Type", "Font");
    font->PutName("Subtype", "Type1");
    font->PutName("BaseFont", "Helvetica");
    font->PutName("Encoding", "WinAnsiEncoding");
    return font;
}

ObjPtr MakeBlankPage() {
    auto page = std::make_unique<Dict>();
    page->PutName("Type", "Page");
    page->PutRect("MediaBox", 0, 0, 612, 792);
    Obj* proc_set = page->PutDict("Resources")->PutArray("ProcSet");
    for (const DictKey name : {"PDF", "Text", "ImageB", "ImageC", "ImageI"})
        proc_set->PushBackName(name);
    return page;
}

}  // namespace

Obj* GetDefaultFont(DocImpl& doc) {
    return &doc.GetXRef().Publish(doc.GetAttachment<StandIns>().font, Indirect::e_free, MakeDefaultFont);
}

Obj* GetPlaceholderPage(DocImpl& doc, const Obj& gap) {
    constexpr size_t e_most_pages = 1000;  // a small file may lack a million: the others share one
    auto& stand_ins = doc.GetAttachment<StandIns>();
    const std::lock_guard lock(stand_ins.mutex);
    const bool has_own = stand_ins.pages.size() < e_most_pages || stand_ins.pages.contains(&gap);
    return &doc.GetXRef().Publish(stand_ins.pages[has_own ? &gap : nullptr], Indirect::e_in_use, MakeBlankPage);
}

std::unordered_map<const Obj*, Obj*> GetChangedPlaceholders(DocImpl& doc) {
    auto& stand_ins = doc.GetAttachment<StandIns>();
    const std::lock_guard lock(stand_ins.mutex);
    std::unordered_map<const Obj*, Obj*> changed;
    for (const auto& [gap, page] : stand_ins.pages)
        if (page && page->IsModified())
            changed.emplace(gap, page);
    return changed;
}

}  // namespace vnx::SDF
