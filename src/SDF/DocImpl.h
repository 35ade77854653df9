#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_set>

#include "Common/Hook.h"
#include "Common/RecursiveSharedMutex.h"
#include "Platform/File.h"
#include "SDF/SDFDoc.h"
#include "SDF/XRefTable.h"

namespace vnx::SDF {

class CacheInvalidator;
class ObjLoader;
class PDFAComplianceImpl;
class SharedResourceMap;
class SignatureRegistry;
class TempFile;

/// What documents start with. Changes apply to those made afterwards.
namespace DocDefaults {
inline std::atomic<bool> disk_caching = true;
}  // namespace DocDefaults

/// Tells the bitmap cache that a document's file has a new name.
inline Common::Hook<void(const UString& old_name, const UString& new_name)> on_file_renamed;

/// For attachments that copy the settings of the moment in which their document is made.
inline Common::Hook<void(DocImpl& doc)> on_doc_created;

/// Base of the state that others keep per document: caches, queues, a viewer's data. See `DocImpl::GetAttachment`.
struct DocAttachment {
    virtual ~DocAttachment() = default;
    /// The document is about to drop its resources and read from another file.
    virtual void BeforeReOpen() {}
    /// The record is about to lose its object. Its number may serve another one afterwards.
    virtual void BeforeFree(const Indirect&) {}
};

/// A section of the cross-reference data that a later one can replace.
struct XRefSection {
    /// Object numbers.
    struct Range {
        uint32_t first, count;
    };

    uint64_t previous;  ///< Where the section before it is.
    std::vector<Range> listed;
    bool is_overlooked = false;  ///< LibreOffice knows no streams without compression, such as Firefox writes.
};

/// What is known of the file that a document reads from. The parsers fill it in, and each save renews it.
struct FileInfo {
    std::string header;
    uint64_t header_offset = 0;        ///< Bytes before "%PDF". Offsets in the file omit them; ours include them.
    uint64_t last_xref_offset = 0;     ///< Of the newest cross-reference section.
    std::vector<XRefSection> updates;  ///< That section and those before it, as far as they can be replaced.
    uint32_t first_obj_num = 0;        ///< Of the object after the header; 0 for none.
    const Obj* direct_list = nullptr;  ///< An array that the file has in place of the references to it.
    bool has_xref_streams = false;
    bool is_repaired = false;  ///< Its own cross-reference data is of no use.
    bool is_new = false;       ///< The document was made from nothing.
    bool is_full_save_required = false;
};

/// The work behind `SDFDoc`, for the library's own use. Whatever changes the document needs its write lock.
class DocImpl {
public:
    explicit DocImpl(SDFDoc& owner);
    ~DocImpl();

    /// Exactly one of these follows the construction.
    void InitNew();
    void Open(std::unique_ptr<Filters::Filter> input, bool check_root, uint32_t pdfa_mode);

    SDFDoc& GetOwner() const { return m_owner; }
    Common::RecursiveSharedMutex& GetLock() { return m_lock; }

    // ---- Objects

    XRefTable& GetXRef() { return m_xref; }
    Indirect* GetTrailer() const { return GetObj(0); }
    Obj* GetRoot() const;
    /// Record 0 for a number that the document doesn't have.
    Indirect* GetObj(uint32_t obj_num) const;

