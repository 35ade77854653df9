#pragma once

#include <span>
#include <vector>

#include "SDF/Save/Linearize/SharedObjects.h"
#include "SDF/Save/ObjectStream.h"

namespace vnx::SDF {

/// The plan of a linearized file. The objects from the second page on have the low numbers and are listed at the end
/// of the file; those before them in the file have the high ones, from `dict_num` on, and are listed at its start.
struct LinInfo {
    /// What stands in the file on its own: an object, or an object stream for its members.
    struct Unit {
        Indirect* record = nullptr;  ///< Null for an object stream.
        uint32_t object_stream = 0;  ///< Its index.
        Users users;
        Section section = Section::e_other;
        uint32_t obj_num = 0;
        uint64_t size = 0;  ///< In the file; the writer measures it.
    };

    /// Those of the sections from `first` to `last`.
    std::span<const Unit> GetUnits(Section first, Section last) const;
    std::span<const Unit> GetUnits(Section section) const { return GetUnits(section, section); }
    std::span<const Unit> GetFirstPage() const { return GetUnits(Section::e_first_page, Section::e_first_outlines); }

    std::vector<Unit> units;  ///< In the order of the file.
    std::vector<ObjectStream> object_streams;
    /// For each page, the units that it needs from the first page's section and the shared one. They are counted
    /// through these two.
    std::vector<std::vector<uint32_t>> shared_references;

    std::vector<uint32_t> numbers;  ///< As in `ObjStyle`.
    uint32_t size = 0;              ///< One more than the highest number.
    uint32_t dict_num = 0, hint_stream_num = 0;
    uint32_t first_xref_num = 0, main_xref_num = 0;  ///< 0 for classic tables.
};

/// Makes the plan. Of the document it changes only the form: pages get their own copies of what they inherited.
LinInfo LinearizeObjects(DocImpl& doc, bool use_object_streams);

}  // namespace vnx::SDF
