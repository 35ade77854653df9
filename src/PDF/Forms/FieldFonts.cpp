#include "PDF/Forms/FieldFonts.h"

#include "Common/ByteSpan.h"
#include "PDF/Content/DAParser.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Damage.h"

namespace vnx::PDF::acroforms {

using SDF::Obj;

std::set<Obj*> FindFieldFonts(const SDF::SDFDoc& doc) {
    std::set<Obj*> fonts;
    Obj* const form = GetAcroForm(doc);
    if (!form)
        return fonts;

    std::vector<Obj*> nodes = {form};
    for (Obj* field : ElementsOf(FindEntry(form, "Fields"))) {
        nodes.push_back(field);
        const std::vector<Obj*> descendants = GetDescendants(field);
        nodes.insert(nodes.end(), descendants.begin(), descendants.end());
    }

    std::set<std::string> known;  // thousands of fields have few different ones
    DAParser parser;
    ElementBuilderImpl element;
    for (Obj* node : nodes) {
        const Obj* const appearance = FindEntry(node, "DA", Obj::e_string);
        Obj* const own_resources = node == form ? nullptr : FindEntry(node, "DR", Obj::e_dict);
        if (!appearance ||
            (!own_resources && !known.emplace(Common::AsText({appearance->GetBuffer(), appearance->Size()})).second))
            continue;
        parser.m_font_name.clear();
        SDF::SurviveDamage(*appearance, [&] { parser.Parse(element, *appearance); });
        for (const Obj* resources : {own_resources, FindEntry(form, "DR", Obj::e_dict)})
            if (Obj* font = FindEntry(FindEntry(resources, "Font", Obj::e_dict), parser.m_font_name, Obj::e_dict))
                fonts.insert(SDF::Identity(font));
    }
    return fonts;
}

}  // namespace vnx::PDF::acroforms
