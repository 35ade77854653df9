#include "PDF/Content/DefaultColorSpaces.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {
namespace {

constexpr struct DefaultKind {
    SDF::DictKey name;
    ColorSpace::Type device_type;
    int components;
    ColorSpace::Type unfit_type;
} e_kinds[] = {
    {"DefaultGray", ColorSpace::e_device_gray, 1, ColorSpace::e_indexed},
    {"DefaultRGB",  ColorSpace::e_device_rgb,  3, ColorSpace::e_lab    },
    {"DefaultCMYK", ColorSpace::e_device_cmyk, 4, ColorSpace::e_null   },
};

ColorSpace BuildDefault(const DefaultKind& kind, SDF::Obj* definition) {
    ColorSpace accepted;
    SDF::SurviveDamage(*definition, [&] {
        const ColorSpace space(definition);
        const ColorSpace::Type type = space.GetType();
        if (type != kind.unfit_type && type != ColorSpace::e_pattern && space.GetComponentNum() == kind.components)
            accepted = space;
    });
    return accepted;
}

/// The type of the space in which colours of this one end up.
ColorSpace::Type GetUnderlyingType(const ColorSpace& space) {
    switch (space.GetType()) {
        case ColorSpace::e_indexed:
        case ColorSpace::e_pattern: {
            const ColorSpace base = space.GetBaseColorSpace();  // a palette may hold tints, but no pattern another
            return base.GetType() == ColorSpace::e_pattern ? ColorSpace::e_pattern : GetUnderlyingType(base);
        }
        case ColorSpace::e_separation:
        case ColorSpace::e_device_n:
            return space.GetAlternateColorSpace().GetType();
        default:
            return space.GetType();
    }
}

/// What `IsSame` found since the document was changed last: its pages, forms and annotations may share large spaces.
struct ComparedSpaces : SDF::DocAttachment {
    void BeforeReOpen() override { found.clear(); }

    std::mutex mutex;
    uint64_t change_count = 0;
    std::map<std::pair<const SDF::Obj*, const SDF::Obj*>, bool> found;
};

bool IsSame(const SDF::Obj& accepted, const SDF::Obj* space) {
    SDF::SDFDoc* const doc = accepted.GetDoc();
    if (!doc || !space || doc != space->GetDoc())
        return accepted.IsEqualValue(space);
    auto& compared = doc->GetImpl().GetAttachment<ComparedSpaces>();
    const std::lock_guard lock(compared.mutex);
    const uint64_t change_count = doc->GetImpl().GetChangeCount();
    if (std::exchange(compared.change_count, change_count) != change_count)
        compared.found.clear();
    const std::pair pair(&accepted, space);
    const auto known = compared.found.find(pair);
    return known != compared.found.end() ? known->second
                                         : compared.found.emplace(pair, accepted.IsEqualValue(space)).first->second;
}

}  // namespace

std::shared_ptr<DefaultColorSpaces> DefaultColorSpaces::Read(const SDF::Obj* resources,
                                                             std::shared_ptr<DefaultColorSpaces> enclosing) {
    const SDF::Obj* named = resources ? resources->FindDict("ColorSpace") : nullptr;
    if (!named || std::ranges::none_of(e_kinds, [&](const DefaultKind& kind) { return named->FindObj(kind.name); }))
        return enclosing;

    auto spaces = std::make_shared<DefaultColorSpaces>();
    for (const DefaultKind& kind : e_kinds) {
        if (SDF::Obj* definition = named->FindObj(kind.name))
            spaces->m_defaults[kind.device_type] = BuildDefault(kind, definition);
        else if (enclosing)
            spaces->m_defaults[kind.device_type] = enclosing->m_defaults[kind.device_type];
    }
    return spaces;
}

ColorSpace DefaultColorSpaces::Map(const ColorSpace& space) {
    const ColorSpace::Type device_type = GetUnderlyingType(space);
    if (device_type > ColorSpace::e_device_cmyk || m_defaults[device_type].IsNull())
        return space;
    if (space.GetType() == device_type)
        return m_defaults[device_type];
    for (const auto& [original, copy] : m_copies)
        if (original == space)
            return copy;
    if (m_copies.size() == e_max_copies)
        m_copies.clear();
    // A default would become its own alternate. Content that was written anew names it as a space like any other.
    const bool is_default = std::ranges::any_of(m_defaults, [&](const ColorSpace& accepted) {
        return accepted == space || (!accepted.IsNull() && IsSame(*accepted.GetSDFObj(), space.GetSDFObj()));
    });
    return m_copies.emplace_back(space, is_default ? space : space.WithDefault(m_defaults[device_type], device_type))
        .second;
}

}  // namespace vnx::PDF
