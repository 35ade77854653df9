#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "Common/Exception.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF::Fnt {

/// Maps character codes to CIDs, as the /Encoding of a composite font, or to Unicode. It never changes once it is
/// made, so all threads may share it.
class CMap {
public:
    using Ptr = std::shared_ptr<const CMap>;

    /// The predefined CMaps can't be read.
    class CMapNotFoundExc : public Common::Exception {
    public:
        using Exception::Exception;
        const char* GetTypeName() const override { return "CMapNotFoundExc"; }
    };

    struct Code {
        uint32_t char_code = 0;
        uint32_t cid = 0;
        int length = 0;  ///< in bytes
    };

    virtual ~CMap() = default;

    /// Of a name or a stream. Null when there is no such CMap or nothing in it can be read.
    /// `depth` counts the CMaps that are waiting for this one as their parent.
    static Ptr Create(const SDF::Obj& name_or_stream, int depth = 0);
    /// Each is read once per process. Null for an unknown name.
    static Ptr GetPredefined(std::string_view name);

    /// 0 for a code that isn't mapped.
    virtual uint32_t MapToCID(uint32_t char_code) const = 0;
    /// The code that `text`, which must not be empty, begins with.
    virtual Code MapToCID(std::span<const uint8_t> text) const = 0;
    /// Writes as many UTF-16 units as fit and returns how many there are: 0 for a code that isn't mapped.
    virtual size_t MapToUnicode(uint32_t char_code, std::span<char16_t> out) const = 0;

    /// Null for a predefined CMap.
    virtual const SDF::Obj* GetStream() const { return nullptr; }
    /// Empty for one that isn't predefined.
    virtual const char* GetName() const = 0;
    bool IsHorizontal() const { return m_is_horizontal; }

protected:
    bool m_is_horizontal = true;
};

}  // namespace vnx::PDF::Fnt
