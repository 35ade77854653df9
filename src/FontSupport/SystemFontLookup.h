#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Common/UString.h"

namespace vnx::FontSupport {

/// Finds the file of an installed font by a name such as `MakeFaceKey` gives.
class SystemFontLookup {
public:
    struct FontFile {
        std::string path;
        int index;  ///< in a collection
    };

    /// `FindInstalledFontFile` of the name, or else of some common families.
    static std::optional<FontFile> FindFontFile(const UString& name);
    /// The font of that name, else one with its metrics, else the one whose name is closest, if any is close.
    /// A text font never lands on a symbol font, nor the other way round.
    static std::optional<FontFile> FindInstalledFontFile(const UString& name);

    static bool IsSymbolFontName(std::u16string_view name);
    /// How many characters must be deleted or inserted to turn one name into the other.
    static size_t FontNameDistance(std::u16string_view a, std::u16string_view b);
};

/// "Arial Bold Italic"
std::string MakeFaceKey(std::string_view family, bool bold, bool italic);

}  // namespace vnx::FontSupport
