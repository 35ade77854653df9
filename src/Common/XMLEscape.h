#pragma once

#include <string>
#include <string_view>

#include "Common/UString.h"

namespace vnx::Common {

/// Markup characters become entities, and all that is not printable ASCII a character reference.
std::string XMLEscapeChar(char32_t character);

/// XMLEscapeChar of every byte or unit, whether XML allows it or not. For XML, use XMLEscapeCodePoints.
std::string XMLEscape(std::string_view bytes);
std::string XMLEscape(const UString& text);
inline std::string XMLEscape(const char* bytes) { return XMLEscape(std::string_view(bytes)); }

/// ASCII that any XML parser accepts: a surrogate pair is one reference, and what XML forbids a tab.
std::string XMLEscapeCodePoints(const UString& text);

/// UTF-8 with a tab for every character that XML forbids. Never fails on broken surrogates.
std::string UStringToUtf8(const UString& text);
/// Markup characters become entities, control bytes a tab.
std::string XMLEscapeUtf8(std::string_view utf8);
inline std::string XMLEscapeToUtf8(const UString& text) { return XMLEscapeUtf8(UStringToUtf8(text)); }

}  // namespace vnx::Common
