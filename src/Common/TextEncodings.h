#pragma once

#include <cstdint>

namespace vnx::Uni {

/// U+FFFD for the codes that the encoding leaves undefined.
char16_t PDFDocEncoding_to_CodePoint(uint8_t code);
char16_t Win1252_to_CodePoint(uint8_t code);

/// -1 when the encoding has no code for the unit, as for U+0000.
int CodePoint_to_PDFDocEncoding(char16_t unit);

}  // namespace vnx::Uni
