#pragma once

#include <unordered_set>
#include <vector>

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
    struct Subsection {
        int64_t first;
        std::vector<Indirect::Location> entries;
    };

    void ReadFileHeader();
    uint64_t FindXRefOffset();
    std::optional<uint64_t> GetSectionOffset(const Dict& trailer, DictKey key);
    std::unique_ptr<Dict> ReadSection(uint64_t offset);

    std::unique_ptr<Dict> ReadTable();
    Subsection ReadSubsection();
    Indirect::Location ReadEntry(int64_t obj_num);
    int64_t ReadInteger(const char* failure);
    bool HasPlace(const Indirect::Location& entry) const;
    void MendNumbering(Subsection& subsection);
    void InsertEntries(const std::vector<Subsection>& subsections, bool with_place);

    std::unique_ptr<Dict> ReadStreamSection(uint64_t offset);
    void ReadXRefStream(Filters::FilterReader& data, const int (&widths)[3], int64_t first, int64_t count);
    void Insert(int64_t obj_num, const Indirect::Location& location);

    uint64_t m_header_offset = 0;
    uint64_t m_stream_entry_count = 0;
    std::unordered_set<uint64_t> m_visited;
};

}  // namespace vnx::SDF
