#pragma once

#include <optional>

#include "SDF/Parser/Lexer.h"

// Where the data of a stream begins and ends in a file. Each call moves the lexer.
namespace vnx::SDF {

/// The lexer has just read a token that begins with `keyword`: gives back the rest, as in "obj12" or "endobj5".
void UnreadAfter(Lexer& lexer, std::string_view keyword);

/// Whether an object begins there, as it does in the data of an attached PDF file.
bool HoldsObjects(Lexer& lexer, uint64_t data_offset, uint64_t end);

/// The lexer stands behind "stream": moves to the data and returns its offset.
uint64_t SkipToStreamData(Lexer& lexer);

/// Whether "endstream" or "endobj" follows that many bytes. They must lie within the file.
bool IsStreamEnd(Lexer& lexer, uint64_t data_offset, uint64_t length);

/// The length up to the first "endstream" that ends an object, behind which the lexer stops. When the object ends
/// beyond the `declared` length without that keyword, it is the keyword that is damaged, and the length holds. Where
/// none is declared, the data ends there.
std::optional<uint64_t> CalcStmLength(Lexer& lexer, uint64_t data_offset, std::optional<uint64_t> declared = {});

/// For a stream without "endstream": the length up to the "endobj" that ends its object, else up to the end of the
/// file.
uint64_t CalcUnclosedStmLength(Lexer& lexer, uint64_t data_offset, uint64_t available);

}  // namespace vnx::SDF
