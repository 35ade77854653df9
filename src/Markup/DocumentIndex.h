#pragma once

#include <span>
#include <string>

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::pdf2html {

/// A page as a file of its own.
struct IndexedPage {
    int number;           ///< in the document, from 1
    std::string address;  ///< as an attribute holds it
    double width, height;
    std::string thumbnail = {};  ///< its address; empty for none
};

/// An XML file that tells of a document that became web pages: its information, the pages, and its bookmarks.
/// `attributes`: those of the outermost element. `decimals`: of the pages' sizes.
std::string MakeDocumentIndex(SDF::SDFDoc& doc, const std::string& attributes, std::span<const IndexedPage> pages,
                              int decimals);

}  // namespace vnx::pdf2html
