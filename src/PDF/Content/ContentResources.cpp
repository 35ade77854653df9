#include "PDF/Content/ContentResources.h"

#include "Common/Exception.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/StandIns.h"

namespace vnx::PDF {

SDF::Obj* ContentResources::FindResource(SDF::DictKey category, SDF::DictKey name) const {
    for (auto dict = m_dicts.rbegin(); dict != m_dicts.rend(); ++dict) {
        const SDF::Obj* named = *dict ? (*dict)->FindDict(category) : nullptr;
        SDF::Obj* resource = named ? named->FindObj(name) : nullptr;
        if (resource && !resource->IsNull())
            return resource;
        m_outer_search_count += dict == m_dicts.rbegin();
    }
    return nullptr;
}

SDF::Obj* ContentResources::GetResource(SDF::DictKey category, SDF::DictKey name) const {
    SDF::Obj* res = FindResource(category, name);
    VNX_CHECK(res, "Missing resource");
    return res;
}

SDF::Obj* ContentResources::GetFont(SDF::DictKey name) const {
    SDF::Obj* res = FindResource("Font", name);
    if (!res && mp_doc)
        res = SDF::GetDefaultFont(mp_doc->GetImpl());
    VNX_CHECK(res, "Missing resource");
    return res;
}

}  // namespace vnx::PDF
