#include "FontSupport/FreeTypeLibrary.h"

#include <freetype/freetype.h>
#include <freetype/ftmodapi.h>

#include <cstdlib>

#include "Common/Damage.h"
#include "Common/Limits.h"
#include "Common/MemoryWatch.h"
#include "FontSupport/CompositeGlyphs.h"
#include "FontSupport/FontCommon.h"
#include "FontSupport/FreeTypeException.h"
#include "FontSupport/FreeTypeFace.h"
#include "Platform/File.h"
#include "Platform/SystemCall.h"

namespace vnx::FT {
namespace {

constinit FT_MemoryRec_ heap = {
    .user = nullptr,
    .alloc = [](FT_Memory, long size) { return std::malloc(size); },
    .free = [](FT_Memory, void* block) { std::free(block); },
    .realloc = [](FT_Memory, long, long new_size, void* block) { return std::realloc(block, new_size); },
};

FT_Face OpenProgram(FT_Library library, Common::ByteSpan program, long index) {
    const Common::MemoryWatch memory;
    FT_Face face = nullptr;
    const FT_Error error = FT_New_Memory_Face(library, program.data(), program.size(), index, &face);
    if (memory.WasRefused()) {
        FT_Done_Face(face);
        throw std::bad_alloc();
    }
    if (error)
        throw FreeTypeException("Error loading font file ", error);
    return face;
}

}  // namespace

void FaceCloser::operator()(FT_Face face) const { library->DoneFace(face); }

FreeTypeLibrary::FreeTypeLibrary() {
    const Common::MemoryWatch memory;
    const FT_Error error = FT_New_Library(&heap, &mp_library);
    if (!error)
        FT_Add_Default_Modules(mp_library);
    if (memory.WasRefused()) {
        FT_Done_Library(mp_library);
        throw std::bad_alloc();
    }
    if (error)  // Callers rely on this text: never mend it.
        throw FreeTypeException("Freetype Library Inititialization Failed: ", error);
}

FreeTypeLibrary::~FreeTypeLibrary() {
    m_faces.clear();
    FT_Done_Library(mp_library);
}

FreeTypeLibrary& FreeTypeLibrary::GetShared() {
    // Never deleted: a host's static objects may hold documents, and those faces.
    static FreeTypeLibrary* const library = new FreeTypeLibrary;
    return *library;
}

FacePtr FreeTypeLibrary::OpenFace(Common::ByteSpan program, long index) {
    const std::lock_guard lock(m_mutex);
    FT_Face face = OpenProgram(mp_library, program, index);
    std::vector<uint8_t> mended = EmptyEndlessGlyphs(face);
    if (mended.empty())
        return FacePtr(face, {this});

    FT_Done_Face(face);
    face = OpenProgram(mp_library, mended, index);
    m_programs[face] = std::move(mended);
    return FacePtr(face, {this});
}

FacePtr FreeTypeLibrary::OpenFileFace(const std::string& path, long index) try {
    const std::lock_guard lock(m_mutex);
    FT_Face face = nullptr;
    if (FT_New_Face(mp_library, path.c_str(), index, &face) == 0)
        return FacePtr(face, {this});

    // It doesn't tell a want of descriptors or memory from a file without a font.
    const auto file = Platform::File::Open(path, Platform::File::e_read);
    if (!file)
        Platform::CheckExhaustion(path);
    if (!file || static_cast<uint64_t>(file->GetSize()) > Common::Limits::e_max_font_bytes)
        return nullptr;
    std::vector<uint8_t> program(file->GetSize());
    program.resize(file->ReadAt(0, program));
    if (!Common::SurviveDamage([&] { face = OpenProgram(mp_library, program, index); }))
        return nullptr;
    m_programs[face] = std::move(program);
    return FacePtr(face, {this});
} catch (const std::bad_alloc&) {
    VNX_THROW_AS(Common::IOException, "There is not enough memory for the font " + path);
}

void FreeTypeLibrary::DoneFace(FT_Face face) {
    const std::lock_guard lock(m_mutex);
    FT_Done_Face(face);
    m_programs.erase(face);
}

FreeTypeFace* FreeTypeLibrary::GetMemoryFace(Common::ByteSpan program, const std::string& key) {
    auto& face = m_faces[{key, 0}];
    if (!face)
        face = std::make_unique<FreeTypeFace>(*this, program);
    return face.get();
}

FreeTypeFace* FreeTypeLibrary::LoadFileFace(const std::string& path, const std::string& key, long index) {
    const FaceSource source{path, index};
    auto& face = m_faces[source];
    if (!face)
        face = std::make_unique<FreeTypeFace>(*this, LoadFontFile(path), index);
    m_paths[key] = source;
    face->SetCharSize(FreeTypeFace::e_initial_size, FreeTypeFace::e_initial_size);
    return face.get();
}

FreeTypeFace* FreeTypeLibrary::FindFace(const std::string& key) {
    const auto known = m_paths.find(key);
    return known == m_paths.end() ? nullptr : LoadFileFace(known->second.first, key, known->second.second);
}

FreeTypeLibrary::FontData FreeTypeLibrary::LoadFontFile(const std::string& path) {
    FontData data = m_buffers[path].lock();
    if (!data) {
        data = std::make_shared<std::vector<uint8_t>>(FontSupport::ReadFontFile(path));
        m_buffers[path] = data;
    }
    return data;
}

}  // namespace vnx::FT
