#include "SDF/DocImpl.h"

#include <ctime>

#include "Common/NumberText.h"
#include "Common/Numeric.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "Filters/ThreadSafeFilter.h"
#include "Platform/Process.h"
#include "SDF/CacheInvalidator.h"
#include "SDF/DamageNotes.h"
#include "SDF/Dict.h"
#include "SDF/DocWorker.h"
#include "SDF/HostInput.h"
#include "SDF/InputWatch.h"
#include "SDF/OpenReadings.h"
#include "SDF/PDFA/PDFAComplianceImpl.h"
#include "SDF/Parser/FileHeader.h"
#include "SDF/Parser/ObjLoader.h"
#include "SDF/Parser/StreamBounds.h"
#include "SDF/Parser/XRefParser.h"
#include "SDF/Parser/XRefRebuilder.h"
#include "SDF/Security/SecurityHandler.h"
#include "SDF/Security/SignatureRegistry.h"
#include "SDF/SharedResourceMap.h"
#include "SDF/TempFile.h"

namespace vnx::SDF {
namespace {

using Filters::Filter;

/// The kinds of attachment that this process has met.
constinit std::atomic<size_t> slot_count = 0;

/// Such as "D:20240131120000Z".
std::string FormatCurrentTime() {
    const time_t now = time(nullptr);
    tm universal{};
    gmtime_r(&now, &universal);
    char text[32];
    return {text, strftime(text, sizeof text, "D:%Y%m%d%H%M%SZ", &universal)};
}

std::unique_ptr<Filter> CopyToMemory(Filter& input) {
    auto memory = std::make_unique<Filters::MemoryFilter>();
    Filters::FilterReader reader(input);
    Filters::FilterWriter writer(*memory);
    writer.WriteFilter(reader);
    writer.FlushAll();
    memory->SetAsInputFilter();
    return memory;
}

/// An input from which any number of threads can have readers of their own.
std::unique_ptr<Filter> MakeShareable(std::unique_ptr<Filter> input) {
    input = HostInput::Guard(std::move(input));
    if (!input->CanSeek())
        return CopyToMemory(*input);
    std::unique_ptr<Filter> iterator;
    SurviveDamage([&] { iterator = input->CreateInputIterator(); });
    return iterator ? std::move(input) : std::make_unique<Filters::ThreadSafeFilter>(std::move(input));
}

}  // namespace

// ---- Opening

DocImpl::DocImpl(SDFDoc& owner)
    : m_owner(owner),
      mp_invalidator(std::make_unique<CacheInvalidator>()),
      mp_resources(std::make_unique<SharedResourceMap>()),
      m_xref(*this),
      mp_temp_file(std::make_unique<TempFile>()) {
    GetAttachment<DamageNotes>();
    if (on_doc_created)
        on_doc_created(*this);
}

DocImpl::~DocImpl() {
    for (DocAttachment* attachment : GetAttachments())
        if (auto* worker = dynamic_cast<DocWorker*>(attachment))
            worker->End();
    // Caches and resources go while the objects that they were built from still exist.
    for (auto& attachment : GetAttachments())
        delete attachment.exchange(nullptr);
    mp_resources->Clear();
}

void DocImpl::InitNew() {
    m_file_info.is_new = true;
    Indirect& trailer = XRefParser::BindTrailer(m_xref, std::make_unique<Dict>());
    Obj* info = trailer.Put("Info", AddObj(std::make_unique<Dict>()));
    info->PutString("Producer", "Gelvane Corvix, V" + Common::DoubleToAscii(CORVIX_VERSION) + '\n');
    info->Put("CreationDate", info->PutString("ModDate", FormatCurrentTime()));
}

void DocImpl::Open(std::unique_ptr<Filter> input, bool check_root, uint32_t pdfa_mode) {
    VNX_CHECK(input && input->IsInputFilter(), "The filter must be of the input type");
    if (pdfa_mode != 0)
        mp_pdfa = std::make_unique<PDFAComplianceImpl>(static_cast<PDFA::Conformance>(pdfa_mode));
    SetFileName(input->GetFilePath());
    Attach(MakeShareable(std::move(input)));

    ObjArena arena;
    const ObjArena::Scope scope(arena);
    if (!ReadCrossReferences(check_root))
        Repair();
}

void DocImpl::Attach(std::unique_ptr<Filter> input) {
    const uint64_t size = input ? Filters::GetFileSize(*input) : 0;
    mp_loader = input ? std::make_unique<ObjLoader>(*this) : nullptr;
    mp_input = std::move(input);
    m_input_size = size;
    // After a save into memory, the document's file is still the one from before.
    if (mp_input && !mp_input->GetFilePath().Empty())
        m_input_stamp = Platform::GetFileStamp(mp_input->GetFilePath().ConvertToUtf8()).value_or(Platform::FileStamp());
    InputWatch::Start(*this);
}

bool DocImpl::ReadCrossReferences(bool check_root) {
    const auto read = [&] {
        XRefParser(*this).Parse();
        bool is_readable = false;
        SurviveDamage([&] { is_readable = TryEmptyPassword(); });
        if (!is_readable || !check_root)
            return;
        VNX_CHECK(GetRoot()->FindObj("Pages"), "Bad Root");
        // What is damaged so near the root has probably cost parts of the page tree, too.
        VNX_CHECK(GetAttachment<DamageNotes>().Get().empty(), "The page tree is damaged");
    };
    return Common::SurviveDamage(read, [&](const Common::Exception& error) {
        GetAttachment<DamageNotes>().Clear();  // what couldn't be found with this table may be found by its successor
        NoteDamage(m_owner, {std::string("The cross-reference table had to be rebuilt: ") + error.GetMessage()});
    });
}

void DocImpl::Repair() {
    if (mp_pdfa)
        mp_pdfa->AddError(PDFA::e_PDFA0_1_1);
    mp_reading_handler.reset();
    mp_current_handler.reset();
    m_is_locked = false;
    mp_loader = std::make_unique<ObjLoader>(*this);
    m_xref.Clear();
    DropAttachment<StreamEnds>();  // it knows the old table

    XRefRebuilder rebuilder(*this);
    m_locked_obj_streams = rebuilder.Run();
    if (!GetDocSecHdlrInfo())
        rebuilder.RegisterMembers(std::exchange(m_locked_obj_streams, {}));
    TryEmptyPassword();
}

void DocImpl::ReOpen(std::unique_ptr<Filter> input) {
    VNX_CHECK(!input || (input->CanSeek() && input->IsInputFilter()), "The filter can't read or seek.");
    for (DocAttachment* attachment : GetAttachments())
        if (attachment)
            attachment->BeforeReOpen();
    Attach(std::move(input));
}

// ---- Objects

Obj* DocImpl::GetRoot() const {
    const Indirect* trailer = m_xref.Find(0);
    Obj* root = trailer && trailer->IsLoaded() ? trailer->FindObj("Root") : nullptr;
    VNX_CHECK(root, m_file_info.is_repaired
                        ? "Doc root not found. The file is damaged or incomplete, and has no pages that could be shown."
                        : "Doc root not found");
    return root;
}

Indirect* DocImpl::GetObj(uint32_t obj_num) const {
    VNX_CHECK(m_xref.Size() > 0, "Corrupt PDF");
    Indirect* record = m_xref.Find(obj_num);
    return record ? record : m_xref.Find(0);
}

Indirect* DocImpl::AddObj(ObjPtr obj) {
    VNX_CHECK(!obj || obj->RefersOnlyTo(*this), "The object belongs to a different document");
    if (obj && obj->IsIndirect())
        return obj->GetIndirect();

    Indirect* record = ReuseFreeRecord();
    if (!record)
        record = &m_xref.Append({Indirect::e_in_use});
    record->SetObj(std::move(obj));
    record->NotifyModified(true);
    return record;
}

Obj* DocImpl::MakeIndirect(Obj& dict, const char* key) {
    Obj* const value = dict.FindObj(key);
    return value && !value->IsIndirect() ? dict.Put(key, AddObj(dict.Take(key))) : value;
}

Indirect* DocImpl::ReuseFreeRecord() {
    m_xref.MergePending();
    if (m_keeps_all_removed)
        return nullptr;
    Indirect& head = *GetTrailer();
    Indirect* record = head.m_offset != 0 ? m_xref.Find(head.m_offset) : nullptr;
    if (!record || !record->IsFree() || record->IsLoaded())
        return nullptr;
    head.m_offset = record->m_offset;
    record->SetLocation({Indirect::e_in_use, 0, static_cast<uint16_t>(record->m_generation + 1)});
    record->m_is_dropped = record->m_is_discarded = false;  // that was said of another object
    return record;
}

void DocImpl::FreeObj(Obj* indirect) {
    VNX_CHECK(indirect && indirect->GetDoc() == &m_owner, "The object belongs to a different document");
    Indirect& record = *indirect->GetIndirect();
    if (record.IsFree())
        return;
    m_xref.MergePending();
    mp_invalidator->RemoveObject(record);
    for (DocAttachment* attachment : GetAttachments())
        if (attachment)
            attachment->BeforeFree(record);

    record.SetObj(nullptr);
    record.NotifyModified(true);
    record.SetLocation({Indirect::e_free, std::exchange(GetTrailer()->m_offset, record.m_obj_num), record.GetGenNum()});
}

void DocImpl::RetireObj(Obj* indirect) {
    Indirect& head = *GetTrailer();
    const uint64_t next_free = head.m_offset;
    FreeObj(indirect);
    if (head.m_offset != next_free)  // it wasn't free before
        indirect->GetIndirect()->m_offset = 0;
    head.m_offset = next_free;
}

void DocImpl::Swap(uint32_t obj_num1, uint32_t obj_num2) {
    Indirect& first = *GetObj(obj_num1);
    Indirect& second = *GetObj(obj_num2);
    VNX_CHECK(!first.IsFree() && !second.IsFree(), "Swap operation failed.");
    if (&first == &second)
        return;

    // The file knows an object by its old number only, so both must be in memory.
    Obj* objects[] = {first.Resolve(), second.Resolve()};
    objects[0]->SetOwner(&second);
    objects[1]->SetOwner(&first);
    first.mp_obj = objects[1];
    second.mp_obj = objects[0];
    first.NoteDropped();  // one of the two may have taken the place of the other
    second.NoteDropped();
    first.NotifyModified(true);
    second.NotifyModified(true);
}

void DocImpl::Cover(Indirect& record, ObjPtr stand_in) {
    KeepRemoved(record.TakeObj());  // hosts may still hold it
    record.m_is_damaged = false;
    record.SetObj(std::move(stand_in));
    OnModified(record, nullptr);
}

void DocImpl::SwapObjNums(uint32_t obj_num1, uint32_t obj_num2) {
    m_xref.MergePending();
    if (obj_num1 == obj_num2)
        return;
    Indirect* const records[] = {m_xref.Find(obj_num1), m_xref.Find(obj_num2)};
    for (Indirect* record : records)
        if (record && !record->IsFree())
            record->Resolve();
    m_xref.SwapSlots(obj_num1, obj_num2);
    for (Indirect* record : records)
        if (record)
            record->NotifyModified(true);
}

void DocImpl::Renumber(std::span<const uint32_t> numbers, size_t size) {
    m_xref.MergePending();
    for (Indirect* record : m_xref.Records())
        if (record && record->m_obj_num != 0 && numbers[record->m_obj_num] == 0)
            FreeObj(record);
    m_xref.Renumber(numbers, size);
    GetTrailer()->m_offset = 0;  // no number is free
    ++m_watched_changes;
}

void DocImpl::ClearMarks() {
    m_xref.MergePending();
    for (Indirect* record : m_xref.Records())
        if (record)
            record->m_is_marked = false;
}

void DocImpl::ClearModifiedFlags() {
    for (Indirect* record : m_xref.Records())
        if (record)
            record->m_is_modified = false;
}

void DocImpl::Drop(const Obj& container, ObjPtr removed) {
    const Indirect* record = container.GetIndirect();
    if (!record)
        return;
    if (removed)
        removed->SetOwner(nullptr);  // drops what was built from it
    DocImpl& doc = record->GetDocImpl();
    OpenReadings* readings = doc.FindAttachment<OpenReadings>();
    if (!readings && doc.m_keeps_all_removed)
        return doc.KeepRemoved(std::move(removed));
    if (!readings || !removed || removed->IsIndirect())
        return;
    if (!doc.m_keeps_all_removed && !OpenReadings::HasAny(doc))
        return readings->removed.clear();
    removed->SetOwner(&doc.m_removed_owner);
    readings->removed.push_back(std::move(removed));
}

void DocImpl::KeepRemoved(ObjPtr value) {
    if (!value || value->IsIndirect())
        return;
    value->SetOwner(nullptr);  // drops what was built from it
    value->SetOwner(&m_removed_owner);
    m_removed.push_back(std::move(value));
}

Obj* DocImpl::LoadObj(Indirect& record) {
    VNX_CHECK(!record.IsFree(), "Attempt to load a free object");
    VNX_CHECK(mp_loader, "Document is not attached to a file");
    return mp_loader->Load(record);
}

void DocImpl::OnModified(Indirect& record, Obj* changed) {
    ++m_change_count;
    if (record.m_is_watched.load(std::memory_order_relaxed))
        ++m_watched_changes;
    mp_invalidator->OnModified(record, changed);
}

bool DocImpl::IsModified() const { return IsFullSaveRequired() || m_xref.IsModified(); }

// ---- The file

std::unique_ptr<Filter> DocImpl::CreateInputIterator() const {
    if (!mp_input)
        return nullptr;
    std::unique_ptr<Filter> iterator = mp_input->CreateInputIterator();
    iterator->Seek(0);
    return iterator;
}

void DocImpl::SetFileName(const UString& path) {
    if (!m_file_name.Empty() && m_file_name != path && on_file_renamed) {
        try {
            on_file_renamed(m_file_name, path);
        } catch (const std::exception&) {  // a cache that misses is no reason to fail a save
        }
    }
    m_attached_path = m_file_name = path;
}

void DocImpl::SetReportedFileName(const UString& name) { m_file_name = name; }

Obj* DocImpl::GetLinearizationDict() const {
    Indirect* dict = m_file_info.first_obj_num != 0 ? m_xref.Find(m_file_info.first_obj_num) : nullptr;
    if (!dict || dict->GetState() != Indirect::e_in_use || !dict->IsDict())
        return nullptr;
    for (const DictKey key : {"Linearized", "H", "O", "E", "N", "T", "L"})
        if (!dict->FindObj(key))
            return nullptr;
    return !mp_input || Common::SaturateCast<uint64_t>(dict->FindNumber("L")) == m_input_size ? dict : nullptr;
}

Obj* DocImpl::GetHintStream() const {
    const Obj* dict = GetLinearizationDict();
    const Obj* hint = dict ? dict->FindArray("H") : nullptr;
    if (!hint || hint->Size() < 2 || !hint->GetAt(0)->IsNumber())
        return nullptr;

    constexpr size_t e_header_size = 62;
    const auto offset = Common::SaturateCast<uint64_t>(hint->GetAt(0)->GetNumber());
    Indirect* stream = m_xref.Find(FindFirstNumber(ReadFilePart(*this, offset, e_header_size)));
    return stream && stream->IsStream() && stream->FindObj("S") ? stream : nullptr;
}

// ---- What others keep here

SignatureRegistry& DocImpl::GetSignatures() { return GetAttachment<SignatureRegistry>(); }

const std::array<uint8_t, 16>& DocImpl::GetIdentifier() {
    struct Identifier : DocAttachment {
        std::array<uint8_t, 16> bytes = GenerateFileID();
    };
    return GetAttachment<Identifier>().bytes;
}

std::array<uint8_t, 16> DocImpl::GenerateFileID() {
    std::array<uint8_t, 16> id;
    Platform::FillRandom(id);
    return id;
}

std::span<std::atomic<DocAttachment*>> DocImpl::GetAttachments() {
    return std::span(m_attachments).first(std::min<size_t>(slot_count, e_attachment_slots));
}

size_t DocImpl::AllotSlot() {
    const size_t slot = slot_count++;
    VNX_CHECK(slot < e_attachment_slots, "Too many kinds of attachment");
    return slot;
}

}  // namespace vnx::SDF
