#pragma once

#include <memory>

#include "PDF/Content/ContentResources.h"
#include "PDF/Content/InlineImage.h"
#include "PDF/Content/OperandStack.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::PDF {

/// Reads the image whose keys and values are the operands of an "ID", behind which the lexer stands in content that it
/// has at hand as a whole. Leaves the lexer behind the image's data, also when it throws.
/// `content` is what violations of PDF/A are recorded with.
std::shared_ptr<const InlineImage> ReadInlineImage(const OperandStack& operands, SDF::Lexer& lexer,
                                                   const ContentResources& resources, const SDF::Obj* content);

}  // namespace vnx::PDF
