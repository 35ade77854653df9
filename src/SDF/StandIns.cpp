#include "SDF/StandIns.h"

#include "SDF/Dict.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {
namespace {

struct StandIns : DocAttachment {
    void BeforeFree(const Indirect& record) override {
        if (&record == page)
            page = nullptr;
    }

    Indirect* font = nullptr;
    Indirect* page = nullptr;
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

Obj* GetPlaceholderPage(DocImpl& doc) {
    return &doc.GetXRef().Publish(doc.GetAttachment<StandIns>().page, Indirect::e_in_use, MakeBlankPage);
}

}  // namespace vnx::SDF
