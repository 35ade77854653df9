#include "PDF/Download/HTTPRequestOptions.h"

#include "Common/UString.h"
#include "SDF/Obj.h"

namespace vnx {

HTTPRequestOptions::HTTPRequestOptions(const SDF::Obj* dict) {
    if (!dict || !dict->IsDict())
        return;
    for (const auto [name, value] : dict->Entries())
        if (value->IsString())
            m_headers.emplace_back(name->GetNameView(), value->GetAsPDFText().ConvertToUtf8());
}

}  // namespace vnx
