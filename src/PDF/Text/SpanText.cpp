#include "PDF/Text/SpanText.h"

#include <algorithm>

#include "Common/Unicode.h"
#include "PDF/Text/Characters.h"
#include "SDF/Obj.h"
#include "icu/TextFolding.h"

namespace vnx::PDF {

SpanText::SpanText(const Element& marked_content) {
    constexpr size_t e_max_bytes = 32;
    const SDF::Obj* properties = marked_content.GetMCPropertyDict();
    const SDF::Obj* actual_text =
        properties && properties->IsDict() ? properties->FindObj("ActualText", SDF::Obj::e_string) : nullptr;
    if (!actual_text || actual_text->Size() > e_max_bytes)
        return;
    text = Uni::ReplaceNonCharacters(actual_text->GetAsPDFText().View());
    is_invisible = !text.empty() && std::ranges::all_of(text, ICU::IsInvisible);
    const auto is_no_letter = [](char16_t unit) { return unit < 0x20 || unit == u'\uFFFD' || IsBlank(unit); };
    if (std::ranges::any_of(text, is_no_letter))
        text.clear();
}

}  // namespace vnx::PDF
