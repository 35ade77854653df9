#pragma once

#include <unordered_map>
#include <vector>

#include "SDF/Obj.h"

namespace vnx::SDF {

class Lexer;

/// From the numbers of members to the object stream that has them, where the cross-reference table names another place.
using StrayMembers = std::unordered_map<uint32_t, uint32_t>;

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
    /// Binds the members that aren't loaded yet and whose records, or else `strays`, name this stream. A damaged one
    /// costs only itself.
    void LoadMembers(const StrayMembers& strays = {}) const;

    /// A member whatever its record says; null if the stream doesn't have it.
    ObjPtr ReadMember(uint32_t obj_num) const;

private:
    bool IsExpected(const Indirect& member, const StrayMembers& strays) const;
    std::vector<Member> ReadMembers(Lexer& lexer) const;

    const Indirect& m_record;
};

}  // namespace vnx::SDF
