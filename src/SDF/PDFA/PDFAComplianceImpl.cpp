#include "SDF/PDFA/PDFAComplianceImpl.h"

#include <algorithm>

#include "SDF/DocImpl.h"

namespace vnx::SDF {

void PDFAComplianceImpl::AddErrorRef(int32_t code, const Obj* obj) {
    ErrorEntry& entry = m_errors[code];
    entry.is_flagged = true;
    if (obj && obj->GetIndirect() && entry.refs.size() < m_max_ref_objs)
        entry.refs.insert(obj->GetObjNum());
}

bool PDFAComplianceImpl::IsFlagged(int32_t code) const {
    const auto error = m_errors.find(code);
    return error != m_errors.end() && error->second.is_flagged;
}

bool PDFAComplianceImpl::AnyFlagged() const {
    return std::ranges::any_of(m_errors, [](const auto& error) { return error.second.is_flagged; });
}

void PDFAComplianceImpl::ClearFlag(int32_t code) {
    if (const auto error = m_errors.find(code); error != m_errors.end())
        error->second.is_flagged = false;
}

void PDFAComplianceImpl::ClearFlags() {
    for (auto& [code, entry] : m_errors)
        entry.is_flagged = false;
}

int32_t PDFAComplianceImpl::GetError(size_t index) const {
    VNX_CHECK(index < m_errors.size(), "Bad error index");
    return std::next(m_errors.begin(), index)->first;
}

const std::set<uint64_t>& PDFAComplianceImpl::GetRefs(int32_t code) const {
    const auto error = m_errors.find(code);
    VNX_CHECK(error != m_errors.end(), "Bad error id");
    return error->second.refs;
}

uint64_t PDFAComplianceImpl::GetRefObj(int32_t code, size_t index) const {
    const std::set<uint64_t>& refs = GetRefs(code);
    return index < refs.size() ? *std::next(refs.begin(), index) : 0;
}

PDFAComplianceImpl* PDFA::GetErrors(const SDFDoc* doc) { return doc ? doc->GetImpl().GetPDFAErrors() : nullptr; }

void PDFA::AddError(const SDFDoc* doc, ErrorCode code) {
    if (PDFAComplianceImpl* errors = GetErrors(doc))
        errors->AddError(code);
}

void PDFA::AddErrorRef(ErrorCode code, const Obj* obj) {
    if (PDFAComplianceImpl* errors = obj ? GetErrors(obj->GetDoc()) : nullptr)
        errors->AddErrorRef(code, obj);
}

}  // namespace vnx::SDF
