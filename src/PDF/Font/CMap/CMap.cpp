#include "PDF/Font/CMap/CMap.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>

#include "Common/Ascii.h"
#include "Common/Limits.h"
#include "PDF/Font/CMap/CMapIdentity.h"
#include "PDF/Font/CMap/CMapStm.h"
#include "SDF/BuiltInResourceDoc.h"
#include "SDF/Damage.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Fnt {
namespace {

/// Such as "Adobe-Korea1-2": the codes are the CIDs of that collection.
bool IsNamedAfterCollection(std::string_view name) {
    const size_t supplement = name.rfind('-') + 1;
    return name.starts_with("Adobe-") && supplement > std::size("Adobe-") && supplement < name.size() &&
           std::ranges::all_of(name.substr(supplement), Ascii::IsDigit);
}

CMap::Ptr ReadPredefined(std::string_view name) {
    if (name == "Identity-H" || name == "Identity-V" || IsNamedAfterCollection(name))
        return std::make_shared<CMapIdentity>(!name.ends_with('V'));

    const SDF::SDFDoc* resources = SDF::GetBuiltInResourceDoc();
    VNX_CHECK_AS(CMap::CMapNotFoundExc, resources,
                 "Searching for 'corvix.res'. Use Corvix::SetResourcesPath()\nto set the correct resource path.");
    const SDF::Obj* stream = resources->GetTrailer()->GetValue("C")->FindStream(name);
    return stream ? std::make_shared<CMapStm>(name, CMapStm::ReadProgram(*stream)) : nullptr;
}

}  // namespace

CMap::Ptr CMap::Create(const SDF::Obj& name_or_stream, int depth) {
    if (name_or_stream.IsName())
        return GetPredefined(name_or_stream.GetNameView());
    Ptr cmap;
    if (name_or_stream.IsStream() && depth < Common::Limits::e_max_cmap_nesting)
        SDF::SurviveDamage(name_or_stream, [&] { cmap = std::make_shared<CMapStm>(name_or_stream, depth); });
    return cmap;
}

CMap::Ptr CMap::GetPredefined(std::string_view name) {
    static std::recursive_mutex mutex;  // one CMap may use another
    static auto& known = *new std::map<std::string, Ptr, std::less<>>;

    const std::lock_guard lock(mutex);
    if (const auto found = known.find(name); found != known.end())
        return found->second;
    Ptr cmap = ReadPredefined(name);
    if (cmap)
        known.emplace(name, cmap);
    return cmap;
}

}  // namespace vnx::PDF::Fnt
