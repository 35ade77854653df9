#include "PDF/Struct/ContentItem.h"

#include "PDF/Utility/Ancestry.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Struct {

using SDF::Obj;

ContentItem::Type ContentItem::GetType() const {
    if (!mp_item)
        return e_Unknown;
    if (mp_item->IsNumber())
        return e_MCID;
    const std::string_view type = mp_item->FindName("Type");
    return type == "MCR" ? e_MCR : type == "OBJR" ? e_OBJR : e_Unknown;
}

Obj* ContentItem::GetPage() const {
    Obj* page = FindEntry(mp_item, "Pg");
    return page ? page : FindInherited(mp_parent, "Pg", "P");
}

int ContentItem::GetMCID() const {
    if (!mp_item)
        return -1;
    return mp_item->IsNumber() ? mp_item->GetInt() : mp_item->FindInt("MCID", -1);
}

Obj* ContentItem::GetContainingStm() const { return FindEntry(mp_item, "Stm"); }
Obj* ContentItem::GetStmOwner() const { return FindEntry(mp_item, "StmOwn"); }
Obj* ContentItem::GetRefObj() const { return FindEntry(mp_item, "Obj"); }

}  // namespace vnx::PDF::Struct
