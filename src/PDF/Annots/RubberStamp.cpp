#include "PDF/Annots/RubberStamp.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "Common/Numeric.h"
#include "Common/PlaneGeometry.h"
#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Annots/TextInBox.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/Content/NextReadable.h"
#include "PDF/ElementReader.h"
#include "PDF/Font/TextCodes.h"
#include "PDF/FormXObj.h"
#include "PDF/Utility/NameEntry.h"

namespace vnx::PDF::Annots {
namespace {

using namespace annotdetail;

struct Colors {
    std::array<double, 3> text, frame;
};

// clang-format off
constexpr Colors red   = {{1,    0,   0}, {1,           150 / 255.0, 180 / 255.0}};
constexpr Colors blue  = {{0,    0,   1}, {179 / 255.0, 217 / 255.0, 1}};
constexpr Colors green = {{0.15, 0.5, 0}, {215 / 255.0, 240 / 255.0, 200 / 255.0}};
// clang-format on

/// By `RubberStamp::Icon`.
constexpr struct {
    std::string_view name;
    Colors colors;
} stamps[] = {
    {"Approved",            green},
    {"Experimental",        blue },
    {"NotApproved",         red  },
    {"AsIs",                red  },
    {"Expired",             red  },
    {"NotForPublicRelease", red  },
    {"Confidential",        red  },
    {"Final",               red  },
    {"Sold",                blue },
    {"Departmental",        blue },
    {"ForComment",          green},
    {"TopSecret",           red  },
    {"ForPublicRelease",    green},
    {"Draft",               red  },
    {"Unknown",             green},
};
static_assert(std::size(stamps) == RubberStamp::e_Unknown + 1);

/// Where text must run to read upright, by `Page::Rotate`.
constexpr Point directions[] = {
    Point{1,  0 },
    Point{0,  1 },
    Point{-1, 0 },
    Point{0,  -1}
};

ColorPt ToColor(const std::array<double, 3>& rgb) { return {rgb[0], rgb[1], rgb[2]}; }

/// "AsIs" gives "AS IS". Names with other letters stay as they are.
std::string SpellOut(std::string_view name) {
    if (std::ranges::any_of(name, [](unsigned char byte) { return byte >= 128; }))
        return std::string(name);
    std::string text;
    for (const char letter : name) {
        if (letter >= 'A' && letter <= 'Z' && !text.empty())
            text += ' ';
        text += letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
    }
    return text;
}

void DrawText(AppearanceWriter& writer, const UString& text, const Font& font, const CommonRect& frame,
              Page::Rotate rotation) {
    const double size = FitCaptionSize(text, font, frame, rotation == Page::e_90 || rotation == Page::e_270);
    Common::Matrix2D place = MakeFrame(Midpoint({frame.x1, frame.y1}, {frame.x2, frame.y2}), directions[rotation]);
    // Capitals fill their line from its bottom up. Other letters reach below it.
    const bool is_in_capitals = std::ranges::none_of(text.View(), [](char16_t unit) { return unit >= 128; });
    const double depth = is_in_capitals ? 0 : 0.25;
    place.Concat(1, 0, 0, 1, 0, (depth - e_line_pitch / 2) * size);
    writer.WriteCenteredText(text, font, size, place);
}

/// A group that is a whole picture. By its opacity, this and other programs set that of the picture.
struct Group {
    SDF::Obj* form = nullptr;
    double opacity = 1;
};

Group FindGroup(SDF::Obj& picture) {
    Group group;
    ElementReader reader;
    reader.Begin(&picture);
    while (const Element* element = NextReadable(reader)) {
        if (!ElementMarksPage(*element))
            continue;
        if (group.form || !FormXObj(element->GetXObject()).IsTransparencyGroup())
            return {};
        group = {element->GetXObject(), element->GetGState()->GetFillOpacity()};
    }
    return group;
}

/// The opacity of the most opaque part, also within forms.
double ReadOpacity(ElementReader& reader) {
    double greatest = 0;
    while (const Element* element = greatest < 1 ? NextReadable(reader) : nullptr) {
        if (!ElementMarksPage(*element))
            continue;
        const GState::Side side = element->IsStroked() && !element->IsFilled() ? GState::e_stroke : GState::e_fill;
        double opacity = PDF::GetOpacity(*element->GetGState(), side);
        if (element->GetType() == Element::e_form) {
            const bool is_group = FormXObj(element->GetXObject()).IsTransparencyGroup();
            is_group ? reader.TransparencyGroupBegin() : reader.FormBegin();
            opacity = (is_group ? opacity : 1) * ReadOpacity(reader);
            reader.End();
        }
        greatest = std::max(greatest, opacity);
    }
    return greatest;
}

SDF::Obj* CopyPicture(SDF::Obj& picture, const std::function<void(GState&)>& change) {
    ElementReader reader(/*use_overlay=*/true);
    ElementWriter writer;
    reader.Begin(&picture);
    writer.Begin(*picture.GetDoc());
    while (Element* element = NextReadable(reader)) {
        change(*element->GetGState());
        writer.WriteElement(element);
    }
    SDF::Obj* const copy = writer.End();
    for (const char* key : {"Type", "Subtype", "FormType", "BBox", "Matrix", "Group", "OC"})
        if (const SDF::Obj* const entry = picture.FindObj(key))
            copy->Put(key, entry);
    return copy;
}

/// Other stamps may have the same picture, so it gives way to a new one. Null when it may stay: it never gets more
/// opaque than it was drawn, since watermarks are see-through on purpose.
SDF::Obj* DrawAtOpacity(SDF::Obj& picture, const CommonRect& rect, double opacity) {
    const Group group = FindGroup(picture);
    ElementReader reader;
    reader.Begin(group.form ? group.form : &picture);
    const double drawn = ReadOpacity(reader), needed = opacity < drawn ? opacity / drawn : 1;
    if (Common::AlmostEqual(needed, group.opacity))
        return nullptr;
    const auto change = [&](GState& state) {
        state.SetFillOpacity(needed);
        state.SetStrokeOpacity(needed);
    };
    return group.form ? CopyPicture(picture, change) : DrawAsGroup(picture, rect, change);
}

}  // namespace

RubberStamp RubberStamp::Create(SDF::SDFDoc& doc, const Rect& pos, Icon icon) {
    RubberStamp stamp(Annot::Create(doc, e_Stamp, pos).GetSDFObj());
    stamp.SetIcon(icon);
    return stamp;
}

RubberStamp::Icon RubberStamp::GetIcon() const { return FindRowByName<Icon>(stamps, GetIconName()); }

const char* RubberStamp::GetIconName() const { return GetNameEntryText(&GetDict(), "Name", "Draft"); }

void RubberStamp::SetIcon(Icon icon) { SetIcon(GetRow(stamps, icon).name); }

void RubberStamp::SetIcon(std::string_view name) { GetDict().PutName("Name", name); }

void RubberStamp::RefreshAppearanceImpl() {
    // Pictures and signatures are stamps without a name, or with one of their own.
    SDF::Obj* const picture = GetAppearance();
    if (picture && picture->IsStream() && (GetIcon() == e_Unknown || !GetDict().FindObj("Name"))) {
        if (!GetDict().FindObj("CA") || !CanRefreshAppearance())
            return;  // a watermark is see-through without one; several looks stay as they are
        SDF::Obj* changed = nullptr;
        SDF::SurviveDamage(*picture,
                           [&] { changed = DrawAtOpacity(*picture, GetRect(), std::clamp(GetOpacity(), 0.0, 1.0)); });
        if (changed) {
            FindOwnDict(GetDict(), "AP");
            SetAppearance(changed);
        }
        return;
    }

    const Colors& colors = stamps[GetIcon()].colors;
    const std::string text = SpellOut(GetIconName());
    const Page::Rotate rotation = GetPageRotation(*this);
    const bool is_sideways = rotation == Page::e_90 || rotation == Page::e_270;
    const double least_width = 5.0 * text.size(), least_height = 15;
    CommonRect frame = GetRect();
    frame.x2 = std::max(frame.x2, frame.x1 + (is_sideways ? least_height : least_width));
    frame.y2 = std::max(frame.y2, frame.y1 + (is_sideways ? least_width : least_height));
    SetRect(frame);
    const double radius = (is_sideways ? frame.Width() : frame.Height()) / 10;
    frame.Inflate(-0.5);

    AppearanceWriter writer(*this);
    writer.SetColor(GState::e_stroke, {0, 0, 0});
    writer.SetColor(GState::e_fill, ToColor(colors.frame));
    writer.GetState().SetStrokeOpacity(GetOpacity());
    writer.GetState().SetFillOpacity(std::min(GetOpacity(), 0.5));
    TraceRoundedRect(writer.BeginPath(), frame, radius, radius);
    writer.WritePath({.stroke = true, .fill = true});

    writer.SetColor(GState::e_fill, ToColor(colors.text));
    writer.SetOpacity(GetOpacity());
    SDF::SDFDoc& doc = GetDocOf(*this);
    const UString label = UString::FromUtf8(text);
    const Font font = ChooseFontForText(doc, Font::Create(doc, Font::e_helvetica_bold_oblique), label);
    DrawText(writer, label, font, frame, rotation);
    writer.End();
}

}  // namespace vnx::PDF::Annots
