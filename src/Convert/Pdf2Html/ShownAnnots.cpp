#include "Convert/Pdf2Html/ShownAnnots.h"

#include <numbers>
#include <utility>

#include "PDF/Annots/AnnotFlattener.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Annots/AppearanceWriter.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/Annots/Widget.h"
#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/ElementQueries.h"
#include "PDF/ElementReader.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Geometry/PathBounds.h"
#include "SDF/Damage.h"

namespace vnx::pdf2html {
namespace {

using PDF::Annot;
using PDF::GState;
using PDF::Annots::FindAppearanceStream;

/// What an appearance paints.
class Look final : private PDF::ContentVisitor {
public:
    explicit Look(SDF::Obj& appearance) {
        PDF::ElementReader reader;
        reader.Begin(&appearance);
        PDF::ContentWalker(reader, *this).Walk();
        reader.End();
    }

    bool is_blank = true, has_text = false;
    GState::BlendMode blend_mode = GState::e_bl_normal;  ///< of what comes first

private:
    void Visit(PDF::ContentWalker&, PDF::Element& element) override {
        if (!PDF::ElementMarksPage(element))
            return;
        has_text |= element.GetType() == PDF::Element::e_text;
        if (std::exchange(is_blank, false))
            blend_mode = element.GetGState()->GetBlendMode();
    }
};

/// Some programs write highlights that would cover the words.
void Multiply(Annot& highlight) {
    SDF::Obj* const opaque = FindAppearanceStream(highlight);
    if (!opaque || !PDF::IsNormal(Look(*opaque).blend_mode))
        return;
    const auto multiply = [](GState& state) { state.SetBlendMode(GState::e_bl_multiply); };
    if (SDF::Obj* const blended = PDF::Annots::DrawAsGroup(*opaque, highlight.GetRect(), multiply))
        highlight.SetAppearance(blended);
}

// ---- Ticks

bool IsOn(const PDF::Annots::Widget& widget) {
    const PDF::Field field = widget.GetField();
    if (!field.IsValid() || (field.GetType() != PDF::Field::e_check && field.GetType() != PDF::Field::e_radio))
        return false;
    if (const char* state = widget.GetActiveAppearanceState())
        return std::string_view(state) != "Off";
    const SDF::Obj* const value = field.GetValue();
    return value && value->IsName(PDF::acroforms::GetOnStateName(widget.GetSDFObj()));
}

/// Writes the letter "\u2714" where the page shows a drawing.
void WriteDrawnTick(PDF::Annots::Widget widget, const PDF::Page& page) {
    if (!FindAppearanceStream(widget))
        widget.RefreshAppearance();
    SDF::Obj* const drawn = FindAppearanceStream(widget);
    if (!drawn || Look(*drawn).is_blank || Look(*drawn).has_text)
        return;
    const CommonRect rect = widget.GetRect().Normalized();
    const double size = std::min(rect.Width(), rect.Height());
    constexpr Point e_middle{0.42, 0.35};  // of the letter, in ems
    const double angle = static_cast<int>(page.GetRotation()) * std::numbers::pi / 2;
    const Common::Matrix2D place = Common::Matrix2D(1, 0, 0, 1, (rect.x1 + rect.x2) / 2, (rect.y1 + rect.y2) / 2) *
                                   Common::Matrix2D::RotationMatrix(angle) *
                                   Common::Matrix2D(1, 0, 0, 1, -e_middle.x * size, -e_middle.y * size);
    SDF::SDFDoc& doc = *page.GetSDFObj()->GetDoc();
    PDF::ElementBuilder builder;
    PDF::ElementWriter writer;
    writer.Begin(doc);
    writer.WriteElement(builder.CreateTextBegin(PDF::Font::Create(doc, PDF::Font::e_zapf_dingbats), size));
    PDF::Element* const letter = builder.CreateTextRun("4");
    letter->SetTextMatrix(place);
    writer.WriteElement(letter);
    writer.WriteElement(builder.CreateTextEnd());
    widget.SetAppearance(Annot::AddDefaultApp(writer.End(), rect));
}

// ---- Links

/// Null for a link without a frame.
SDF::Obj* DrawFrame(const Annot& link) {
    const Annot::BorderStyle border = link.GetBorderStyle();
    if (!(border.width > 0))
        return nullptr;
    const CommonRect rect = link.GetRect().Normalized();
    CommonRect frame = rect;
    frame.Inflate(-border.width / 2);
    PDF::ElementBuilder builder;
    builder.PathBegin();
    builder.MoveTo(frame.x1, frame.y1);
    builder.LineTo(frame.x2, frame.y1);
    if (border.style != Annot::BorderStyle::e_underline) {
        builder.LineTo(frame.x2, frame.y2);
        builder.LineTo(frame.x1, frame.y2);
        builder.ClosePath();
    }
    PDF::Element* const path = builder.PathEnd();
    path->SetPathStroke(true);
    path->GetGState()->SetStrokeColorSpace(PDF::ColorSpace::CreateDeviceRGB());
    path->GetGState()->SetStrokeColor(link.GetColorAsRGB());
    path->GetGState()->SetLineWidth(border.width);
    path->GetGState()->SetDashPattern(border.dash, 0);
    PDF::ElementWriter writer;
    writer.Begin(*link.GetSDFObj()->GetDoc());
    writer.WriteElement(path);
    return Annot::AddDefaultApp(writer.End(), rect);
}

/// An annotation that shows what the link does, and can be flattened in its place.
Annot MakeDouble(const Annot& link, SDF::Obj* look, PDF::Page& page) {
    Annot copy = Annot::Create(*page.GetSDFObj()->GetDoc(), Annot::e_Square, link.GetRect());
    copy.SetAppearance(look);
    page.AnnotPushBack(copy.GetSDFObj());
    return copy;
}

}  // namespace

void FlattenShownAnnots(PDF::Page page, const PDF::OCG::Context* layers, AnnotUse use) {
    PDF::Annots::AnnotFlattener flattener(page);
    const auto add = [&](Annot annot) {
        const Annot::Type type = annot.GetType();
        SDF::Obj* look = FindAppearanceStream(annot);
        if (type == Annot::e_Popup || (type == Annot::e_Text && use == AnnotUse::e_reflowed) ||
            !PDF::Annots::IsShown(annot, layers) || (!look && annot.GetFlag(Annot::e_invisible)))
            return;
        if (type == Annot::e_Link) {
            if (!look && use == AnnotUse::e_as_shown)
                look = DrawFrame(annot);
            return look ? flattener.Add(MakeDouble(annot, look, page)) : void();
        }
        if (type == Annot::e_Highlight)
            Multiply(annot);
        if (const PDF::Annots::Widget widget(annot.GetSDFObj());
            use == AnnotUse::e_reflowed && type == Annot::e_Widget && IsOn(widget))
            WriteDrawnTick(widget, page);
        flattener.Add(annot);
    };
    for (size_t i = 0, count = page.GetNumAnnots(); i < count; ++i)
        SDF::SurviveDamage(*page.GetSDFObj(), [&] { add(Annot(page.GetAnnot(i))); });
    flattener.Finish();
}

}  // namespace vnx::pdf2html
