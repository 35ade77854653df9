#include "PDF2XPS/Paint/PagePicture.h"

namespace vnx::pdf2xps {

PagePicture::PagePicture(const PDF::Page&, Extent, const PageOptions&, bool, PDF::OCG::Context*)
    : m_extent(e_nothing) {}

xps::WriteContext::PartKind PagePicture::GetKind() const { return xps::WriteContext::e_png; }

void PagePicture::Write(Filters::FilterWriter&) const {}

}  // namespace vnx::pdf2xps
