#pragma once

#include "PDF/Content/ElementBuilderImpl.h"
#include "PDF/Content/Operation.h"
#include "PDF/Content/ResourceCache.h"

namespace vnx::PDF {

/// What an operation does to the element of its content, which is level number `level` of its reading.
/// Recursion and optional content are the business of `ContentInterpreter`.
void RunOperation(const Operation& operation, ElementBuilderImpl& element, ResourceCache& cache, int level);

}  // namespace vnx::PDF
