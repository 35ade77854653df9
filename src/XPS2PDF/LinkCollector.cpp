#include "XPS2PDF/LinkCollector.h"

namespace vnx::xps2pdf {

struct LinkCollector::Impl {};
LinkCollector::LinkCollector(PDF::PDFDoc&, xps::Package&) {}
LinkCollector::~LinkCollector() = default;
void LinkCollector::BeginPage(const PDF::Page&, const xps::PageContent&, int) {}
void LinkCollector::Begin(const xps::Element&) {}
void LinkCollector::End() {}
bool LinkCollector::IsMeasuring() const { return false; }
void LinkCollector::Extend(const CommonRect&) {}
LinkCollector::Apart::Apart(LinkCollector& links) : m_links(links), m_outer(0) {}
LinkCollector::Apart::~Apart() {}
void LinkCollector::CreateAnnotations() {}
void LinkCollector::CreateBookmarks() {}
void SetDocumentInfo(PDF::PDFDoc&, const xps::CoreProperties&) {}

}  // namespace vnx::xps2pdf
