#pragma once

#include "Common/Hook.h"
#include "PDF/Page.h"

/// What the document model asks of the layers that draw annotations and download documents.
namespace vnx::PDF::ModelHooks {

/// Draws an annotation into the page's content and takes it off the page. Use FlattenAnnot.
inline Common::Hook<void(SDF::Obj* annot, Page page)> flatten_annot;

/// The thumbnail that a progressive download has brought for a page, or null.
inline Common::Hook<SDF::Obj*(Page page)> find_downloaded_thumb;

inline void RequireFlattening() { VNX_CHECK(flatten_annot, "Annotations can't be flattened by this library"); }

inline void FlattenAnnot(SDF::Obj* annot, Page page) {
    RequireFlattening();
    flatten_annot(annot, page);
}

}  // namespace vnx::PDF::ModelHooks
