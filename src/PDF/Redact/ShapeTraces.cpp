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

const Obj* FindDictionary(const Obj& image) {
    Obj* const parameters = image.IsStream() ? image.FindObj("DecodeParms") : nullptr;
    for (const Obj* of_filter : OneOrMany(parameters))
        if (const Obj* dictionary = of_filter->HasDict() ? of_filter->FindStream("JBIG2Globals") : nullptr)
            return dictionary;
    return nullptr;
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
    for (const auto& [dictionary, images] : ListImages(m_doc))
        if (const auto before = m_images.find(dictionary);
            before != m_images.end() && !std::ranges::includes(images, before->second))
            for (const uint32_t number : images) {  // one after the other: a scanned book has hundreds
                Obj* const image = m_doc.GetObj(number);
                SDF::EncodeAsJBIG2({&image, 1});
            }
}

}  // namespace vnx::PDF::Redact
