#include "PDFCtrlWX/Dialogs/Annots/AnnotDialogData.h"

#include <wx/intl.h>

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Numeric.h"
#include "PDF/Annots/FileAttachment.h"
#include "PDF/Annots/FreeText.h"
#include "PDF/Annots/RubberStamp.h"
#include "PDF/Annots/Sound.h"
#include "PDF/Annots/Text.h"
#include "PDF/Annots/Widget.h"
#include "PDFCtrlWX/Bridges.h"
#include "PDFCtrlWX/Dialogs/Properties/DocumentPropertyData.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

using BorderStyle = Annot::BorderStyle;

namespace {

/// By the position in `font_size_labels`; 0 is automatic. The first leaves the size alone.
constexpr double font_sizes[] = {-1, 0, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
static_assert(std::size(font_sizes) == std::size(font_size_labels));
constexpr int e_custom_dash = 6;

constexpr const char* markup_names[] = {"Highlight", "Underline", "Squiggly", "StrikeOut"};

bool IsTextMarkup(Annot::Type type) { return type >= Annot::e_Highlight && type <= Annot::e_StrikeOut; }
bool HasLineEnds(Annot::Type type) {
    return type == Annot::e_Line || type == Annot::e_Polyline || type == Annot::e_Polygon;
}
/// The others show no border.
bool HasBorder(Annot::Type type) {
    return !IsTextMarkup(type) && type != Annot::e_Text && type != Annot::e_Sound && type != Annot::e_FileAttachment &&
           type != Annot::e_Stamp;
}

int FontSizeToChoice(double size) {
    const auto found = std::find_if(font_sizes + 1, std::end(font_sizes),
                                    [size](double listed) { return Common::AlmostEqual(size, listed); });
    return found != std::end(font_sizes) ? static_cast<int>(found - font_sizes) : 0;
}

int BorderStyleToDashChoice(const BorderStyle& border) {
    if (border.style == BorderStyle::e_solid)
        return 0;
    if (border.dash.empty())
        return e_custom_dash;
    const double first = border.dash[0];
    if (border.dash.size() == 2)
        return first < 2 ? 1 : first < 4 ? 2 : 5;
    return first < 4 ? 3 : 4;
}

void ApplyDashChoice(int choice, BorderStyle& border) {
    VNX_CHECK(choice >= 0 && choice <= e_custom_dash, "Unhandled dash pattern choice.");
    if (choice == e_custom_dash)
        return;
    border.style = choice == 0 ? BorderStyle::e_solid : BorderStyle::e_dashed;
    border.dash = GetDashes(choice);
}

wxString DescribeDate(const wxString& label, const Date& date) {
    return label + (date.year >= 1900 ? FormatPdfDate(date) : _("unknown"));
}

void LoadMarkup(const Annots::Markup& markup, AnnotDialogData& data) {
    data.m_opacity = static_cast<int>(markup.GetOpacity() * 100);
    data.m_author = UStringToWxString(markup.GetTitle());
    data.m_subject = UStringToWxString(markup.GetSubject());
    data.m_created = DescribeDate(_("Creation time: "), markup.GetCreationDates());
    if (markup.GetType() != Annot::e_FreeText)
        data.m_interior_color = AnnotColorToWxColour(markup.GetInteriorColor(), markup.GetInteriorColorCompNum());
}

void LoadFreeText(const Annots::FreeText& text, AnnotDialogData& data) {
    ColorPt color;
    int comp_num = 0;
    text.GetLineColor(color, comp_num);
    data.m_interior_color = AnnotColorToWxColour(color, comp_num);
    text.GetTextColor(color, comp_num);
    data.m_text_color = AnnotColorToWxColour(color, comp_num);
    data.m_transparent = text.GetColorCompNum() == 0;
    data.m_style = text.GetEndingStyle();
    data.m_font_size = FontSizeToChoice(text.GetFontSize());
}

void LoadKind(SDF::Obj* dict, Annot::Type type, AnnotDialogData& data) {
    switch (type) {
        case Annot::e_Text:
            data.m_style = Annots::Text(dict).GetIcon();
            break;
        case Annot::e_Sound:
            data.m_style = Annots::Sound(dict).GetIcon();
            break;
        case Annot::e_FileAttachment:
            data.m_style = Annots::FileAttachment(dict).GetIcon();
            break;
        case Annot::e_Stamp:
            data.m_style = Annots::RubberStamp(dict).GetIcon();
            break;
        case Annot::e_FreeText:
            LoadFreeText(Annots::FreeText(dict), data);
            break;
        case Annot::e_Link:
            data.m_highlight_mode = Annots::Widget(dict).GetHighlightingMode();
            break;
        default:
            if (IsTextMarkup(type)) {
                data.m_style = type - Annot::e_Highlight;
            } else if (HasLineEnds(type)) {
                data.m_style = Annots::Line(dict).GetEndStyle();
                data.m_start_style = Annots::Line(dict).GetStartStyle();
            }
    }
}

/// Writes what differs between two records. Its functions return whether the look has changed.
class Writer {
public:
    Writer(const Annot& annot, const AnnotDialogData& data, const AnnotDialogData& loaded)
        : m_annot(annot), m_dict(annot.GetSDFObj()), m_type(annot.GetType()), m_data(data), m_loaded(loaded) {}

    bool StoreColor() {
        if (m_type == Annot::e_FreeText && m_data.m_transparent) {
            if (!m_loaded.m_transparent)
                m_annot.SetColor(ColorPt(), 0);
            return !m_loaded.m_transparent;
        }
        const bool becomes_filled = m_loaded.m_transparent && !m_data.m_transparent;
        if (!becomes_filled && !Differs(&AnnotDialogData::m_color))
            return false;
        m_annot.SetColor(WxColourToColorPt(m_data.m_color));
        return true;
    }

    bool StoreMarkup() {
        Annots::Markup markup(m_dict);
        if (Differs(&AnnotDialogData::m_author))
            markup.SetTitle(ToUString(m_data.m_author));
        if (Differs(&AnnotDialogData::m_subject))
            markup.SetSubject(ToUString(m_data.m_subject));
        const bool is_filled = m_type != Annot::e_FreeText && Differs(&AnnotDialogData::m_interior_color);
        if (is_filled)
            markup.SetInteriorColor(WxColourToColorPt(m_data.m_interior_color), 3);
        if (!Differs(&AnnotDialogData::m_opacity))
            return is_filled;
        markup.SetOpacity(m_data.m_opacity / 100.0);
        return true;
    }

    bool StoreFreeText() {
        const bool has_line_color = Differs(&AnnotDialogData::m_interior_color);
        const bool has_text_color = Differs(&AnnotDialogData::m_text_color);
        const bool has_size = Differs(&AnnotDialogData::m_font_size);
        if (!has_line_color && !has_text_color && !has_size)
            return false;
        Annots::FreeText text(m_dict);
        if (has_line_color)
            text.SetLineColor(WxColourToColorPt(m_data.m_interior_color), 3);
        if (has_text_color)
            text.SetTextColor(WxColourToColorPt(m_data.m_text_color), 3);
        if (has_size && m_data.m_font_size > 0)
            text.SetFontSize(font_sizes[m_data.m_font_size]);
        return true;
    }

    bool StoreStyle() {
        const bool has_style = Differs(&AnnotDialogData::m_style);
        if (HasLineEnds(m_type) && (has_style || Differs(&AnnotDialogData::m_start_style))) {
            Annots::Line line(m_dict);
            line.SetEndStyle(static_cast<Annots::Line::EndingStyle>(m_data.m_style));
            line.SetStartStyle(static_cast<Annots::Line::EndingStyle>(m_data.m_start_style));
            return true;
        }
        if (!has_style)
            return false;
        // The last icon stands for one of another program, which stays.
        if (m_type == Annot::e_Text)
            SetIcon<Annots::Text>();
        else if (m_type == Annot::e_Sound)
            SetIcon<Annots::Sound>();
        else if (m_type == Annot::e_FileAttachment)
            SetIcon<Annots::FileAttachment>();
        else if (m_type == Annot::e_Stamp)
            SetIcon<Annots::RubberStamp>();
        else if (m_type == Annot::e_FreeText)
            Annots::FreeText(m_dict).SetEndingStyle(static_cast<Annots::Line::EndingStyle>(m_data.m_style));
        else if (IsTextMarkup(m_type))
            m_dict->PutName("Subtype", markup_names[m_data.m_style]);
        return true;
    }

    bool StoreHighlightMode() {
        if (!Differs(&AnnotDialogData::m_highlight_mode))
            return false;
        using Widget = Annots::Widget;
        Widget(m_dict).SetHighlightingMode(static_cast<Widget::HighlightingMode>(m_data.m_highlight_mode));
        return true;
    }

    bool StoreBorder() {
        const bool has_width = Differs(&AnnotDialogData::m_border_width);
        const bool has_dashes = Differs(&AnnotDialogData::m_dash_style);
        const bool has_line_style = Differs(&AnnotDialogData::m_line_style);
        if (!has_width && !has_dashes && !has_line_style)
            return false;
        BorderStyle border = m_annot.GetBorderStyle();
        // Not every width can be shown. One that wasn't stays.
        if (has_width || static_cast<int>(border.width) == m_data.m_border_width)
            border.width = m_data.m_border_width;
        if (has_dashes)
            ApplyDashChoice(m_data.m_dash_style, border);
        if (has_line_style) {
            border.style = static_cast<BorderStyle::Style>(m_data.m_line_style);
            border.dash = GetDashes(border.style == BorderStyle::e_dashed ? 1 : 0);
        }
        m_annot.SetBorderStyle(border);
        return true;
    }

private:
    template <class Value>
    bool Differs(Value AnnotDialogData::*member) const {
        return m_data.*member != m_loaded.*member;
    }
    template <class Kind>
    void SetIcon() {
        if (m_data.m_style != Kind::e_Unknown)
            Kind(m_dict).SetIcon(static_cast<typename Kind::Icon>(m_data.m_style));
    }

    Annot m_annot;
    SDF::Obj* const m_dict;
    const Annot::Type m_type;
    const AnnotDialogData &m_data, &m_loaded;
};

}  // namespace

const std::vector<double>& GetDashes(int dash_style) {
    static const std::vector<double> dashes[] = {
        { },
        {1,  1},
        {3,  1},
        {3,1, 1, 1},
        {5,  2, 2, 2},
        {5, 2},
        {}
    };
    return dashes[dash_style];
}

AnnotDialogData LoadAnnotDialogData(const Annot& annot) {
    VNX_CHECK(annot.IsValid(), "Operation on invalid object");
    // Some kinds complete what they lack as soon as one looks at them.
    const SDF::ObjPtr copy = annot.GetSDFObj()->Resolve()->Clone();
    const Annot source(copy.get());
    const Annot::Type type = source.GetType();

    AnnotDialogData data;
    if (source.GetColorCompNum() > 0 || type == Annot::e_FreeText)
        data.m_color = ColorPtToWxColour(source.GetColorAsRGB());
    data.m_modified = DescribeDate(_("Last modified: "), source.GetDate());
    if (source.IsMarkup())
        LoadMarkup(Annots::Markup(copy.get()), data);
    LoadKind(copy.get(), type, data);
    if (HasBorder(type)) {
        const BorderStyle border = source.GetBorderStyle();
        data.m_border_width = static_cast<int>(border.width);
        data.m_dash_style = BorderStyleToDashChoice(border);
        data.m_line_style = border.style;
    }
    return data;
}

void StoreAnnotDialogData(const Annot& annot, const AnnotDialogData& data, const AnnotDialogData& loaded) {
    Annot changed(annot);
    Date now;
    now.SetCurrentTime();
    changed.SetDate(now);

    Writer writer(annot, data, loaded);
    bool is_changed = writer.StoreColor();
    if (annot.IsMarkup())
        is_changed |= writer.StoreMarkup();
    if (annot.GetType() == Annot::e_FreeText)
        is_changed |= writer.StoreFreeText();
    if (annot.GetType() == Annot::e_Link)
        is_changed |= writer.StoreHighlightMode();
    is_changed |= writer.StoreBorder();
    is_changed |= writer.StoreStyle();
    if (!is_changed)
        return;
    if (annot.GetType() == Annot::e_FreeText)
        Annots::FreeText(annot.GetSDFObj()).MakeRoomForText();
    changed.RefreshAppearance();
}

}  // namespace vnx::PDF
