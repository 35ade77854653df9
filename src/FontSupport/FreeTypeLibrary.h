#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Common/ByteSpan.h"
#include "FontSupport/FacePtr.h"

struct FT_LibraryRec_;

namespace vnx::FT {

class FreeTypeFace;

/// An instance of FreeType. Any thread may open and close faces; the face cache is for a library that one thread owns.
/// Failures are `FreeTypeException`s.
class FreeTypeLibrary {
public:
    using FontData = std::shared_ptr<const std::vector<uint8_t>>;

    FreeTypeLibrary();
    ~FreeTypeLibrary();

    /// The one that the fonts of all documents are opened on.
    static FreeTypeLibrary& GetShared();

    FT_LibraryRec_* GetHandle() const { return mp_library; }

    /// `program` is not copied, and must outlive the face. A glyph with more than a thousand parts is empty.
    FacePtr OpenFace(Common::ByteSpan program, long index = 0);
    /// Null when the file holds no such face. Index -1 gives a face that only tells how many there are.
    FacePtr OpenFileFace(const std::string& path, long index);
    void DoneFace(FT_FaceRec_* face);

    // The cache. Its faces live as long as the library.

    /// The face cached under `key`, else a new one over `program`, which must outlive the library.
    FreeTypeFace* GetMemoryFace(Common::ByteSpan program, const std::string& key);
    /// Member `index` of a file, opened once however many keys lead to it. Its size is reset: set it afterwards.
    FreeTypeFace* LoadFileFace(const std::string& path, const std::string& key, long index = 0);
    /// `LoadFileFace` of the file that last answered `key`, or null.
    FreeTypeFace* FindFace(const std::string& key);
    /// The bytes of a file, read once for as long as anybody holds them.
    FontData LoadFontFile(const std::string& path);

private:
    using FaceSource = std::pair<std::string, long>;  // a path and an index, or the key of a face in memory

    FT_LibraryRec_* mp_library = nullptr;
    std::mutex m_mutex;                                       // held to open and close faces
    std::map<FT_FaceRec_*, std::vector<uint8_t>> m_programs;  // those that no caller keeps
    std::map<FaceSource, std::unique_ptr<FreeTypeFace>> m_faces;
    std::map<std::string, FontData::weak_type> m_buffers;
    std::map<std::string, FaceSource> m_paths;
};

}  // namespace vnx::FT
