#pragma once

#include <optional>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// A name such as /Type: bytes without an encoding, up to the first NUL. Common names share a table, others are copied.
class VNX_API Name : public Obj {
public:
    static constexpr Type e_type = e_name;

    Name(std::string_view text) : Obj(e_name) { InitName(text); }
    Name(const char* text) : Name(std::string_view(text)) {}
    Name(const std::string& text) : Name(std::string_view(text)) {}
    Name(NameId id);
    Name(const Name& other) : Name(other.GetText()) {}
    ~Name() { Release(); }

    static Obj* CreateIndirect(SDFDoc* doc, std::string_view text);
    static std::optional<NameId> FindPredefined(std::string_view text);

    /// For a dictionary. Those for predefined names are shared: they lie in no document and can't be changed.
    static std::unique_ptr<Name> MakeKey(std::string_view text);
    bool IsShared() const { return m_is_shared; }

    /// Followed by a NUL.
    std::string_view GetText() const { return {mp_text, m_size}; }
    void SetText(std::string_view text);

private:
    static Name* MakeSharedKeys();
    void InitName(std::string_view text);
    void Release();

    bool m_is_copy = false;
    bool m_is_shared = false;
    uint32_t m_size = 0;
    const char* mp_text = "";
};

}  // namespace vnx::SDF
