#include "SDF/Parser/ObjLoader.h"

#include <chrono>
#include <set>
#include <thread>

#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "Common/ThreadIndex.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/Null.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/FileScanner.h"
#include "SDF/Parser/ObjParser.h"
#include "SDF/Parser/ObjStmParser.h"
#include "SDF/Parser/PDFASyntax.h"
#include "SDF/Parser/StringDecrypter.h"
#include "SDF/ReentryGuard.h"

namespace vnx::SDF {
namespace {

// Sound objects don't overlap. Thousands that each run on to the end of the file would take quadratic time.
constexpr uint64_t e_long_read = 4096;
constexpr uint64_t e_max_rereading = 200;
constexpr uint64_t e_cost_astray = 20;

/// For "5 0 obj 6 0 R endobj": a record holds a direct object, so 5 becomes a copy of 6.
ObjPtr CopyTarget(const Obj& reference) {
    if (const FileStream* stream = reference.As<FileStream>(); stream && !stream->IsNewStream())
        return std::make_unique<FileStream>(std::make_unique<Dict>(stream->GetDict()), stream->GetPlace());
    return reference.IsNull() || reference.IsStream() ? std::make_unique<Null>() : reference.Resolve()->Clone();
}

StrayMembers ListStrayMembers(DocImpl& doc) {
    const XRefTable& table = doc.GetXRef();
    std::set<uint64_t> stream_nums;
    for (const Indirect* record : table.Records())
        if (record && record->GetState() == Indirect::e_compressed)
            stream_nums.insert(record->GetOffset());

    StrayMembers strays;
    std::unordered_set<uint32_t> in_place;  // an older stream may have an older version of them
    const auto list = [&](uint32_t stream_num) {
        for (const ObjStmParser::Member& member : ObjStmParser(table.Find(stream_num)).ListMembers()) {
            const Indirect* record = table.Find(member.obj_num);
            if (record && record->GetState() == Indirect::e_compressed && record->GetOffset() == stream_num)
                in_place.insert(member.obj_num);
            else if (record && !record->IsFree())
                strays[member.obj_num] = stream_num;
        }
    };
    for (const uint64_t stream_num : stream_nums)
        SurviveDamage([&] { list(Common::SaturateCast<uint32_t>(stream_num)); });
    std::erase_if(strays, [&](const auto& stray) { return in_place.contains(stray.first); });
    return strays;
}

}  // namespace

struct ObjLoader::Workspace {
    ObjArena arena;
    std::optional<ObjParser> parser;
};

ObjLoader::~ObjLoader() {
    for (Slot& slot : m_slots)
        delete slot.idle.load();
}

Obj* ObjLoader::Load(Indirect& record) {
    const ReentryGuard guard(&record);
    // A thread keeps coming back to the same parser, whose buffer often holds the next object already.
    std::atomic<Workspace*>& slot = m_slots[Common::GetThreadIndex() % m_slots.size()].idle;
    Workspace* idle = slot.exchange(nullptr);
    Workspace* const workspace = idle ? idle : new Workspace;
    const Common::ScopeExit put_back([&] { delete slot.exchange(workspace); });

    const ObjArena::Scope scope(workspace->arena);
    return record.GetState() == Indirect::e_compressed ? LoadFromObjStream(record)
                                                       : LoadFromFile(record, workspace->parser);
}

Obj* ObjLoader::LoadFromFile(Indirect& record, std::optional<ObjParser>& parser) {
    if (!parser)
        parser.emplace(m_doc, ObjParser::e_become_null);
    Common::ScopeExit discard([&] { parser.reset(); });  // after a failure it holds references
    ObjPtr value = Parse(*parser, record);
    discard.Dismiss();
    return record.Install(value->IsIndirect() ? CopyTarget(*value) : std::move(value));
}

ObjPtr ObjLoader::Parse(ObjParser& parser, const Indirect& record) {
    uint64_t offset = record.GetOffset();
    std::optional<ObjParser::Header> header;
    if (m_skipped / e_max_rereading <= m_doc.GetInputSize()) {
        header = parser.ReadHeader(offset);
        if (const uint64_t end = parser.GetLexer().Tell(); end > offset)
            m_skipped += end - offset;
    }
    if (!header || header->obj_num != record.GetObjNum()) {
        const std::optional<uint64_t> found = FindByScanning(record.GetObjNum());
        if (!found && offset == m_doc.GetFileInfo().header_offset)
            return std::make_unique<Null>();  // the writer's way to say that the number is unused
        if (found)
            header = parser.ReadHeader(offset = *found);
        if (header)
            NoteRepair();
    }
    if (!header)
        if (ObjPtr older = ReadOlderVersion(record.GetObjNum()))
            return older;
    VNX_CHECK(header || !m_doc.IsLocked(), "Object header not found");  // with its key, the file may have an older one
    if (!header) {  // a table may have a million such entries, and each would throw whenever it is asked for
        NoteDamage(record, {"Object header not found"});
        return std::make_unique<Null>();
    }
    if (header->gen_num != record.GetGenNum())
        NoteRepair();

    VNX_CHECK(m_long_reads / e_max_rereading <= m_doc.GetInputSize(), "Corrupt PDF");
    const Common::ScopeExit count_bytes([&] {
        const uint64_t end = parser.GetLexer().Tell();
        if (end > offset + e_long_read)
            m_long_reads += end - offset;
        if (header->obj_num != record.GetObjNum() && end > offset)  // a million entries may lead to this one object
            m_skipped += e_cost_astray * (end - offset);
    });
    parser.GetLexer().SetPDFAErrors(m_doc.GetPDFAErrors(), &record);
    ObjPtr value = parser.ReadValue(*header);
    if (SecurityHandler* handler = m_doc.GetReadingHandler())
        StringDecrypter(*handler, static_cast<uint32_t>(header->obj_num), header->gen_num).Decrypt(*value);
    if (m_doc.GetPDFAErrors())
        PDFA::CheckObjectSyntax(record, offset);
    return value;
}

Obj* ObjLoader::LoadFromObjStream(Indirect& record) {
    VNX_CHECK(!m_doc.IsLocked(), "The document is encrypted and has not been authorized");
    if (Obj* obj = LoadFromObjStream(record, Common::SaturateCast<uint32_t>(record.GetOffset()), {}))
        return obj;

    const StrayMembers& strays = FindStrayMembers();
    const auto stray = strays.find(record.GetObjNum());
    Obj* obj = stray != strays.end() ? LoadFromObjStream(record, stray->second, strays) : nullptr;
    VNX_CHECK(obj, "Bad obj stream");
    NoteRepair();
    return obj;
}

/// Null if the stream doesn't have it.
Obj* ObjLoader::LoadFromObjStream(Indirect& record, uint32_t stream_num, const StrayMembers& strays) {
    const std::pair search(stream_num, !strays.empty());
    {
        const std::lock_guard lock(m_mutex);
        if (m_exhausted_streams.contains(search))
            return record.Resolve(false);
    }
    // Reading one takes about 100 microseconds. Who waits longer is better off reading it too: the other may be held up
    // by the kernel, or, in a malformed file, want a member of a stream that this thread is reading.
    constexpr int e_most_naps = 10;
    std::unique_lock one_reader(m_stream_mutexes[stream_num % m_stream_mutexes.size()], std::try_to_lock);
    for (int naps = 0; !one_reader && naps < e_most_naps && !record.IsLoaded(); ++naps) {
        std::this_thread::sleep_for(std::chrono::microseconds(50));
        std::ignore = one_reader.try_lock();
    }
    if (Obj* loaded_meanwhile = record.Resolve(false))
        return loaded_meanwhile;
    SurviveDamage([&] {
        const Indirect* stream = m_doc.GetXRef().Find(stream_num);
        const ObjStmParser parser(stream);
        if (PDFAComplianceImpl* errors = m_doc.GetPDFAErrors(); errors && errors->IsPDFA1())
            errors->AddErrorRef(PDFA::e_PDFA0_1_4, stream);
        parser.LoadMembers(strays);
    });
    if (Obj* obj = record.Resolve(false))
        return obj;
    const std::lock_guard lock(m_mutex);
    m_exhausted_streams.insert(search);  // else each member that it lacks would have it decoded again
    return nullptr;
}

const StrayMembers& ObjLoader::FindStrayMembers() {
    {
        const std::lock_guard lock(m_mutex);
        if (m_strays)
            return *m_strays;
    }
    const ReentryGuard guard(&m_strays);  // the streams may need such members themselves
    StrayMembers strays = ListStrayMembers(m_doc);
    const std::lock_guard lock(m_mutex);
    return m_strays ? *m_strays : m_strays.emplace(std::move(strays));
}

/// An update may have lost an object that an object stream still has as it was before.
ObjPtr ObjLoader::ReadOlderVersion(uint32_t obj_num) {
    constexpr int e_most = 100;  // each takes the decoding of a whole stream
    if (m_doc.IsLocked() || m_older_versions >= e_most)
        return nullptr;
    const StrayMembers& strays = FindStrayMembers();
    const auto stray = strays.find(obj_num);
    if (stray == strays.end())
        return nullptr;
    ++m_older_versions;
    NoteRepair();
    return ObjStmParser(m_doc.GetXRef().Find(stray->second)).ReadMember(obj_num);
}

std::optional<uint64_t> ObjLoader::FindByScanning(uint32_t obj_num) {
    const std::lock_guard lock(m_mutex);
    if (!m_scanned_offsets) {
        const FileScanner::Result scan = FileScanner(m_doc).Scan();
        m_scanned_offsets.emplace();
        for (const FileScanner::Object& object : scan.objects)
            (*m_scanned_offsets)[object.obj_num] = object.offset;
    }
    const auto found = m_scanned_offsets->find(obj_num);
    if (found == m_scanned_offsets->end())
        return std::nullopt;
    return found->second;
}

/// An update must not lean on a table that has lied: others would not find what we did.
void ObjLoader::NoteRepair() {
    const std::lock_guard lock(m_mutex);
    m_doc.GetFileInfo().is_repaired = true;
}

}  // namespace vnx::SDF
