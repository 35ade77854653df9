#pragma once

#include "PDF/IElementReader.h"

namespace vnx::PDF {

namespace OCG {
class Context;
}
class Page;

/// A source of elements that can be set to a page or a content stream. What it is given must outlive the reading.
/// It changes the optional-content context as it reads, so one context serves one reader at a time.
class VNX_API IPDFElementReader : public IElementReader {
public:
    /// Elements come in the page's default user space: neither crop box nor rotation is applied.
    /// An earlier reading is dropped, ended or not.
    virtual void Begin(const Page& page, OCG::Context* context = nullptr) = 0;
    /// The stream's own resources are searched before the given ones. Its /Matrix never enters the CTM;
    /// unless `ignore_matrix`, it is the base matrix of the stream's patterns.
    virtual void Begin(SDF::Obj* content_stream, SDF::Obj* resource_dict = nullptr, OCG::Context* context = nullptr,
                       bool ignore_matrix = true) = 0;

    /// The attributes of the current state that were set since `ClearChangeList`.
    virtual GSChangesIterator ChangesBegin() = 0;
    virtual GSChangesIterator ChangesEnd() = 0;
    virtual bool IsChanged(GState::GStateAttribute attribute) = 0;
    virtual void ClearChangeList() = 0;
};

}  // namespace vnx::PDF
