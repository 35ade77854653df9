#pragma once

#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

class Lexer;

/// Reads an object stream.
class ObjStmParser {
public:
    struct Member {
        uint32_t obj_num;
        uint64_t offset;  ///< In the decoded data.
    };

    /// Throws unless the record holds a stream that may serve as an object stream.
    explicit ObjStmParser(const Indirect* record);

    /// Decodes no more than the list at the head of the data.
    std::vector<Member> ListMembers() const;
    /// Binds the members that aren't loaded yet and whose records name this stream. A damaged one costs only itself.
    void LoadMembers() const;

private:
    std::vector<Member> ReadMembers(Lexer& lexer) const;

    const Indirect& m_record;
};

}  // namespace vnx::SDF
