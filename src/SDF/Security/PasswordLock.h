#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vnx::SDF {

/// What an encryption dictionary holds to turn a password into the file key, with the algorithms of ISO 32000-2, 7.6.4.
struct PasswordLock {
    /// What a right password opens.
    struct Opened {
        std::vector<uint8_t> file_key;
        /// Up to revision 4 the owner password also reveals the user's.
        std::optional<std::string> user_password;
    };

    // Up to revision 4 a password is tried both as it is and converted from UTF-8 to PDFDocEncoding.
    std::optional<Opened> OpenAsOwner(std::string_view password) const;
    std::optional<Opened> OpenAsUser(std::string_view password) const;

    /// Makes O (and OE). From revision 5 on it depends on U and on `file_key`.
    void SetOwnerEntries(std::string_view owner_password, std::string_view user_password,
                         const std::vector<uint8_t>& file_key);
    /// Makes U (and UE) and returns the file key: up to revision 4 it follows from the password, O, P and the
    /// identifier; later it is random.
    std::vector<uint8_t> SetUserEntries(std::string_view user_password);
    /// Makes Perms, for revision 5 and later.
    void SealPermissions(const std::vector<uint8_t>& file_key);

    bool IsAES256() const { return revision >= 5; }
    /// Of O and U.
    size_t GetEntrySize() const { return IsAES256() ? 48 : 32; }

    int revision = 3;
    size_t key_length = 16;  ///< 5 to 16 bytes; 32 from revision 5 on
    int32_t permissions = -4;
    bool encrypts_metadata = true;
    std::array<uint8_t, 48> o{}, u{};
    std::array<uint8_t, 32> oe{}, ue{};
    std::array<uint8_t, 16> perms{};
    std::vector<uint8_t> document_id;
};

}  // namespace vnx::SDF
