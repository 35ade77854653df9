#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::PDF {

/// Gives names to the resources of new content. They enter a resource dictionary only when the content is complete.
class ResourceNamer {
public:
    enum Kind { e_font, e_image, e_form, e_shading, e_color_space, e_pattern, e_ext_gstate, e_properties };

    /// `existing` is the dictionary that the resources will join; null for a new one.
    /// Names end in `next_number`, which goes on from one content to the next.
    ResourceNamer(SDF::SDFDoc& doc, const SDF::Obj* existing, uint32_t& next_number);

    /// Keeps the names apart from those of other such namers at work in the document, whose content may come to
    /// share its resources.
    void ShareNumbers();

    /// An indirect object keeps the name that it has. A direct one is copied, and equal ones share the copy.
    std::string Add(Kind kind, const SDF::Obj* resource);
    std::string AddExtGState(const SDF::Obj& parameters);

    /// What was given new names. Direct ones can still be changed.
    std::vector<SDF::Obj*> GetAdded() const;
    void MoveInto(SDF::Obj* resources);

private:
    struct Entry {
        Kind kind;
        std::string name;
        SDF::ObjPtr value;
    };
    using Entries = std::vector<Entry>;
    struct Unfinished;
    struct Names {
        bool is_loaded = false;
        std::unordered_map<const SDF::Obj*, std::string> by_object;
        std::unordered_map<std::string, std::string> by_syntax;  // of the direct ones that were added
    };

    const SDF::Obj* FindExisting(Kind kind) const;
    std::unordered_map<const SDF::Obj*, std::string>& GetNames(Kind kind);
    std::string AddDirect(Kind kind, const SDF::Obj& resource);
    std::string AddEntry(Kind kind, SDF::ObjPtr value);

    SDF::SDFDoc& m_doc;
    const SDF::Obj* mp_existing;
    uint32_t& m_next_number;
    std::shared_ptr<uint32_t> mp_shared_number = std::make_shared<uint32_t>();
    std::shared_ptr<Entries> mp_entries;  // empty once the document is gone
    std::array<Names, e_properties + 1> m_names;
};

}  // namespace vnx::PDF
