#pragma once

#include <unordered_set>
#include <vector>

#include "SDF/DocImpl.h"
#include "SDF/Indirect.h"
#include "SDF/Parser/ObjParser.h"

namespace vnx::Filters {
class FilterReader;
}

namespace vnx::SDF {

class XRefTable;

/// Fills a document's empty table from the cross-reference sections of its file. They are read newest first, and each
/// entry fills only a record that no newer one has filled.
class XRefParser : private ObjParser {
public:
    explicit XRefParser(DocImpl& doc) : ObjParser(doc, e_get_records) {}

    void Parse();

    /// The dictionary of a cross-reference stream without the entries that describe its data.
    static std::unique_ptr<Dict> MakeTrailer(const Obj& xref_stream);
    /// Makes record 0, with an empty free list: in the file's list, dead references would meet new objects.
    static Indirect& BindTrailer(XRefTable& table, std::unique_ptr<Dict> trailer);
    /// Settles the records that were made for a reference and never filled.
    static void FreeUnsetRecords(XRefTable& table);

private:
    /// A line of a classic table. There may be millions, and they must wait until the trailer is read.
    struct Line {
        uint64_t offset : 47;  ///< From the header; 0 for a free object.
        uint64_t generation : 16;
        uint64_t is_in_use : 1;
    };
    struct Subsection {
        int64_t first;
        std::vector<Line> entries;
    };

    void FindUnlistedObjects(int64_t size);
    void ReadFileHeader();
    uint64_t FindXRefOffset();
    std::optional<uint64_t> GetSectionOffset(const Dict& trailer, DictKey key);
    std::unique_ptr<Dict> ReadSection(uint64_t offset);

    std::unique_ptr<Dict> ReadTable();
    Subsection ReadSubsection();
    Line ReadEntry(int64_t obj_num);
    int64_t ReadInteger(const char* failure);
    void MendNumbering(Subsection& subsection);
    void InsertEntries(const std::vector<Subsection>& subsections, bool with_place);

    std::unique_ptr<Dict> ReadStreamSection(uint64_t offset);
    void CheckPlaces();
    void ReadXRefStream(Filters::FilterReader& data, const int (&widths)[3], int64_t first, int64_t count);
    void Insert(int64_t obj_num, const Indirect::Location& location);

    uint64_t m_header_offset = 0;
    uint64_t m_stream_entry_count = 0;
    std::vector<XRefSection::Range> m_listed;  ///< By the section read last; empty for one that can't be replaced.
    bool m_is_overlooked = false;              ///< As in `XRefSection`.
    int64_t m_listed_end = 0;                  ///< Behind the largest number that a section lists.
    std::unordered_set<uint64_t> m_visited;
};

}  // namespace vnx::SDF
