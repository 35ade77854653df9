#include "PDF/Annots/DefaultAppearance.h"

#include <cmath>

#include "PDF/Content/DAParser.h"
#include "PDF/Forms/AcroForms.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Annots {

DefaultAppearance::DefaultAppearance(const SDF::Obj* string, SDF::Obj* resources1, SDF::Obj* resources2) {
    if (!string || !string->IsString())
        return;
    ElementBuilderImpl element;
    DAParser parser;
    SDF::SurviveDamage(*string, [&] { parser.Parse(element, *string, resources1, resources2); });
    state = element.State();
    font_name = parser.m_font_name;
    font_size = std::isfinite(parser.m_font_size) ? std::abs(parser.m_font_size) : 0;
}

DefaultAppearance::DefaultAppearance(const Field& field)
    : DefaultAppearance(acroforms::FindInFieldOrForm(field, "DA"), acroforms::FindInForm(field, "DR"),
                        field.FindInheritedAttribute("DR")) {}

}  // namespace vnx::PDF::Annots

namespace vnx::PDF {

GState* Field::GetDefaultAppearance() const {
    if (!mp_default_appearance)
        mp_default_appearance = std::make_shared<GStateImpl>(Annots::DefaultAppearance(*this).state);
    return mp_default_appearance.get();
}

}  // namespace vnx::PDF
