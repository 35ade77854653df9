#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// Which document has which slot in the thumbnail store, and which running processes have it open.
class DocList {
public:
    struct Owner {
        uint32_t process_id;
        uint64_t start_time;

        bool operator==(const Owner&) const = default;
    };

    struct Entry {
        uint8_t slot;
        std::string key;
        bool is_reusable;  ///< Its thumbnails show the file as it is, with no change made in memory.
        std::vector<Owner> owners;
    };

    /// Owners that have ended are left out, and with them what was of use to nobody else.
    explicit DocList(std::string_view text);
    std::string ToText() const;

    /// The same for the same file, wherever it lies. Empty for a document that has none.
    static std::string GetKey(const SDF::SDFDoc& doc);
    static Owner GetThisProcess();

    /// Entries are good until the next call that isn't one of these two.
    Entry* FindSlot(int slot);
    Entry* FindReusable(std::string_view key);

    /// In a free slot, or else in that unused for longest. The store may still hold items of that slot.
    Entry& Add();
    /// Makes it the one used last.
    Entry& Touch(Entry& entry);
    /// Takes one record of this process off the slot.
    void Release(int slot);

private:
    std::vector<Entry> m_entries;  ///< The one unused for longest first.
};

}  // namespace vnx::PDF
