#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "SDF/DocImpl.h"
#include "SDF/Parser/Lexer.h"

// Where the data of a stream begins and ends in a file. Each call moves the lexer.
namespace vnx::SDF {

/// The lexer has just read a token that begins with `keyword`: gives back the rest, as in "obj12" or "endobj5".
void UnreadAfter(Lexer& lexer, std::string_view keyword);

/// The lexer stands behind "stream": moves to the data and returns its offset.
uint64_t SkipToStreamData(Lexer& lexer);

/// Whether "endstream" or "endobj" follows that many bytes. They must lie within the file.
bool IsStreamEnd(Lexer& lexer, uint64_t data_offset, uint64_t length);

/// What tells where the objects of a file end. It remembers how far others have searched: thousands of streams without
/// an end may all look for the same one, far behind them. Any thread may ask.
class StreamEnds : public DocAttachment {
public:
    enum Mark {
        e_endstream,  ///< This and the next one only where they end an object.
        e_endobj,
        e_header,  ///< Of another object.
        e_mark_count
    };
    struct Place {
        uint64_t start, end;
    };

    explicit StreamEnds(const DocImpl& doc) : m_doc(doc) {}

    /// The first one that starts at that offset or behind it.
    std::optional<Place> Find(Lexer& lexer, Mark mark, uint64_t offset);
    /// Where the next object starts that the cross-reference table knows, or the end of the file. What has to be
    /// guessed of a stream doesn't reach beyond: thousands of them would each have the rest of the file as their data.
    uint64_t FindNextObject(Lexer& lexer, uint64_t offset);
    void BeforeReOpen() override;

private:
    struct Known {
        uint64_t searched_from;  ///< Between there and the mark is none.
        uint64_t end;
    };

    const DocImpl& m_doc;
    std::mutex m_mutex;
    std::vector<uint64_t> m_objects;  ///< Their offsets in order, once they were asked for.
    uint64_t m_skipped = 0;           ///< Bytes read to find objects: a million entries may lead into the same ones.
    std::map<uint64_t, Known> m_known[e_mark_count];  ///< By their start; that of none at all is UINT64_MAX.
};

/// Whether an object begins there, as it does in the data of an attached PDF file.
bool HoldsObjects(Lexer& lexer, StreamEnds& ends, uint64_t data_offset, uint64_t end);

/// The length up to the first "endstream" that ends an object, behind which the lexer stops. When the object ends
/// beyond the `declared` length without that keyword, it is the keyword that is damaged, and the length holds. Where
/// none is declared, the data ends there.
std::optional<uint64_t> CalcStmLength(Lexer& lexer, StreamEnds& ends, uint64_t data_offset,
                                      std::optional<uint64_t> declared = {});

/// For a stream without "endstream": the length up to the "endobj" that ends its object, else up to the end of the
/// file.
uint64_t CalcUnclosedStmLength(Lexer& lexer, StreamEnds& ends, uint64_t data_offset, uint64_t available);

}  // namespace vnx::SDF
