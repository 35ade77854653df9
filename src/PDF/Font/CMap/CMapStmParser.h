#pragma once

#include <vector>

#include "PDF/Font/CMap/CMapStm.h"
#include "SDF/Parser/Lexer.h"

namespace vnx::PDF::Fnt {

/// Reads a CMap's program text. Many that producers write have some faulty entry, and readers are expected to use
/// the rest: so a fault is only noted, and reading goes on.
class CMapStmParser {
public:
    CMapStmParser(std::span<const uint8_t> program, CMapStm& cmap) : m_lexer(program), m_cmap(cmap) {}

    /// Throws the first fault if not one mapping could be read.
    void ParseCMap();

private:
    struct Section {
        std::string_view name;  ///< what follows "begin" and "end"
        bool has_ranges;
        bool maps_to_unicode;
    };

    struct Source {
        uint32_t low, high;
        size_t length;
    };

    static uint32_t ToNumber(std::string_view bytes);

    void Advance();
    bool IsKeyword(std::string_view word) const;
    bool IsInSection() const;
    void NoteFault(std::string_view message);

    void ReadStatement();
    void ReadCodeSpaces();
    void ReadSection(const Section& section);
    std::optional<Source> ReadSource(bool is_range);
    std::optional<CMapStm::Target> ReadTarget(bool is_unicode);
    void ReadTargetArray(const std::optional<Source>& source);
    void Add(const Source& source, const CMapStm::Target& target);

    SDF::Lexer m_lexer;
    SDF::Lexer::Token m_token = SDF::Lexer::e_end;
    CMapStm& m_cmap;
    std::vector<Source> m_void_codes;  // mapped to 0, which says nothing: another entry for the code goes before
    std::string m_fault;
    int m_syntax_faults = 0;
    bool m_has_mappings = false;
};

}  // namespace vnx::PDF::Fnt
