#include "PDFCtrlWX/PDFViewCtrlConfig.h"

#include "Common/Exception.h"
#include "PDF/Annots/FreeText.h"
#include "PDF/Annots/Kinds.h"
#include "PDF/Annots/Line.h"
#include "PDF/Annots/Text.h"
#include "PDF/Annots/Widget.h"
#include "PDFCtrlWX/AnnotCopy.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

namespace {

constexpr int e_version = 0;

const ColorPt red(1, 0, 0), yellow(1, 1, 0), white(1, 1, 1), black(0, 0, 0), grey(0.75, 0.75, 0.75);

Annot MakeDefaultOf(Annot::Type type, SDF::SDFDoc& doc) {
    Annot annot = Annot::CreateDefaultAnnot(type, doc);
    switch (type) {
        case Annot::e_Text:
            Annots::Text(annot.GetSDFObj()).SetIcon(Annots::Text::e_Comment);
            annot.SetColor(yellow);
            break;
        case Annot::e_FileAttachment:
        case Annot::e_Sound:
            annot.SetColor(yellow);
            break;
        case Annot::e_FreeText:
            annot.SetColor(white);
            break;
        case Annot::e_Line:
        case Annot::e_Square:
        case Annot::e_Circle:
        case Annot::e_Polygon:
        case Annot::e_Polyline:
        case Annot::e_StrikeOut:
        case Annot::e_Ink:
            annot.SetColor(red);
            break;
        default:
            break;
    }
    return annot;
}

Annot MakeArrow(SDF::SDFDoc& doc) {
    const Annot arrow = MakeDefaultOf(Annot::e_Line, doc);
    Annots::Line(arrow.GetSDFObj()).SetEndStyle(Annots::Line::e_OpenArrow);
    return arrow;
}

Annot MakeCallout(SDF::SDFDoc& doc) {
    const Annot callout = MakeDefaultOf(Annot::e_FreeText, doc);
    Annots::FreeText(callout.GetSDFObj()).SetEndingStyle(Annots::Line::e_OpenArrow);
    return callout;
}

Annot MakeTypewriter(SDF::SDFDoc& doc) {
    Annots::FreeText typewriter(MakeDefaultOf(Annot::e_FreeText, doc).GetSDFObj());
    typewriter.SetTextColor(black, 3);
    typewriter.SetLineColor(white, 3);
    typewriter.SetBorderStyle(Annot::BorderStyle(Annot::BorderStyle::e_solid, 0));
    return typewriter;
}

Annot MakeField(SDF::SDFDoc& doc) {
    Annots::Widget widget(MakeDefaultOf(Annot::e_Widget, doc).GetSDFObj());
    widget.SetBorderColor(black, 3);
    widget.SetBackgroundColor(grey, 3);
    return widget;
}

/// The kinds that the tools know beside the subtypes.
const struct {
    std::string_view name;
    Annot (*make)(SDF::SDFDoc& doc);
} own_kinds[] = {
    {"Arrow",           MakeArrow     },
    {"FreeTextCallout", MakeCallout   },
    {"Typewriter",      MakeTypewriter},
    {"Button",          MakeField     },
    {"CheckBox",        MakeField     },
    {"RadioButton",     MakeField     },
    {"ComboBox",        MakeField     },
    {"ListBox",         MakeField     },
    {"TextField",       MakeField     },
};

Annot MakeDefault(std::string_view kind, SDF::SDFDoc& doc) {
    const Annot::Type type = Annots::FindType(kind);
    if (type != Annot::e_Unknown)
        return MakeDefaultOf(type, doc);
    const auto* const own = std::ranges::find(own_kinds, kind, [](const auto& row) { return row.name; });
    VNX_CHECK(own != std::end(own_kinds), "There is no such kind of annotation");
    return own->make(doc);
}

}  // namespace

