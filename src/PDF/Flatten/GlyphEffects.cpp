#include "PDF/Flatten/GlyphEffects.h"

#include <algorithm>

#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/ElementQueries.h"
#include "SDF/Damage.h"

namespace vnx::PDF::Flatten {
namespace {

class EffectFinder final : public ContentVisitor {
public:
    bool has_found = false;

private:
    void Visit(ContentWalker& walker, Element& element) override {
        const GState& state = *element.GetGState();
        if (ElementMarksPage(element) && (state.GetSoftMask() || !IsNormal(state.GetBlendMode()))) {
            has_found = true;
            walker.Stop();
        }
    }
};

}  // namespace

bool GlyphEffects::IsUsedBy(const Element& text, IElementReader& reader) {
    const Font& font = text.GetGState()->GetFont();
    if (font.GetType() != Font::e_Type3)
        return false;
    return std::ranges::any_of(text.GetChars(), [&](const CharData& character) {
        const auto [known, is_new] = m_known.try_emplace({font.GetSerialNumber(), character.char_code}, false);
        if (is_new)
            SDF::SurviveDamage([&] {
                reader.Type3FontBegin(character);
                const Common::ScopeExit end([&reader] { reader.End(); });
                EffectFinder finder;
                ContentWalker(reader, finder).Walk();
                known->second = finder.has_found;
            });
        return known->second;
    });
}

}  // namespace vnx::PDF::Flatten
