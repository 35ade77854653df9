#include "PDF/FieldIterator.h"

#include "Common/Exception.h"

namespace vnx::PDF {

void FieldIterator::increment() {
    VNX_CHECK(m_walk.GetLeaf(), "Invalid increment operation");
    m_walk.Next();
    m_field = Field(m_walk.GetLeaf());
}

}  // namespace vnx::PDF
