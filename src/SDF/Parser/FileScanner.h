#pragma once

#include <bitset>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "SDF/Parser/Lexer.h"
#include "SDF/Parser/StreamBounds.h"

namespace vnx::SDF {

/// Finds the objects and trailers of a file without its cross-reference data. It reads tokens only, and no damage
/// costs more than the object that it lies in.
class FileScanner {
public:
    struct Object {
        enum Kind : uint8_t { e_plain, e_obj_stream, e_xref_stream, e_encryption };

        uint64_t offset;
        uint32_t obj_num;
        uint16_t gen_num;
        Kind kind = e_plain;
    };

    struct Trailer {
        uint64_t offset;  ///< Of the object header of a stream, else behind "trailer".
        bool is_stream;
    };

    /// Each list in the order of the file.
    struct Result {
        std::vector<Object> objects;
        std::vector<Trailer> trailers;
        std::vector<uint32_t> referenced;  ///< The numbers that references name.
        /// The object that the end of the file has cut short, unless an older version of it was taken instead.
        std::optional<uint32_t> cut_off = {};
    };

    explicit FileScanner(const DocImpl& doc);
    ~FileScanner();

    Result Scan();

private:
    using Integers = std::unordered_map<uint32_t, uint64_t>;

    struct RecentNumber {
        uint64_t offset = 0;
        double value = 0;
    };

    /// What is known of the object being read.
    struct OpenObject {
        Object object;
        bool has_value = false;
        int depth = 0;
        enum { e_other, e_length, e_behind_length, e_type } last_key = e_other;
        std::optional<uint64_t> length = {};
        std::optional<uint32_t> length_num = {};  ///< The object that holds the length.
        std::optional<uint64_t> integer = {};     ///< If that is all there is.
        Object::Kind stream_kind = Object::e_plain;
        /// Those met of the names that only an encryption dictionary has together.
        std::bitset<5> encryption_names = {};
    };

    /// The end of a stream whose length had to be guessed, since another object holds it.
    struct Guess {
        uint64_t data_offset, length;
        uint32_t length_num;
    };

    void ScanOnce();
    void KeepOlderVersionOfLastObject();
    bool IsWrong(const Guess& guess);
    bool SkipStringOrJunk();
    void NoteValue(Lexer::Token token);
    void OnKeyword(std::string_view keyword);
    std::optional<uint32_t> GetRecentObjNum() const;
    void OnStream();
    void CloseObject();

    std::unique_ptr<Filters::Filter> mp_input;
    uint64_t m_file_size;
    Lexer m_lexer;
    Result m_result;

    RecentNumber m_numbers[2];
    int m_number_count = 0;  ///< Of the tokens just read, up to 2.
    Integers m_integers;     ///< The objects that are nothing but a number.
    Integers m_lengths;      ///< The same, as the first scan found them.
    std::vector<Guess> m_guesses;
    std::optional<OpenObject> m_open;
    size_t m_unended_count = 0;  ///< How many objects there were with the last stream that has no end.
    StreamEnds m_ends;
    uint64_t m_searched_in_vain = 0;  ///< No "endstream" lies before this offset: spares searching again.
};

}  // namespace vnx::SDF
