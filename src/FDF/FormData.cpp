#include "FDF/FormData.h"

#include <unordered_set>

#include "Common/ByteSpan.h"
#include "PDF/ModelHooks.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Str.h"
#include "SDF/StreamFilters.h"

namespace vnx::FDF {

using SDF::Obj;

SDF::ObjPtr ValueCopier::Copy(const Obj* value) {
    if (!value)
        return nullptr;
    if (value->IsStream()) {
        const std::vector<uint8_t> text = SDF::ReadDecodedStream(*value, m_stream_bytes_left);
        m_stream_bytes_left -= text.size();
        return std::make_unique<SDF::Str>(Common::AsText(text));
    }
    if (value->IsDict())
        return m_doc.ImportObj(value, /*deep_copy=*/false)->Clone();
    if (!value->IsArray())
        return value->Resolve()->Clone();

    auto chosen = std::make_unique<SDF::Array>();
    for (const Obj* element : value->Elements())
        if (!element->IsNull() && !element->IsContainer())
            chosen->PushBack(element->Resolve());
    return chosen;
}

std::vector<Obj*> CollectActions(const Obj* annot) {
    std::vector<Obj*> actions;
    std::unordered_set<const Obj*> seen;
    const auto add = [&](Obj* action) {
        if (PDF::IsDict(action) && seen.insert(action).second)
            actions.push_back(action);
    };

    add(annot->FindDict("A"));
    if (const Obj* triggers = annot->FindDict("AA"))
        for (const auto [trigger, action] : triggers->Entries())
            add(action);
    for (size_t i = 0; i < actions.size(); ++i) {
        Obj* const next = actions[i]->FindObj("Next");
        std::ranges::for_each(PDF::OneOrMany(next), add);
    }
    return actions;
}

}  // namespace vnx::FDF

// The calls of the document model that take this layer

namespace vnx::PDF {

std::unique_ptr<FDF::FDFDoc> PDFDoc::FDFExtract(ExtractFlag flag) const {
    return FDF::ExtractFormData(GetSDFDoc(), flag);
}

void PDFDoc::FDFMerge(const FDF::FDFDoc& fdf_doc) { FDF::MergeFormData(GetSDFDoc(), fdf_doc); }

namespace {

// The start-up lies below this layer and can't do it.
[[maybe_unused]] const bool has_filled_hook = [] {
    ModelHooks::import_form_data.Set(
        [](SDF::SDFDoc& doc, const std::vector<uint8_t>& file) { FDF::MergeFormData(doc, FDF::FDFDoc(file)); });
    return true;
}();

}  // namespace

}  // namespace vnx::PDF
