#include "SDF/Parser/ObjLoader.h"

#include "Common/ScopeExit.h"
#include "Common/ThreadIndex.h"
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

/// For "5 0 obj 6 0 R endobj": a record holds a direct object, so 5 becomes a copy of 6.
ObjPtr CopyTarget(const Obj& reference) {
    if (const FileStream* stream = reference.As<FileStream>(); stream && !stream->IsNewStream())
        return std::make_unique<FileStream>(std::make_unique<Dict>(stream->GetDict()), stream->GetPlace());
    return reference.IsNull() || reference.IsStream() ? std::make_unique<Null>() : reference.Resolve()->Clone();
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
    std::optional<ObjParser::Header> header = parser.ReadHeader(offset);
    if (!header || header->obj_num != record.GetObjNum()) {
        const std::optional<uint64_t> found = FindByScanning(record.GetObjNum());
        if (!found && offset == m_doc.GetFileInfo().header_offset)
            return std::make_unique<Null>();  // the writer's way to say that the number is unused
        offset = found.value_or(offset);
        header = parser.ReadHeader(offset);
    }
    VNX_CHECK(header, "Object header not found");

    VNX_CHECK(m_long_reads / e_max_rereading <= m_doc.GetInputSize(), "Corrupt PDF");
    const Common::ScopeExit count_bytes([&] {
        if (const uint64_t end = parser.GetLexer().Tell(); end > offset + e_long_read)
            m_long_reads += end - offset;
    });
    ObjPtr value = parser.ReadValue(*header);
    if (SecurityHandler* handler = m_doc.GetReadingHandler())
        StringDecrypter(*handler, static_cast<uint32_t>(header->obj_num), header->gen_num).Decrypt(*value);
    if (m_doc.GetPDFAErrors())
        PDFA::CheckObjectSyntax(record, offset);
    return value;
}

Obj* ObjLoader::LoadFromObjStream(Indirect& record) {
    VNX_CHECK(!m_doc.IsLocked(), "The document is encrypted and has not been authorized");
    const uint64_t stream_num = record.GetOffset();
    {
        const std::lock_guard lock(m_mutex);
        VNX_CHECK(record.IsLoaded() || !m_exhausted_streams.contains(stream_num), "Bad obj stream");
    }

    const Indirect* stream = m_doc.GetXRef().Find(stream_num);
    const ObjStmParser parser(stream);
    if (PDFAComplianceImpl* errors = m_doc.GetPDFAErrors(); errors && errors->IsPDFA1())
        errors->AddErrorRef(PDFA::e_PDFA0_1_4, stream);
    parser.LoadMembers();

    if (Obj* obj = record.Resolve(false))
        return obj;
    const std::lock_guard lock(m_mutex);
    m_exhausted_streams.insert(stream_num);  // else each member that it lacks would have it decoded again
    VNX_THROW("Bad obj stream");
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
    m_doc.GetFileInfo().is_repaired = true;  // an update must not lean on a table that has lied
    return found->second;
}

}  // namespace vnx::SDF
