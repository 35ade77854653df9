#include "PDF/Annots/AppearanceWriter.h"

#include "PDF/Annots/AnnotDetail.h"
#include "PDF/Annots/AppearanceFit.h"
#include "PDF/Annots/TextInBox.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF::Annots {

namespace {

/// Whether another annotation of the page has the same object as its appearance.
bool SharesAppearance(const Annot& annot) {
    const auto find_looks = [](const SDF::Obj* dict) {
        return FindEntry(FindEntry(dict, "AP", SDF::Obj::e_dict), "N");
    };
    const SDF::Obj* const looks = find_looks(annot.GetSDFObj());
    return looks &&
           std::ranges::any_of(FindElements(annot.GetPage().GetSDFObj(), "Annots"), [&](const SDF::Obj* other) {
               return IsSameObj(find_looks(other), looks) && !IsSameObj(other, annot.GetSDFObj());
           });
}

}  // namespace

AppearanceWriter::AppearanceWriter(Annot annot, Target target) : m_annot(annot), m_was_shared(SharesAppearance(annot)) {
    SDF::Obj* existing = m_was_shared || target == e_new_stream ? nullptr : annot.GetAppearance();
    if (existing && existing->IsStream())
        m_writer.Begin(existing, true);
    else
        m_writer.Begin(annotdetail::GetDocOf(annot), true);
    BeginPath().MoveTo(0, 0);
    m_builder.ClosePath();
    mp_state_holder = m_builder.PathEnd();
}

void AppearanceWriter::UseBorderAsPen() {
    const Annot::BorderStyle border = m_annot.GetBorderStyle();
    GState& state = GetState();
    state.SetLineWidth(border.width);
    state.SetDashPattern(GetDrawnDashes(m_annot), 0);
    SetColor(GState::e_stroke, m_annot.GetColor(), m_annot.GetColorCompNum());
}

void AppearanceWriter::SetColor(GState::Side side, const ColorPt& color, int comp_num) {
    annotdetail::SetDeviceColor(GetState(), side, color, comp_num);
}

void AppearanceWriter::SetOpacity(double opacity) {
    GetState().SetStrokeOpacity(opacity);
    GetState().SetFillOpacity(opacity);
}

void AppearanceWriter::WriteState() { m_writer.WriteGStateChanges(mp_state_holder); }

ElementBuilder& AppearanceWriter::BeginPath() {
    m_builder.PathBegin();
    return m_builder;
}

CommonRect AppearanceWriter::WritePath(Painting painting) {
    Element* path = m_builder.PathEnd();
    path->SetPathStroke(painting.stroke);
    path->SetPathFill(painting.fill);
    path->SetWindingFill(painting.winding);
    CommonRect box;
    if (!path->GetBBox(box))
        box = m_annot.GetRect();
    m_writer.WriteElement(path);
    return box;
}

CommonRect AppearanceWriter::WriteCenteredText(const UString& text, const Font& font, double size,
                                               const Common::Matrix2D& frame) {
    m_writer.WriteElement(m_builder.CreateTextBegin(font, size));
    const CommonRect drawn = Annots::WriteCenteredText(text, font, size, frame, m_builder, m_writer);
    m_writer.WriteElement(m_builder.CreateTextEnd());
    return drawn;
}

void AppearanceWriter::End() {
    SDF::Obj* stream = Annot::AddDefaultApp(m_writer.End(), m_annot.GetRect());
    stream->Erase("Matrix");  // it may turn or mirror what was there before
    if (m_was_shared)
        m_annot.GetSDFObj()->Put("AP", m_annot.GetSDFObj()->FindDict("AP")->Resolve()->Clone());
    m_annot.SetAppearance(stream);
}

SDF::Obj* DrawAsGroup(SDF::Obj& appearance, const CommonRect& rect, const std::function<void(GState&)>& change) {
    const auto fit = FitAppearance(appearance, rect);
    if (!fit)
        return nullptr;
    MakeDrawable(appearance, *fit);
    const FormXObj form(&appearance);
    if (!form.IsTransparencyGroup())  // without one, its parts would show through each other
        appearance.PutDict("Group")->PutName("S", "Transparency");
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(*appearance.GetDoc());
    Element* const whole = builder.CreateForm(&appearance);
    change(*whole->GetGState());
    writer.WritePlacedElement(whole);
    return Annot::AddDefaultApp(writer.End(), fit->bbox.GetTransformedBBox(form.GetMatrix()));
}

std::vector<double> GetDrawnDashes(const Annot& annot) {
    constexpr double e_usual_dash = 3;
    const Annot::BorderStyle border = annot.GetBorderStyle();
    if (!annot.GetSDFObj()->FindDict("BS"))
        return border.dash;
    if (border.style == Annot::BorderStyle::e_dashed)
        return border.dash.empty() ? std::vector{e_usual_dash} : border.dash;
    const auto old_border = FindElements(annot.GetSDFObj(), "Border");
    return old_border.size() > 3 && !ElementsOf(old_border[3]).empty() ? border.dash : std::vector<double>();
}

void TracePolyline(ElementBuilder& path, std::span<const Point> points) {
    path.MoveTo(points.front().x, points.front().y);
    for (const Point& point : points.subspan(1))
        path.LineTo(point.x, point.y);
}

void TracePolygon(ElementBuilder& path, std::initializer_list<Point> points) {
    TracePolyline(path, points);
    path.ClosePath();
}

void TraceRoundedRect(ElementBuilder& path, const CommonRect& box, double hr, double vr) {
    if (!(hr > 0 && vr > 0))
        return path.Rect(box.x1, box.y1, box.Width(), box.Height());
    const double width = 2 * hr, height = 2 * vr;
    path.MoveTo(box.x1 + hr, box.y1);
    path.ArcTo(box.x2 - width, box.y1, width, height, 270, 90);
    path.ArcTo(box.x2 - width, box.y2 - height, width, height, 0, 90);
    path.ArcTo(box.x1, box.y2 - height, width, height, 90, 90);
    path.ArcTo(box.x1, box.y1, width, height, 180, 90);
    path.ClosePath();
}

}  // namespace vnx::PDF::Annots
