#include "PDF/BitmapCache/RecentlyUsedCacheImpl.h"

#include <algorithm>
#include <charconv>
#include <ranges>
#include <set>

#include "Common/ByteSpan.h"
#include "Common/PathKey.h"
#include "Common/ScopeExit.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/BitmapCache/CacheFolder.h"
#include "PDF/Image/PixelConversion.h"
#include "Platform/FileSystem.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_max_entries = 25;
constexpr uint64_t e_max_total_size = 150 << 20;
constexpr double e_max_share_of_disk = 0.05;
constexpr double e_picture_dpi = 96;
constexpr const char* e_record_name = "record.vnx";
constexpr const char* e_lock_name = "lock.vnx";
constexpr std::string_view e_record_signature = "JLF_42\n";

std::atomic<bool> has_instance = false;

template <class Work>
void IgnoringErrors(Work work) {
    try {
        work();
    } catch (const std::exception&) {  // a picture less is no failure of the caller's work
    }
}

/// Undoes `UString::ConvertToAscii`. A key has no backslash of its own.
UString DecodeKey(std::string_view text) {
    constexpr size_t e_escape_size = 6;
    UString key;
    while (!text.empty()) {
        uint16_t unit = static_cast<uint8_t>(text.front());
        const size_t size = unit == '\\' && text.size() >= e_escape_size ? e_escape_size : 1;
        if (size == e_escape_size)
            std::from_chars(&text[2], text.data() + size, unit, 16);
        key.PushBack(unit);
        text.remove_prefix(size);
    }
    return key;
}

std::string ReadWholeFile(const std::string& path) {
    const auto file = Platform::File::Open(path, Platform::File::e_read);
    std::vector<uint8_t> bytes(file ? file->GetSize() : 0);
    return Common::ToStdString(std::span(bytes).first(file ? file->ReadAt(0, bytes) : 0));
}

void WritePicture(const std::string& path, CachedBitmap& bitmap) {
    const size_t stride =
        ConvertInPlace(bitmap.data.data(), bitmap.width, bitmap.height, bitmap.stride, e_bgra_to_rgba);
    Filters::ExtBufInputFilter pixels(bitmap.data);
    Filters::FilterReader rows(pixels);
    Filters::StdFile file(UString::FromUtf8(path), Filters::StdFile::e_write_mode);
    Filters::FilterWriter out(file);
    Filters::PNG::PNGCompress(out, rows, bitmap.height, bitmap.width, static_cast<int32_t>(stride),
                              Filters::PNG::e_rgb_alpha, 8, nullptr, e_picture_dpi);
    file.Close();
}

}  // namespace

RecentlyUsedCacheImpl& RecentlyUsedCacheImpl::GetInstance() {
    try {
        VNX_CHECK(SDF::DocDefaults::disk_caching, "User disabled Disk Caching in Corvix");
        static RecentlyUsedCacheImpl instance;
        has_instance = true;
        return instance;
    } catch (const std::exception& error) {
        // Callers rely on this text, with its line feed: never mend it.
        VNX_THROW(std::string("Unable to create RecentlyUsedCache Singleton: \n") + error.what());
    }
}

bool RecentlyUsedCacheImpl::Exists() { return has_instance; }

RecentlyUsedCacheImpl::RecentlyUsedCacheImpl()
    : m_folder(MakeCacheFolder("recently_used_list") + '/'),
      mp_lock_file(Platform::File::Open(m_folder + e_lock_name, Platform::File::e_append)) {
    VNX_CHECK(mp_lock_file && mp_lock_file->TryLock(), "The folder is in use or can't be written");
    ReadList();
    RemoveUnlisted();
}

RecentlyUsedCacheImpl::~RecentlyUsedCacheImpl() {
    if (m_writer.valid())
        m_writer.wait();
}

void RecentlyUsedCacheImpl::Touch(const UString& path) {
    const UString key = Common::PathToCacheKey(path);
    const std::lock_guard lock(m_mutex);
    std::erase(m_keys, key);
    m_keys.push_front(key);
    MakeSpace();
    WriteListToDisk();
}

