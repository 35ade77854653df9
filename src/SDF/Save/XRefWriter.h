#pragma once

#include <vector>

#include "SDF/Save/IndirectWriter.h"

namespace vnx::SDF {

/// Makes a trailer that of a classic table with `size` entries. `previous` is 0 for the only section of a file.
void DescribeTable(Obj& trailer, size_t size, uint64_t previous);

/// A copy of the document's trailer without what describes a cross-reference section.
ObjPtr CopyTrailer(const DocImpl& doc);

/// Writes one cross-reference section: the listed entries of the numbers from `first` up to, but without, `end`.
class XRefWriter {
public:
    XRefWriter(IndirectWriter& writer, SavedFile& file, uint32_t first, uint32_t end);

    /// The numbers that the section lists.
    std::vector<XRefSection::Range> FindRuns() const;
    /// Returns the position of the first entry.
    uint64_t WriteXRefTable();
    /// These two add the section's own entries to `trailer`.
    void WriteTrailer(Obj& trailer, uint64_t previous);
    /// The stream lists itself, if its number lies in the section.
    void WriteXRefStream(uint32_t obj_num, Obj& trailer, uint64_t previous);

private:
    using Run = XRefSection::Range;

    uint64_t GetWrittenOffset(const SavedFile::Entry& entry) const;
    void WriteXRefEntry(const SavedFile::Entry& entry);
    std::vector<uint8_t> MakeRows(const std::vector<Run>& runs, int offset_width, int generation_width) const;

    IndirectWriter& m_writer;
    Filters::FilterWriter& m_out;
    SavedFile& m_file;
    const uint32_t m_first, m_end;
};

}  // namespace vnx::SDF