    /// Makes a direct object an indirect one; a reference into this document is returned as it is. With null, the
    /// caller binds an object later.
    Indirect* AddObj(ObjPtr obj);
    /// Makes a dictionary's entry an object of its own, and returns it; null where there is none.
    Obj* MakeIndirect(Obj& dict, const char* key);
    /// Deletes the object. References to it count as null until `AddObj` gives its number to another.
    void FreeObj(Obj* indirect);
    /// The same for what hosts may hold handles to: while the document is open, nothing else gets the number. An old
    /// handle would change that.
    void RetireObj(Obj* indirect);
    void Swap(uint32_t obj_num1, uint32_t obj_num2);
    /// Shows `stand_in` in place of a record's own object, which keeps its place in the file. Whoever looks sees a
    /// change, but there is nothing to save.
    void Cover(Indirect& record, ObjPtr stand_in);
    /// From its next use on, the record shows the file's object again.
    void Uncover(Indirect& record) { Cover(record, nullptr); }
    /// Two records exchange their numbers; references stay with their objects.
    void SwapObjNums(uint32_t obj_num1, uint32_t obj_num2);
    /// Gives each record the number that `numbers` has for it, in a table of `size` slots; number 0 deletes it. What
    /// stays must be loaded.
    void Renumber(std::span<const uint32_t> numbers, size_t size);
    void ClearMarks();
    void ClearModifiedFlags();
    /// Keeps a value that was taken out of the document alive as long as the document, for hosts that still view it.
    /// It then belongs to the document, but to no object of it.
    void KeepRemoved(ObjPtr value);
    /// For hosts that can't tell when they last view a value: from now on all that is erased, replaced or freed is kept
    /// so, and no object number is used again.
    void KeepAllRemoved() { m_keeps_all_removed = true; }
    bool KeepsAllRemoved() const { return m_keeps_all_removed; }
    /// For a value or key that was taken out of `container`: keeps it if its document keeps all, else deletes it.
    static void Drop(const Obj& container, ObjPtr removed);

    /// Reads the object of a record from the file and binds it. Threads may load side by side.
    Obj* LoadObj(Indirect& record);

    /// Grows with every change.
    uint64_t GetChangeCount() const { return m_change_count; }
    /// Grows whenever a record that somebody `Watch`es is changed, freed or swapped.
    uint64_t GetWatchedChangeCount() const { return m_watched_changes; }
    bool IsModified() const;

    // ---- Security. One handler decrypts the file; the other, the current one, encrypts the next save.

    struct SecHdlrInfo {
        Obj* encrypt_dict;
        std::string filter;
        int v;
        int length;
    };
    /// None for a file that isn't encrypted, or whose /Encrypt is malformed.
    std::optional<SecHdlrInfo> GetDocSecHdlrInfo() const;
    /// `quiet` tries nothing but the standard handler with an empty password.
    bool InitSecurityHandler(void* custom_data, bool quiet);
    bool InitStdSecurityHandler(std::string_view password);
    bool IsEncrypted() const;
    /// Encrypted and not authorised yet: strings and streams are still ciphertext.
    bool IsLocked() const { return m_is_locked; }
    /// For a stream of the file: whether its data isn't encrypted, though the document is.
    bool IsReadableWithoutKey(const Obj& stream) const;

    SecurityHandler* GetReadingHandler() const { return mp_reading_handler.get(); }
    SecurityHandler* GetSecurityHandler() const { return mp_current_handler.get(); }
    void SetSecurityHandler(std::unique_ptr<SecurityHandler> handler);
    /// After a save: the file is now read as it was written.
    void CommitSecurityHandler();
    bool IsFullSaveRequired() const;

    // ---- The file

    FileInfo& GetFileInfo() { return m_file_info; }
    /// Null for a new document. Others may be reading it: use `CreateInputIterator`.
    Filters::Filter* GetInput() const { return mp_input.get(); }
    /// An independent reader at the start of the file, or null.
    std::unique_ptr<Filters::Filter> CreateInputIterator() const;
    uint64_t GetInputSize() const { return m_input_size; }
    /// Of the input's file when it was attached; zeros when it has none.
    const Platform::FileStamp& GetInputStamp() const { return m_input_stamp; }
    void SetInputStamp(const Platform::FileStamp& stamp) { m_input_stamp = stamp; }
    /// Does the work that was left for the next save, and removes the record of it from the catalog.
    void ProcessPrivateDict();
    /// Reads from another file from now on, in which the records' locations hold.
    void ReOpen(std::unique_ptr<Filters::Filter> input);

    /// The name reported to the host, and the path really read; they differ after some failed saves.
    const UString& GetFileName() const { return m_file_name; }
    const UString& GetAttachedPath() const { return m_attached_path; }
    /// Sets both.
    void SetFileName(const UString& path);
    void SetReportedFileName(const UString& name);
    void SetAttachedPath(const UString& path) { m_attached_path = path; }

    Obj* GetLinearizationDict() const;
    Obj* GetHintStream() const;

    /// Holds the data of large new streams.
    TempFile& GetTempFile() { return *mp_temp_file; }
    bool IsDiskCachingEnabled() const { return m_is_disk_caching; }
    void EnableDiskCaching(bool enable) { m_is_disk_caching = enable; }

