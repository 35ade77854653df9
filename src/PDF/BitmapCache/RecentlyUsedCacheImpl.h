#pragma once

#include <deque>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Common/UString.h"
#include "PDF/BitmapCache/CachedBitmap.h"

namespace vnx::Platform {
class File;
}

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

/// One PNG picture for each of the documents that were used last, named after the document's path. One process has the
/// folder at a time. Any thread may call it.
class VNX_API RecentlyUsedCacheImpl {
public:
    /// Throws when disk caching is off, or another process has the folder.
    static RecentlyUsedCacheImpl& GetInstance();
    static bool Exists();

    /// Most users want the one instance.
    RecentlyUsedCacheImpl();
    /// Waits for the pictures that are being written.
    ~RecentlyUsedCacheImpl();

    /// Makes it the document used last; those that are too many lose their pictures.
    void Touch(const UString& path);
    /// Writes the BGRA picture of a listed document in the background.
    void Put(const UString& path, CachedBitmap bitmap);
    /// For the document used last: lists the new path too, with the same picture.
    void CopyEntry(const UString& old_path, const UString& new_path);
    void WriteListToDisk();

private:
    std::string GetPicturePath(const UString& key) const;
    void ReadList();
    void RemoveUnlisted();
    void MakeSpace();
    void WritePending();

    std::string m_folder;
    std::shared_ptr<Platform::File> mp_lock_file;

    std::recursive_mutex m_mutex;
    std::deque<UString> m_keys;                 ///< The one used last first.
    std::map<UString, CachedBitmap> m_pending;  ///< By key.
    bool m_is_writing = false;
    std::future<void> m_writer;
};

// These do nothing unless the instance exists, and never fail.

/// Under the document's file name, unless it needs a password.
VNX_API void PutCachedBitmap(const SDF::SDFDoc& doc, const CachedBitmap& bitmap);
VNX_API void CopyCachedBitmap(const UString& old_path, const UString& new_path);

}  // namespace vnx::PDF
