#pragma once

#include "PDF/Annot.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

/// An annotation with appearance characteristics (/MK): a widget or a screen. Reading them changes nothing.
class VNX_API CharacterizedAnnot : public Annot {
public:
    /// Callers store the values of these enumerations: never renumber them.
    enum IconCaptionRelation : int {
        e_NoIcon,
        e_NoCaption,
        e_CBelowI,
        e_CAboveI,
        e_CRightILeft,
        e_CLeftIRight,
        e_COverlayI,
    };
    enum ScaleCondition : int { e_Always, e_WhenBigger, e_WhenSmaller, e_Never };
    enum ScaleType : int { e_Anamorphic, e_Proportional };

    explicit CharacterizedAnnot(SDF::Obj* dict = nullptr) : Annot(dict) {}

    /// In degrees, counter-clockwise. Where the page is turned by 90 or 270, give its text fields the same: other
    /// programs go by this alone when they draw what is typed. It stays when a field moves or its page is turned.
    int GetRotation() const;
    void SetRotation(int degrees);

    // 1 component is gray, 3 are RGB, 4 CMYK; 0 is no colour, and at first there is none. A border without one isn't
    // drawn.

    int GetBorderColorCompNum() const { return GetCompNum("BC"); }
    ColorPt GetBorderColor() const { return GetComponents("BC"); }
    void SetBorderColor(const ColorPt& color, int comp_num);
    int GetBackgroundColorCompNum() const { return GetCompNum("BG"); }
    ColorPt GetBackgroundColor() const { return GetComponents("BG"); }
    void SetBackgroundColor(const ColorPt& color, int comp_num) { SetComponents("BG", color, comp_num); }

    UString GetStaticCaptionText() const { return GetCaption("CA"); }
    void SetStaticCaptionText(const UString& text) { GetMKDict().PutText("CA", text); }
    UString GetRolloverCaptionText() const { return GetCaption("RC"); }
    void SetRolloverCaptionText(const UString& text) { GetMKDict().PutText("RC", text); }
    UString GetMouseDownCaptionText() const { return GetCaption("AC"); }
    void SetMouseDownCaptionText(const UString& text) { GetMKDict().PutText("AC", text); }

    // Icons are form XObjects; null when there is none. `RefreshAppearance` doesn't draw them.

    SDF::Obj* GetStaticIcon() const { return FindCharacteristic("I"); }
    void SetStaticIcon(SDF::Obj* icon) { GetMKDict().Put("I", icon); }
    SDF::Obj* GetRolloverIcon() const { return FindCharacteristic("RI"); }
    void SetRolloverIcon(SDF::Obj* icon) { GetMKDict().Put("RI", icon); }
    SDF::Obj* GetMouseDownIcon() const { return FindCharacteristic("IX"); }
    void SetMouseDownIcon(SDF::Obj* icon) { GetMKDict().Put("IX", icon); }

    IconCaptionRelation GetIconCaptionRelation() const;
    void SetIconCaptionRelation(IconCaptionRelation relation);
    ScaleCondition GetScaleCondition() const;
    void SetScaleCondition(ScaleCondition condition);
    ScaleType GetScaleType() const;
    void SetScaleType(ScaleType type);
    /// The share of the spare room that lies left of the icon, and below it.
    double GetHIconLeftOver() const { return GetLeftOver(0); }
    void SetHIconLeftOver(double share) { SetLeftOver(0, share); }
    double GetVIconLeftOver() const { return GetLeftOver(1); }
    void SetVIconLeftOver(double share) { SetLeftOver(1, share); }
    /// Whether the icon is fitted without regard to the border.
    bool GetFitFull() const;
    void SetFitFull(bool is_full);

private:
    SDF::Obj* FindCharacteristic(SDF::DictKey key) const;
    SDF::Obj* FindIconFit(SDF::DictKey key) const;
    /// These two create what is missing.
    SDF::Obj& GetMKDict();
    SDF::Obj& GetIconFitDict();

    int GetCompNum(SDF::DictKey key) const;
    ColorPt GetComponents(SDF::DictKey key) const;
    void SetComponents(SDF::DictKey key, const ColorPt& color, int comp_num);
    UString GetCaption(SDF::DictKey key) const;
    double GetLeftOver(size_t axis) const;
    void SetLeftOver(size_t axis, double share);
};

}  // namespace vnx::PDF::Annots
