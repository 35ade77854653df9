#include "SDF/Array.h"

#include <algorithm>
#include <utility>

#include "Common/Exception.h"
#include "SDF/DocImpl.h"

namespace vnx::SDF {

Array::Array(const Array& other) : Array(other.m_elements.size()) {
    for (const Obj* element : other.m_elements)
        m_elements.push_back(element->Clone().release());
}

Array::~Array() {
    for (Obj* element : m_elements)
        delete element;
}

Obj* Array::InsertElement(size_t pos, ObjPtr value) {
    VNX_CHECK(value, "Obj can't be NULL (0)");
    Admit(*value);
    m_elements.insert(m_elements.begin() + std::min(pos, m_elements.size()), value.get());
    Obj* stored = value.release();
    NotifyModified(true);
    return stored;
}

void Array::ReplaceElement(size_t index, ObjPtr value) {
    VNX_CHECK(value, "Obj can't be NULL (0)");
    Admit(*value);
    VNX_CHECK(index < m_elements.size(), "Array::Replace: Index is out of range");
    DocImpl::Drop(*this, ObjPtr(std::exchange(m_elements[index], value.release())));
    NotifyModified(true);
}

void Array::EraseElements(size_t pos, size_t count) {
    if (pos >= m_elements.size() || count == 0)
        return;
    const auto first = m_elements.begin() + pos;
    const auto last = first + std::min(count, m_elements.size() - pos);
    std::for_each(first, last, [this](Obj* element) { DocImpl::Drop(*this, ObjPtr(element)); });
    m_elements.erase(first, last);
    NotifyModified(true);
}

ObjPtr Array::TakeElement(size_t pos) {
    if (pos >= m_elements.size())
        return nullptr;
    ObjPtr element(m_elements[pos]);
    m_elements.erase(m_elements.begin() + pos);
    if (mp_owner)
        element->SetOwner(nullptr);
    NotifyModified(true);
    return element;
}

}  // namespace vnx::SDF
