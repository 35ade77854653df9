#pragma once

#include "Common/Hook.h"
#include "PDF/Page.h"

/// What the document model asks of the layer that downloads documents.
namespace vnx::PDF::ModelHooks {

/// The thumbnail that a progressive download has brought for a page, or null.
inline Common::Hook<SDF::Obj*(Page page)> find_downloaded_thumb;

}  // namespace vnx::PDF::ModelHooks