    // ---- What others keep here

    SharedResourceMap& GetResources() { return *mp_resources; }
    SignatureRegistry& GetSignatures();
    CacheInvalidator& GetCacheInvalidator() { return *mp_invalidator; }
    /// Null unless the document was opened for a PDF/A check.
    PDFAComplianceImpl* GetPDFAErrors() const { return mp_pdfa.get(); }

    /// Drawn at random on first use.
    const std::array<uint8_t, 16>& GetIdentifier();
    static std::array<uint8_t, 16> GenerateFileID();

    /// This document's one `Attachment`, a `DocAttachment`, made on first use from `DocImpl&` or from nothing. Readers
    /// may call it. Attachments are destroyed before anything else of the document.
    template <class Attachment>
    Attachment& GetAttachment() {
        if (Attachment* attachment = FindAttachment<Attachment>())
            return *attachment;
        const std::lock_guard lock(m_attachment_mutex);
        if (!FindAttachment<Attachment>()) {
            if constexpr (std::is_constructible_v<Attachment, DocImpl&>)
                m_attachments[GetSlot<Attachment>()] = new Attachment(*this);
            else
                m_attachments[GetSlot<Attachment>()] = new Attachment();
        }
        return *FindAttachment<Attachment>();
    }
    template <class Attachment>
    Attachment* FindAttachment() const {
        return static_cast<Attachment*>(m_attachments[GetSlot<Attachment>()].load(std::memory_order_acquire));
    }
    template <class Attachment>
    void DropAttachment() {
        delete m_attachments[GetSlot<Attachment>()].exchange(nullptr);
    }

private:
    friend class Indirect;
    friend class Obj;

    static constexpr size_t e_attachment_slots = 256;  // a table that grows would cost readers a lock

    template <class Attachment>
    static size_t GetSlot() {
        static const size_t slot = AllotSlot();
        return slot;
    }
    static size_t AllotSlot();
    /// In slots that may still be empty.
    std::span<std::atomic<DocAttachment*>> GetAttachments();

    void Attach(std::unique_ptr<Filters::Filter> input);
    bool ReadCrossReferences(bool check_root);
    void Repair();
    bool TryEmptyPassword();
    void ReplaceSecurityHandler(std::unique_ptr<SecurityHandler> handler);
    bool Authorize(std::unique_ptr<SecurityHandler> handler, Obj* encrypt_dict, void* custom_data);
    void Unlock(const std::unordered_set<const Indirect*>& in_clear);
    Indirect* ReuseFreeRecord();
    void OnModified(Indirect& record, Obj* changed);

    SDFDoc& m_owner;
    Common::RecursiveSharedMutex m_lock;
    std::unique_ptr<PDFAComplianceImpl> mp_pdfa;
    std::unique_ptr<CacheInvalidator> mp_invalidator;
    std::unique_ptr<SharedResourceMap> mp_resources;

    XRefTable m_xref;
    Indirect m_removed_owner{*this, 0, {}};
    std::vector<ObjPtr> m_removed;
    bool m_keeps_all_removed = false;
    uint64_t m_change_count = 0;
    uint64_t m_watched_changes = 0;

    FileInfo m_file_info;
    UString m_file_name;
    UString m_attached_path;
    std::unique_ptr<Filters::Filter> mp_input;
    uint64_t m_input_size = 0;
    Platform::FileStamp m_input_stamp;
    std::unique_ptr<ObjLoader> mp_loader;
    std::unique_ptr<TempFile> mp_temp_file;
    bool m_is_disk_caching = DocDefaults::disk_caching;

    std::unique_ptr<SecurityHandler> mp_reading_handler;
    std::unique_ptr<SecurityHandler> mp_current_handler;
    std::vector<std::unique_ptr<SecurityHandler>> m_removed_handlers;
    bool m_is_locked = false;
    std::vector<uint32_t> m_locked_obj_streams;  ///< Found by a repair, and unreadable until the password is known.

    std::recursive_mutex m_attachment_mutex;
    std::array<std::atomic<DocAttachment*>, e_attachment_slots> m_attachments{};
};

}  // namespace vnx::SDF
