#include "XPS2PDF/GlyphConverter.h"

namespace vnx::xps2pdf {

struct GlyphConverter::Impl {};
GlyphConverter::GlyphConverter(ContentStack&, LinkCollector&) {}
GlyphConverter::~GlyphConverter() = default;
void GlyphConverter::Write(xps::Package&, const xps::Glyphs&, PDF::GState::TextRenderingMode) {}
void GlyphConverter::WriteToUnicodeMaps() {}

}  // namespace vnx::xps2pdf
