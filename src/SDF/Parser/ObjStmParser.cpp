#include "SDF/Parser/ObjStmParser.h"

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "Filters/Filter.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/Parser/ObjParser.h"
#include "SDF/StreamFilters.h"

namespace vnx::SDF {
namespace {

const Indirect& CheckObjStream(const Indirect* record) {
    VNX_CHECK(record && record->GetState() == Indirect::e_in_use && record->IsStream(), "Bad obj stream");
    CheckNoImageFilter(*record);
    return *record;
}

uint32_t ReadInteger(Lexer& lexer) {
    VNX_CHECK(lexer.Next() == Lexer::e_number, "Compressed object is corrupt");
    return Common::SaturateCast<uint32_t>(lexer.GetNumber());
}

}  // namespace

ObjStmParser::ObjStmParser(const Indirect* record) : m_record(CheckObjStream(record)) {}

std::vector<ObjStmParser::Member> ObjStmParser::ListMembers() const {
    const auto data = m_record.GetDecodedStream();
    Lexer lexer(*data);
    return ReadMembers(lexer);
}

void ObjStmParser::LoadMembers() const {
    DocImpl& doc = m_record.GetDocImpl();
    const std::vector<uint8_t> data = ReadDecodedStream(m_record);
    ObjParser parser(doc, data);
    Lexer& lexer = parser.GetLexer();

    for (const Member& member : ReadMembers(lexer)) {
        Indirect* record = doc.GetXRef().Find(member.obj_num);
        if (!record || record->GetState() != Indirect::e_compressed || record->GetOffset() != m_record.GetObjNum() ||
            record->IsLoaded())
            continue;
        lexer.Seek(std::max(member.offset, lexer.Tell()));  // never back, so no data is read twice
        parser.ClearStack();
        SurviveDamage([&] {
            if (parser.GetObj())
                record->Install(parser.TakeOperand(0));
        });
    }
}

std::vector<ObjStmParser::Member> ObjStmParser::ReadMembers(Lexer& lexer) const {
    const int count = m_record.GetValue("N")->GetInt();
    const uint64_t first = Common::SaturateCast<uint32_t>(m_record.GetValue("First")->GetNumber());
    VNX_CHECK(count <= Common::Limits::e_max_obj_num, "Bad obj stream");

    std::vector<Member> members;
    for (int i = 0; i < count; ++i) {
        const uint32_t obj_num = ReadInteger(lexer);
        VNX_CHECK(obj_num != 0, "Bad obj stream");
        members.push_back({obj_num, first + ReadInteger(lexer)});
    }
    return members;
}

}  // namespace vnx::SDF
