#pragma once

#include <array>
#include <map>
#include <memory>

#include "PDF/BitmapCache/BackingStore.h"
#include "PDF/BitmapCache/DocList.h"
#include "PDF/BitmapCache/LZ4Compressor.h"
#include "SDF/CacheIdentifier.h"

namespace vnx::PDF {

/// Keeps thumbnails of pages on disk, so that a document that is opened again needn't draw them. Any thread may call
/// it while it holds a lock of the document. A failure of the store deletes that, and turns the cache off until the
/// next `Open`. Documents that need a password are treated as if it were off.
class VNX_API PersistentThumbCache {
public:
    PersistentThumbCache();
    ~PersistentThumbCache();

    /// The store starts over when the settings are not those that it was filled with.
    void Open(bool enable, uint64_t max_size, double fraction, uint64_t side_length);
    /// Deletes the store and turns the cache off.
    void Reset();

    void StoreThumb(SDF::Obj* page, const CachedBitmap& bitmap);
    /// Empty when there is none, or the page has changed since.
    CachedBitmap FetchThumb(SDF::Obj* page);
    void RemoveThumb(uint64_t id);

    /// -1 while the cache is off.
    int GetSlot(SDF::SDFDoc& doc);
    /// As far as this process knows, without a look at the disk.
    bool HasThumb(const SDF::Obj* page, int slot) const;
    /// True while the cache is off.
    bool IsCacheFull();
    /// The documents met so far are no longer open.
    void ReleaseDocuments();

private:
    using Transaction = BackingStore::Transaction;

    struct OpenDoc {
        int slot;
        std::string key;
    };

    template <class Result, class Work>
    Result WithStore(Result when_off, Work work);
    bool AcceptSettings(uint64_t max_size, double fraction, uint64_t side_length);
    int FindSlot(Transaction& txn, SDF::SDFDoc& doc);
    DocList::Entry& Register(Transaction& txn, DocList& list, SDF::SDFDoc& doc, const std::string& reusable_key);
    void RemoveStaleItems(Transaction& txn, int slot);
    void ForgetKeys(int slot);

    std::shared_ptr<BackingStore> mp_store;
    std::map<std::array<uint8_t, 16>, OpenDoc> m_documents;                 ///< By their identifier.
    std::map<uint64_t, std::unique_ptr<SDF::ThumbCacheIdentifier>> m_keys;  ///< By item.
    LZ4Compressor m_compressor;
};

}  // namespace vnx::PDF
