/*
 * Reads the objects that are packed into an object stream, whose decoded data begins with a list
 * of object numbers and offsets. ReadMembers turns that list into positions within the data, and
 * the public methods build on it: one only lists, one installs the members in their records, and
 * one hands back a single object without touching its record. Each call decodes the stream anew,
 * as only the stream's record is kept.
 */
#include "SDF/Parser/ObjStmParser.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/Filter.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/Parser/ObjParser.h"
#include "SDF/StreamFilters.h"

namespace vnx::SDF {
namespace {

// The state is tested before IsStream, so a record that itself lies in an object stream is turned
// down first.
const Indirect& CheckObjStream(const Indirect* record) {
    VNX_CHECK(record && record->GetState() == Indirect::e_in_use && record->IsStream(), "Bad obj stream");
    CheckNoImageFilter(*record);
    return *record;
}

}  // namespace

ObjStmParser::ObjStmParser(const Indirect* record) : m_record(CheckObjStream(record)) {}

std::vector<ObjStmParser::Member> ObjStmParser::ListMembers() const {
    const auto data = m_record.GetDecodedStream();
    Lexer lexer(*data);
    return ReadMembers(lexer);
}

void ObjStmParser::LoadMembers(const StrayMembers& strays) const {
    DocImpl& doc = m_record.GetDocImpl();
    const std::vector<uint8_t> data = ReadDecodedStream(m_record);
    Lexer list(data);
    const std::vector<Member> members = ReadMembers(list);

    // Each is read up to where the next one begins, and of several at one place only the first: no data is read twice.
    std::vector<uint64_t> starts = {data.size()};
    for (const Member& member : members)
        starts.push_back(std::min<uint64_t>(member.offset, data.size()));
    std::ranges::sort(starts);
    std::vector<bool> is_taken(starts.size());
    auto spare_bytes = static_cast<int64_t>(data.size());
    ObjParser parser(doc, std::span<const uint8_t>());
    for (const Member& member : members) {
        // With offsets 20, 20 and 35 in 50 bytes, starts is 20, 20, 35, 50. The first member ends
        // at 35, the second finds that end taken and is passed over, and the third ends at 50. An
        // offset of 50 or more has no end and is skipped.
        const size_t next = std::ranges::upper_bound(starts, member.offset) - starts.begin();
        if (next == starts.size() || is_taken[next])
            continue;
        is_taken[next] = true;
        Indirect* record = doc.GetXRef().Find(member.obj_num);
        if (!record || !IsExpected(*record, strays))
            continue;
        parser.GetLexer().SetPDFAErrors(doc.GetPDFAErrors(), record);
        const auto read = [&](uint64_t end) {
            parser.GetLexer().SetInput(std::span(data).subspan(member.offset, end - member.offset));
            parser.ClearStack();
            return parser.GetObj();
        };
        SurviveDamage([&] {
            const bool is_complete = read(starts[next]);
            ObjPtr value = parser.GetOperandCount() > 0 ? parser.TakeOperand(0) : nullptr;
            // A wrong offset may lie in the middle of a sound member. So much may be read twice.
            if (!is_complete && spare_bytes > 0 && starts[next] < data.size()) {
                const bool goes_on = read(data.size());
                // Tell counts from the member's start. Of 1000 spare bytes, a second read that
                // uses 300 leaves 700; the last one may take the count below zero, which is why it
                // is signed.
                spare_bytes -= static_cast<int64_t>(parser.GetLexer().Tell());
                if (goes_on)
                    value = parser.TakeOperand(0);
            }
            if (value)
                record->Install(std::move(value));
        });
    }
}

ObjPtr ObjStmParser::ReadMember(uint32_t obj_num) const {
    const std::vector<uint8_t> data = ReadDecodedStream(m_record);
    Lexer list(data);
    const std::vector<Member> members = ReadMembers(list);
    const auto member = std::ranges::find(members, obj_num, &Member::obj_num);
    // An offset beyond the data must be caught here, since subspan doesn't allow one.
    if (member == members.end() || member->offset >= data.size())
        return nullptr;
    ObjParser parser(m_record.GetDocImpl(), std::span(data).subspan(member->offset));
    parser.GetObj();
    return parser.GetOperandCount() > 0 ? parser.TakeOperand(0) : nullptr;
}

// A stray is taken only from the stream that strays names, whatever its record says: if the record
// of 7 names stream 12 but strays has 20, only 20 may load it. Without an entry, the record
// decides.
bool ObjStmParser::IsExpected(const Indirect& member, const StrayMembers& strays) const {
    if (member.GetState() != Indirect::e_compressed || member.IsLoaded())
        return false;
    const auto stray = strays.find(member.GetObjNum());
    return (stray == strays.end() ? member.GetOffset() : stray->second) == m_record.GetObjNum();
}

/// Stops where the list does, whatever /N says, and passes over what is no object number.
std::vector<ObjStmParser::Member> ObjStmParser::ReadMembers(Lexer& lexer) const {
    const int64_t count = std::min<int64_t>(m_record.GetValue("N")->GetInt(), Common::Limits::e_max_obj_num);
    const uint64_t first = Common::SaturateCast<uint32_t>(m_record.GetValue("First")->GetNumber());
    const auto read_integer = [&lexer](uint32_t& value) {
        const bool is_number = lexer.Next() == Lexer::e_number;
        value = Common::SaturateCast<uint32_t>(lexer.GetNumber());
        return is_number;
    };

    std::vector<Member> members;
    uint32_t obj_num, offset;
    // Both numbers of a pair are consumed before 0 is dropped, which keeps the pairs in step: with
    // /First 30, "0 5 7 9" gives just object 7 at 39.
    for (int64_t i = 0; i < count && read_integer(obj_num) && read_integer(offset); ++i)
        if (obj_num != 0)
            members.push_back({obj_num, first + offset});
    return members;
}

}  // namespace vnx::SDF
