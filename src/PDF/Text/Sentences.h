#pragma once

// What tells running text from tables and lists.
namespace vnx::PDF {

/// Whether a sentence seems to run on from a line that ends with one character into a line that begins with the other.
/// Items of lists end as sentences do.
bool GoesOnInNextLine(char16_t last, char16_t first);

/// Whether it belongs to a script like Chinese or Thai, where blanks part no words.
bool IsWrittenWithoutBlanks(char16_t unit);

}  // namespace vnx::PDF
