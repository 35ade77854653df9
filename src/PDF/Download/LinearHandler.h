#pragma once

#include <cstdint>
#include <vector>

#include "PDF/Download/Downloader.h"

namespace vnx::PDF::Download {

/// Knows where in a file its pages lie, so that they can be fetched before the rest. Pages are counted from 1; what a
/// page or the document doesn't have is an empty range, or the object number 0.
class LinearHandler {
public:
    virtual ~LinearHandler() = default;

    virtual int GetPageCount() const = 0;
    virtual uint32_t GetPageObjNum(int page_num) const = 0;
    virtual std::vector<FileRange> GetPageRanges(int page_num) const = 0;
    /// What else the page needs, which is known only once its own ranges are here.
    virtual std::vector<FileRange> GetPageExtraRanges(int /*page_num*/) const { return {}; }
    virtual uint32_t GetThumbObjNum(int /*page_num*/) const { return 0; }
    virtual FileRange GetThumbRange(int /*page_num*/) const { return {}; }
    virtual FileRange GetOutlineRange() const { return {}; }
    virtual FileRange GetNamedDestsRange() const { return {}; }

    // Of a file that holds other pages than those of PDF. Whoever calls these has the document for itself.

    /// Makes the page, in the place of the empty one, and returns its object number; 0 if that has been done.
    virtual uint32_t MakePage(int /*page_num*/) { return 0; }
    /// All pages are made, or no more will be. The document can go after this.
    virtual void EndPages(bool /*has_all*/) {}
};

}  // namespace vnx::PDF::Download
