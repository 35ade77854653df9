#include "PDF/Content/DAParser.h"
#include "PDF/Field.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"

namespace vnx::PDF {

GState* Field::GetDefaultAppearance() const {
    if (mp_default_appearance)
        return mp_default_appearance.get();

    const SDF::Obj* appearance = FindInheritedAttribute("DA");
    const SDF::Obj* form = mp_leaf_node->GetDoc() ? acroforms::GetAcroForm(*mp_leaf_node->GetDoc()) : nullptr;
    if (!appearance)
        appearance = FindEntry(form, "DA");

    ElementBuilderImpl element;
    if (appearance && appearance->IsString())
        DAParser().Parse(element, *appearance, FindEntry(form, "DR"), FindInheritedAttribute("DR"));
    mp_default_appearance = std::make_shared<GStateImpl>(element.State());
    return mp_default_appearance.get();
}

}  // namespace vnx::PDF