const PDFViewCtrlConfig::Entry PDFViewCtrlConfig::entries[] = {
    {"m_show_menu_bar",    &Settings::m_show_menu_bar,    nullptr                    },
    {"m_show_nav_toolbar", &Settings::m_show_nav_toolbar, nullptr                    },
    {"m_show_toolbar",     &Settings::m_show_toolbar,     nullptr                    },
    {"m_show_status_bar",  &Settings::m_show_status_bar,  nullptr                    },
    {"m_sash_position",    nullptr,                       &Settings::m_sash_position },
    {"m_thumbnail_area",   nullptr,                       &Settings::m_thumbnail_area},
    {"m_enabled_panels",   nullptr,                       &Settings::m_enabled_panels},
    {"m_winpos_x1",        nullptr,                       &Settings::m_winpos_x1     },
    {"m_winpos_y1",        nullptr,                       &Settings::m_winpos_y1     },
    {"m_winpos_x2",        nullptr,                       &Settings::m_winpos_x2     },
    {"m_winpos_y2",        nullptr,                       &Settings::m_winpos_y2     },
};

PDFViewCtrlConfig::PDFViewCtrlConfig() : mp_doc(std::make_unique<SDF::SDFDoc>()) {}
PDFViewCtrlConfig::~PDFViewCtrlConfig() = default;

void PDFViewCtrlConfig::SetWindowRect(const CommonRect& rect) {
    m_settings.m_winpos_x1 = static_cast<int>(rect.x1);
    m_settings.m_winpos_y1 = static_cast<int>(rect.y1);
    m_settings.m_winpos_x2 = static_cast<int>(rect.x2);
    m_settings.m_winpos_y2 = static_cast<int>(rect.y2);
}

void PDFViewCtrlConfig::Save(const UString& path) {
    SDF::Obj& trailer = *mp_doc->GetTrailer();
    trailer.FindOrPutDict("Annots");
    SDF::Obj& storage = *trailer.PutDict("Storage");
    storage.PutNumber("version", e_version);
    for (const Entry& entry : entries)
        if (entry.flag)
            storage.PutBool(entry.name, m_settings.*entry.flag);
        else
            storage.PutNumber(entry.name, m_settings.*entry.number);
    mp_doc->Save(path, SDF::SDFDoc::e_compatibility, nullptr, "%PDF-1.4");
}

void PDFViewCtrlConfig::Load(const UString& path) {
    auto doc = std::make_unique<SDF::SDFDoc>(path);
    const SDF::Obj* const storage = doc->GetTrailer()->FindDict("Storage");
    VNX_CHECK(storage, "Configuration file invalid.");
    m_settings = ReadSettings(*storage);
    mp_doc = std::move(doc);
}

PDFViewCtrlConfig::Settings PDFViewCtrlConfig::ReadSettings(const SDF::Obj& storage) const {
    Settings settings = m_settings;
    if (storage.FindInt("version", e_version) != e_version)
        return settings;
    for (const Entry& entry : entries)
        if (const SDF::Obj* const value = storage.FindObj(entry.name)) {
            if (entry.flag)
                settings.*entry.flag = value->GetBool();
            else
                settings.*entry.number = value->GetInt();
        }
    return settings;
}

Annot PDFViewCtrlConfig::GetDefaultAnnot(std::string_view kind) {
    if (const SDF::Obj* const annots = mp_doc->GetTrailer()->FindDict("Annots"))
        if (SDF::Obj* const annot = annots->FindDict(kind))
            return Annot(annot);
    const Annot annot = MakeDefault(kind, *mp_doc);
    return Annot(mp_doc->GetTrailer()->FindOrPutDict("Annots")->Put(kind, annot.GetSDFObj()));
}

void PDFViewCtrlConfig::SetDefaultAnnot(std::string_view kind, const Annot& annot) {
    const Annot copy = CopyLook(annot, *mp_doc);
    mp_doc->GetTrailer()->FindOrPutDict("Annots")->Put(kind, copy.GetSDFObj());
}

Annot PDFViewCtrlConfig::CreateAnnot(std::string_view kind, SDF::SDFDoc& doc) {
    Annot annot(doc.ImportObj(GetDefaultAnnot(kind).GetSDFObj(), true));
    Date now;
    now.SetCurrentTime();
    annot.SetDate(now);
    if (annot.IsMarkup())
        Annots::Markup(annot.GetSDFObj()).SetCreationDates(now);
    return annot;
}

}  // namespace vnx::PDF
