#include "PDF/ElementReader.h"

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Content/ShadowElement.h"
#include "SDF/Damage.h"

namespace vnx::PDF {
namespace {

template <class Lookup>
SDF::Obj* NullOnFailure(Lookup lookup) {
    SDF::Obj* found = nullptr;
    SDF::SurviveDamage([&] { found = Common::TranslateExceptions(lookup); });
    return found;
}

SDF::Obj* Find(const ElementReaderImpl& reader, SDF::DictKey category, std::string_view name) {
    return NullOnFailure([&] { return reader.GetResources().FindResource(category, name); });
}

}  // namespace

ElementReader::ElementReader(bool use_overlay)
    : mp_impl(std::make_unique<ElementReaderImpl>()),
      mp_overlay(use_overlay ? std::make_unique<ShadowElement>() : nullptr) {}

ElementReader::~ElementReader() = default;

void ElementReader::Begin(const Page& page, OCG::Context* context) { mp_impl->Begin(page, context); }

void ElementReader::Begin(SDF::Obj* content_stream, SDF::Obj* resource_dict, OCG::Context* context,
                          bool ignore_matrix) {
    mp_impl->Begin(content_stream, resource_dict, context, ignore_matrix);
}

Element* ElementReader::Next() { return Present(mp_impl->Next()); }

Element* ElementReader::Current() { return Present(mp_impl->Current()); }

Element* ElementReader::Present(Element* element) {
    if (!element || !mp_overlay)
        return element;
    mp_overlay->Attach(element);
    return mp_overlay.get();
}

void ElementReader::FormBegin() { mp_impl->FormBegin(); }

void ElementReader::SoftMaskBegin(bool ignore_transform) { mp_impl->SoftMaskBegin(ignore_transform); }

void ElementReader::PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm) {
    mp_impl->PatternBegin(gs, fill_pattern, reset_ctm_tfm);
}

void ElementReader::Type3FontBegin(const CharData& char_data, SDF::Obj* resources) {
    mp_impl->Type3FontBegin(char_data, resources);
}

void ElementReader::TransparencyGroupBegin() { mp_impl->TransparencyGroupBegin(); }

bool ElementReader::End() { return mp_impl->End(); }

bool ElementReader::IsLevelWithheld() { return mp_impl->IsLevelWithheld(); }

bool ElementReader::IsFormEmpty() { return mp_impl->IsFormEmpty(); }

Common::Matrix2D ElementReader::GetPatternBaseMatrix(const GState* gs, bool fill) {
    return mp_impl->GetPatternBaseMatrix(gs, fill);
}

RepeatBudget* ElementReader::GetRepeatBudget() { return mp_impl->GetRepeatBudget(); }

void ElementReader::SetCancelFlag(const Common::CancelFlag* cancel) { mp_impl->SetCancelFlag(cancel); }

GSChangesIterator ElementReader::ChangesBegin() { return mp_impl->ChangesBegin(); }

GSChangesIterator ElementReader::ChangesEnd() { return mp_impl->ChangesEnd(); }

bool ElementReader::IsChanged(GState::GStateAttribute attribute) { return mp_impl->IsChanged(attribute); }

void ElementReader::ClearChangeList() { mp_impl->ClearChangeList(); }

SDF::Obj* ElementReader::GetFont(std::string_view name) const {
    return NullOnFailure([&] { return mp_impl->GetResources().GetFont(name); });
}

SDF::Obj* ElementReader::GetXObject(std::string_view name) const { return Find(*mp_impl, "XObject", name); }

SDF::Obj* ElementReader::GetShading(std::string_view name) const { return Find(*mp_impl, "Shading", name); }

SDF::Obj* ElementReader::GetColorSpace(std::string_view name) const { return Find(*mp_impl, "ColorSpace", name); }

SDF::Obj* ElementReader::GetPattern(std::string_view name) const { return Find(*mp_impl, "Pattern", name); }

SDF::Obj* ElementReader::GetExtGState(std::string_view name) const { return Find(*mp_impl, "ExtGState", name); }

}  // namespace vnx::PDF
