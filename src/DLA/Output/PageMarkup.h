#pragma once

#include "DLA/PageStore.h"

namespace vnx::pdf2html {
class ResourceTracker;
class XmlWriter;
}  // namespace vnx::pdf2html

namespace vnx::DLA {

/// The regions of an analysed page, in the order of reading.
void PageToHTML(pdf2html::XmlWriter& out, const PageStore& page, pdf2html::ResourceTracker& owner);

}  // namespace vnx::DLA
