#pragma once

#include <optional>

#include "SDF/Dict.h"
#include "SDF/Parser/Parser.h"

namespace vnx::SDF {

class DocImpl;

/// Reads the objects of a document, whose references it turns into that document's records.
class ObjParser : public Parser {
public:
    /// What becomes of a reference to a number without a record.
    enum UnknownNumbers { e_become_null, e_get_records };

    struct Header {
        int64_t obj_num;
        uint16_t gen_num;
    };

    /// Reads the document's file through a reader of its own.
    ObjParser(DocImpl& doc, UnknownNumbers unknown_numbers);
    /// Reads the decoded data of an object stream.
    ObjParser(DocImpl& doc, std::span<const uint8_t> data);
    ~ObjParser() override;

    /// None unless "N G obj" stands at that offset.
    std::optional<Header> ReadHeader(uint64_t offset);
    /// What follows the header, with its strings as they stand in the file. A stream's data is not read. An object
    /// that is nothing but a reference gives that reference.
    ObjPtr ReadValue(const Header& header);
    /// The dictionary that follows "trailer".
    std::unique_ptr<Dict> ReadTrailer();

protected:
    bool ContainerOperator(std::string_view token) override;

    DocImpl& m_doc;

private:
    std::string_view ReadWordBehindValue();
    ObjPtr MakeStream(const Header& header);
    std::unique_ptr<Dict> TakeDict(const char* failure);

    std::unique_ptr<Filters::Filter> mp_input;
    UnknownNumbers m_unknown_numbers;
};

}  // namespace vnx::SDF
