#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Common/CancelFlag.h"
#include "Common/UString.h"
#include "PDF/Page.h"

namespace vnx::PDF {

class PDFDoc;

/// Finds web and e-mail addresses in the text of pages. A converter makes links of those in a whole document; a viewer
/// has them looked for page by page, and asks what lies under the pointer. Any thread may call while another searches.
class VNX_API LinkifyPDF {
public:
    /// Where an address stands on one line.
    struct LinkInfo {
        Rect rect;
        std::string address;  ///< UTF-8, as found: "www.example.org" and "me@example.org" get no scheme
        bool is_valid = false;
    };

    LinkifyPDF();
    /// Searches every page that can be read. The document must outlive this.
    explicit LinkifyPDF(PDFDoc& doc);
    ~LinkifyPDF();

    /// Adds a link without a border for each address that no link covers yet. Only after the second constructor.
    void CreateLinkAnnots();

    /// A flag of the owner's that ends the search of a page; it is only read. Set it before the first search.
    void SetCancelFlag(const Common::CancelFlag* cancel) { mp_cancel = cancel; }

    /// Searches a page unless that was done before, or the flag is set already. False if it was cancelled on the way.
    bool LinkifyPage(const PDFDoc* doc, int page_num);

    /// The first address found at a point of the page, borders included; else one that is not valid.
    LinkInfo GetLinkAt(const SDF::Obj* page_dict, int x, int y) const;

    /// Forgets all pages; waits for one that is being searched.
    void Reset();

private:
    std::vector<LinkInfo> FindLinks(const Page& page, int page_num);

    PDFDoc* mp_doc = nullptr;
    const Common::CancelFlag* mp_cancel = nullptr;

    std::mutex m_search_mutex;  // for the next; taken before the other
    std::map<int, SDF::Obj*> m_done_pages;

    mutable std::mutex m_links_mutex;
    std::map<const SDF::Obj*, std::vector<LinkInfo>> m_links;
};

}  // namespace vnx::PDF
