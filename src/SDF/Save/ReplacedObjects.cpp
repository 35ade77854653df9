#include "SDF/Save/ReplacedObjects.h"

#include <algorithm>
#include <unordered_set>

#include "SDF/DocImpl.h"
#include "SDF/Null.h"
#include "SDF/ObjGraph.h"

namespace vnx::SDF {
namespace {

struct ReplacedObjects : DocAttachment {
    void BeforeFree(const Indirect& record) override { records.erase(const_cast<Indirect*>(&record)); }

    std::unordered_set<Indirect*> records;
};

/// Pages, fonts and layers serve others, too, whom the document may not have yet.
bool BelongsToReplaced(const Indirect& record) {
    constexpr std::string_view e_types[] = {"",         "Action", "Annot", "EmbeddedFile", "F",
                                            "Filespec", "Sig",    "Sound", "XObject"};
    return !record.HasDict() || std::ranges::count(e_types, record.FindName("Type")) > 0;
}

bool IsInFile(const Indirect& record) {
    return record.GetState() == Indirect::e_compressed || record.GetLocation().offset != 0;
}

}  // namespace

void NoteReplaced(const Obj& old) {
    for (Indirect* record : CollectReachable(old, &BelongsToReplaced))
        record->GetDocImpl().GetAttachment<ReplacedObjects>().records.insert(record);
}

void FreeReplaced(DocImpl& doc, bool is_update) {
    ReplacedObjects* const replaced = doc.FindAttachment<ReplacedObjects>();
    if (!replaced)
        return;
    std::vector<Indirect*> due;
    std::ranges::copy_if(replaced->records, std::back_inserter(due), [&](const Indirect* record) {
        return !is_update || !IsInFile(*record) || (record->IsDict() && record->HasKey("EF"));
    });
    for (Indirect* record : due)
        replaced->records.erase(record);
    if (due.empty())  // it takes a walk through the whole document
        return;
    std::unordered_set<const Indirect*> on_loose_pages;  // which the caller may yet put into the document
    for (const Indirect* page : doc.GetXRef().Records())
        if (page && !page->IsFree() && page->IsLoaded() && page->FindName("Type") == "Page" && !page->HasKey("Parent"))
            CollectReachable(*page, [&](const Indirect& part) { return on_loose_pages.insert(&part).second; });
    for (Indirect* unused : SelectUnreferenced(doc.GetOwner(), std::move(due))) {
        if (on_loose_pages.contains(unused))
            continue;
        if (is_update && IsInFile(*unused)) {
            unused->SetObj(std::make_unique<Null>());
            unused->NotifyModified(true);
        } else {
            doc.RetireObj(unused);
        }
    }
}

}  // namespace vnx::SDF
