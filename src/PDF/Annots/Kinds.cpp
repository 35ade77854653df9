#include "PDF/Annots/Kinds.h"

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/Caret.h"
#include "PDF/Annots/Circle.h"
#include "PDF/Annots/FileAttachment.h"
#include "PDF/Annots/FreeText.h"
#include "PDF/Annots/Ink.h"
#include "PDF/Annots/Line.h"
#include "PDF/Annots/Link.h"
#include "PDF/Annots/Movie.h"
#include "PDF/Annots/PolyLine.h"
#include "PDF/Annots/Polygon.h"
#include "PDF/Annots/Popup.h"
#include "PDF/Annots/Redaction.h"
#include "PDF/Annots/RubberStamp.h"
#include "PDF/Annots/Screen.h"
#include "PDF/Annots/Sound.h"
#include "PDF/Annots/Square.h"
#include "PDF/Annots/Text.h"
#include "PDF/Annots/TextMarkup.h"
#include "PDF/Annots/Watermark.h"
#include "PDF/Annots/Widget.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {
namespace {

template <class Class>
std::unique_ptr<Annot> Wrap(SDF::Obj* dict) {
    return std::make_unique<Class>(dict);
}

template <class Class>
Annot Create(SDF::SDFDoc& doc) {
    return Class::Create(doc, Rect());
}

// clang-format off
/// By `Annot::Type`.
constexpr Kind kinds[] = {
    {"Text",           true,  Wrap<Text>,           true,  Create<Text>},
    {"Link",           false, Wrap<Link>,           true},
    {"FreeText",       true,  Wrap<FreeText>,       true,  Create<FreeText>},
    {"Line",           true,  Wrap<Line>,           true,  Create<Line>},
    {"Square",         true,  Wrap<Square>,         true,  Create<Square>},
    {"Circle",         true,  Wrap<Circle>,         true,  Create<Circle>},
    {"Polygon",        true,  Wrap<Polygon>,        true,  Create<Polygon>},
    {"PolyLine",       true,  Wrap<PolyLine>,       true,  Create<PolyLine>},
    {"Highlight",      true,  Wrap<Highlight>,      true,  Create<Highlight>},
    {"Underline",      true,  Wrap<Underline>,      true,  Create<Underline>},
    {"Squiggly",       true,  Wrap<Squiggly>,       true},
    {"StrikeOut",      true,  Wrap<StrikeOut>,      true},
    {"Stamp",          true,  Wrap<RubberStamp>,    true,  Create<RubberStamp>},
    {"Caret",          true,  Wrap<Caret>,          true},
    {"Ink",            true,  Wrap<Ink>,            true,  Create<Ink>},
    {"Popup",          false, Wrap<Popup>,          false, Create<Popup>},
    {"FileAttachment", true,  Wrap<FileAttachment>, true},
    {"Sound",          true,  Wrap<Sound>,          true,  Create<Sound>},
    {"Movie",          false, Wrap<Movie>},
    {"Widget",         false, Wrap<Widget>,         true},
    {"Screen",         false, Wrap<Screen>},
    {"PrinterMark",    true,  Wrap<Annot>},
    {"TrapNet",        true,  Wrap<Annot>},
    {"Watermark",      false, Wrap<Watermark>},
    {"3D",             false, Wrap<Annot>},
    {"Redact",         true,  Wrap<Redaction>,      true},
    {"Projection",     true,  Wrap<Annot>},
    {"RichMedia",      false, Wrap<Annot>},
    {"Unknown",        false, Wrap<Annot>},
};
// clang-format on
static_assert(std::size(kinds) == Annot::e_Unknown + 1);

}  // namespace

const Kind& GetKind(Annot::Type type) { return annotdetail::GetRow(kinds, type); }

Annot::Type FindType(std::string_view subtype) { return annotdetail::FindRowByName<Annot::Type>(kinds, subtype); }

}  // namespace vnx::PDF::Annots
