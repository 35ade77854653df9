#include "PDF/Redact/ShapeTraces.h"

#include <algorithm>

#include "PDF/Utility/Entries.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjGraph.h"
#include "SDF/SDFDoc.h"
#include "SDF/Save/JBIG2Queue.h"

namespace vnx::PDF::Redact {

using SDF::Obj;

namespace {

/// Those that name a dictionary.
Obj* FindParameters(const Obj& image) {
    Obj* const parameters = image.IsStream() ? image.FindObj("DecodeParms") : nullptr;
    for (Obj* of_filter : OneOrMany(parameters))
        if (of_filter->HasDict() && of_filter->FindStream("JBIG2Globals"))
            return of_filter;
    return nullptr;
}

const Obj* FindDictionary(const Obj& image) {
    const Obj* const parameters = FindParameters(image);
    return parameters ? parameters->FindStream("JBIG2Globals") : nullptr;
}

/// Programs that store an image in another way may leave the parameters behind.
bool IsJBIG2(const Obj& image) {
    Obj* const filters = image.FindObj("Filter");
    const auto names = OneOrMany(filters);
    return !names.empty() && names.back()->IsName("JBIG2Decode");
}

}  // namespace

ShapeTraces::Images ShapeTraces::ListImages(const SDF::SDFDoc& doc) {
    std::vector<SDF::Indirect*> all;
    for (uint32_t number = 1; number < doc.XRefSize(); ++number)
        if (SDF::Indirect* const record = doc.GetImpl().GetObj(number);
            record->GetObjNum() == number && !record->IsFree() && FindDictionary(*record))
            all.push_back(record);
    if (all.empty())
        return {};
    const std::vector<SDF::Indirect*> unused = SDF::SelectUnreferenced(doc, all);
    Images images;
    for (const SDF::Indirect* image : all)
        if (std::ranges::find(unused, image) == unused.end())
            images[FindDictionary(*image)->GetObjNum()].push_back(image->GetObjNum());
    return images;
}

void ShapeTraces::Erase() {
    if (m_images.empty())
        return;
    for (const auto& [dictionary, images] : ListImages(m_doc)) {
        const auto before = m_images.find(dictionary);
        if (before == m_images.end() || std::ranges::includes(images, before->second))
            continue;
        std::vector<Obj*> others;
        for (const uint32_t number : images) {  // one after the other: a scanned book has hundreds
            Obj* const image = m_doc.GetObj(number);
            if (IsJBIG2(*image))
                SDF::EncodeAsJBIG2({&image, 1});
            else
                others.push_back(image);
        }
        for (const Obj* image : others)  // last, since they may share their parameters with scans
            if (Obj* const parameters = FindParameters(*image))
                parameters->Erase("JBIG2Globals");
    }
}

}  // namespace vnx::PDF::Redact
