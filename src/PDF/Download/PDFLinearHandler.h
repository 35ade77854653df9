#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "PDF/Download/LinearHandler.h"

namespace vnx::SDF {
class DocImpl;
}

namespace vnx::PDF::Download {

/// Reads the hint streams of a linearized file. They may lie: only their sizes are checked, and ranges are cut to the
/// file.
class PDFLinearHandler : public LinearHandler {
public:
    /// What the parameter dictionary says. The tables count as if the hint streams weren't there.
    struct Parameters {
        uint64_t file_length = 0;
        uint64_t first_page_obj_num = 0;
        uint64_t page_count = 0;
        FileRange hints;
        FileRange overflow_hints;
    };
    /// Where the optional tables begin in the hint data; 0 for one that is missing.
    struct Places {
        uint64_t shared_objects = 0;
        uint64_t outline = 0;
        uint64_t named_dests = 0;
        uint64_t thumbs = 0;
    };

    /// Throws when the tables can't be true.
    PDFLinearHandler(const Parameters& parameters, std::span<const uint8_t> data, const Places& places);
    /// Of an opened document. Throws when it has none, or no good ones.
    static std::unique_ptr<PDFLinearHandler> Create(SDF::DocImpl& doc);

    int GetPageCount() const override { return static_cast<int>(m_page_obj_nums.size()); }
    uint32_t GetPageObjNum(int page_num) const override;
    std::vector<FileRange> GetPageRanges(int page_num) const override;
    uint32_t GetThumbObjNum(int page_num) const override;
    FileRange GetThumbRange(int page_num) const override;
    FileRange GetOutlineRange() const override { return m_outline; }
    FileRange GetNamedDestsRange() const override { return m_named_dests; }

private:
    class Reader;

    void ReadPages(Reader reader);
    void ReadSharedGroups(Reader reader);
    void ReadThumbs(Reader reader);
    FileRange ReadGeneric(Reader reader) const;
    /// From a range that leaves the hint streams out.
    FileRange ToFile(uint64_t begin, uint64_t end) const;

    Parameters m_parameters;
    std::vector<uint32_t> m_page_obj_nums;
    std::vector<FileRange> m_pages;
    std::vector<uint32_t> m_shared_groups;    ///< Of one page after the other,
    std::vector<size_t> m_shared_group_ends;  ///< and where the list of each page ends.
    std::vector<FileRange> m_groups;
    uint64_t m_first_page_position = 0;
    std::vector<uint32_t> m_thumb_obj_nums;
    std::vector<FileRange> m_thumbs;
    FileRange m_outline, m_named_dests;
};

}  // namespace vnx::PDF::Download
