#include "PDF/Annots/Kinds.h"

#include <algorithm>

#include "PDF/Annots/Link.h"
#include "PDF/Annots/TextMarkup.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {
namespace {

template <class Class>
std::unique_ptr<Annot> Wrap(SDF::Obj* dict) {
    return std::make_unique<Class>(dict);
}

void StyleText(Annot& annot) {
    annot.SetFlag(Annot::e_no_zoom, true);
    annot.SetFlag(Annot::e_no_rotate, true);
}
void StyleFreeText(Annot& annot) { annot.GetSDFObj()->PutString("DA", " 1 0 0 RG 0 0 1 rg  /Helv 12 Tf "); }
void StyleLine(Annot& annot) { annot.GetSDFObj()->PutRect("L", 0, 0, 0, 0); }
void StyleHighlight(Annot& annot) { TextMarkup(annot.GetSDFObj()).SetQuadPoint(0, {}); }
void StyleUnderline(Annot& annot) { annot.SetColor({1, 0, 0}); }
void StyleStamp(Annot& annot) { annot.GetSDFObj()->PutName("Name", "Draft"); }
void StylePopup(Annot& annot) { annot.SetFlag(Annot::e_print, false); }
void StyleSound(Annot& annot) { annot.GetSDFObj()->PutName("Name", "Speaker"); }

// clang-format off
/// By `Annot::Type`.
constexpr Kind kinds[] = {
    {"Text",           true,  Wrap<Markup>,    false, StyleText},
    {"Link",           false, Wrap<Link>,      true},
    {"FreeText",       true,  Wrap<Markup>,    false, StyleFreeText},
    {"Line",           true,  Wrap<Markup>,    false, StyleLine},
    {"Square",         true,  Wrap<Markup>},
    {"Circle",         true,  Wrap<Markup>},
    {"Polygon",        true,  Wrap<Markup>},
    {"PolyLine",       true,  Wrap<Markup>},
    {"Highlight",      true,  Wrap<Highlight>, true,  StyleHighlight},
    {"Underline",      true,  Wrap<Underline>, true,  StyleUnderline},
    {"Squiggly",       true,  Wrap<Squiggly>,  true},
    {"StrikeOut",      true,  Wrap<StrikeOut>, true},
    {"Stamp",          true,  Wrap<Markup>,    false, StyleStamp},
    {"Caret",          true,  Wrap<Markup>},
    {"Ink",            true,  Wrap<Markup>},
    {"Popup",          false, Wrap<Annot>,     false, StylePopup},
    {"FileAttachment", true,  Wrap<Markup>},
    {"Sound",          true,  Wrap<Markup>,    false, StyleSound},
    {"Movie",          false, Wrap<Annot>},
    {"Widget",         false, Wrap<Annot>},
    {"Screen",         false, Wrap<Annot>},
    {"PrinterMark",    true,  Wrap<Annot>},
    {"TrapNet",        true,  Wrap<Annot>},
    {"Watermark",      false, Wrap<Annot>},
    {"3D",             false, Wrap<Annot>},
    {"Redact",         true,  Wrap<Markup>},
    {"Projection",     true,  Wrap<Annot>},
    {"RichMedia",      false, Wrap<Annot>},
    {"Unknown",        false, Wrap<Annot>},
};
// clang-format on
static_assert(std::size(kinds) == Annot::e_Unknown + 1);

}  // namespace

const Kind& GetKind(Annot::Type type) { return kinds[std::min<size_t>(type, Annot::e_Unknown)]; }

Annot::Type FindType(std::string_view subtype) {
    const auto index = std::ranges::find(kinds, subtype, &Kind::name) - kinds;
    return std::min(static_cast<Annot::Type>(index), Annot::e_Unknown);
}

}  // namespace vnx::PDF::Annots