void RecentlyUsedCacheImpl::Put(const UString& path, CachedBitmap bitmap) {
    VNX_CHECK(bitmap.HasSoundSize() && !bitmap.is_compressed && bitmap.bytes_per_pixel == 4, "Bad image dimensions");
    const UString key = Common::PathToCacheKey(path);
    const std::lock_guard lock(m_mutex);
    if (std::ranges::count(m_keys, key) == 0)
        return;
    m_pending[key] = std::move(bitmap);
    if (!m_is_writing)
        m_writer = std::async(std::launch::async, &RecentlyUsedCacheImpl::WritePending, this);
    m_is_writing = true;
}

void RecentlyUsedCacheImpl::CopyEntry(const UString& old_path, const UString& new_path) {
    const UString old_key = Common::PathToCacheKey(old_path), new_key = Common::PathToCacheKey(new_path);
    const std::lock_guard lock(m_mutex);
    if (m_keys.empty() || m_keys.front() != old_key)
        return;
    if (new_key != old_key)
        Platform::CopyFile(GetPicturePath(old_key), GetPicturePath(new_key));
    Touch(new_path);
}

void RecentlyUsedCacheImpl::WriteListToDisk() {
    const std::lock_guard lock(m_mutex);
    try {
        Filters::WriteFileSafely(UString::FromUtf8(m_folder + e_record_name), [this](Filters::FilterWriter& out) {
            out.WriteString(e_record_signature);
            for (const UString& key : m_keys)
                out.WriteLine(key.ConvertToAscii(), '\n');
        });
    } catch (const Common::IOException&) {
        VNX_THROW_AS(Common::IOException, "Unable to write the record file to disk.");
    }
}

std::string RecentlyUsedCacheImpl::GetPicturePath(const UString& key) const {
    return m_folder + Common::ToPath(key) + ".png";
}

void RecentlyUsedCacheImpl::ReadList() {
    const std::string text = ReadWholeFile(m_folder + e_record_name);
    if (!text.starts_with(e_record_signature))
        return;
    for (const auto line : std::string_view(text).substr(e_record_signature.size()) | std::views::split('\n'))
        if (const UString key = DecodeKey({line.begin(), line.end()}); !key.Empty() && key.Find("/") < 0)
            m_keys.push_back(key);
}

void RecentlyUsedCacheImpl::RemoveUnlisted() {
    std::set<std::string> kept = {m_folder + e_record_name, m_folder + e_lock_name};
    for (const UString& key : m_keys)
        kept.insert(GetPicturePath(key));
    for (const std::string& name : Platform::ListFolder(m_folder))
        if (!kept.contains(m_folder + name))
            Platform::Remove(m_folder + name);
}

void RecentlyUsedCacheImpl::MakeSpace() {
    uint64_t total = 0;
    for (const UString& key : m_keys)
        total += GetSizeOfFile(GetPicturePath(key));
    const double allowed = std::min<double>(e_max_total_size, e_max_share_of_disk * GetAvailableSpace(m_folder));
    for (; !m_keys.empty() && (m_keys.size() > e_max_entries || total > allowed); m_keys.pop_back()) {
        const std::string picture = GetPicturePath(m_keys.back());
        total -= std::min(total, GetSizeOfFile(picture));
        Platform::Remove(picture);
    }
}

void RecentlyUsedCacheImpl::WritePending() {
    std::unique_lock lock(m_mutex);
    while (!m_pending.empty()) {
        auto next = m_pending.extract(m_pending.begin());
        IgnoringErrors([&] {
            const std::string picture = GetPicturePath(next.key()), draft = picture + "_tmp";
            lock.unlock();
            const Common::ScopeExit remove_draft([&] { Platform::Remove(draft); });
            WritePicture(draft, next.mapped());
            lock.lock();
            if (std::ranges::count(m_keys, next.key()) > 0)
                Platform::Rename(draft, picture);
        });
        if (!lock)
            lock.lock();
    }
    m_is_writing = false;
}

void PutCachedBitmap(const SDF::SDFDoc& doc, const CachedBitmap& bitmap) {
    if (RecentlyUsedCacheImpl::Exists() && !doc.GetFileName().Empty() && MayKeepPictures(doc))
        IgnoringErrors([&] { RecentlyUsedCacheImpl::GetInstance().Put(doc.GetFileName(), bitmap); });
}

void CopyCachedBitmap(const UString& old_path, const UString& new_path) {
    if (RecentlyUsedCacheImpl::Exists())
        IgnoringErrors([&] { RecentlyUsedCacheImpl::GetInstance().CopyEntry(old_path, new_path); });
}

}  // namespace vnx::PDF
