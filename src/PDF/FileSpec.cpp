#include "PDF/FileSpec.h"

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/FlateEncode.h"
#include "Filters/StdFile.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/Utility/Entries.h"
#include "Platform/FileSystem.h"
#include "SDF/FileStream.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

Obj* FindFirstOf(const Obj* dict, std::initializer_list<const char*> keys) {
    for (const char* key : keys)
        if (Obj* value = FindEntry(dict, key))
            return value;
    return nullptr;
}

std::string GetLastComponent(const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); }

/// Where a file may be written whose name a document has chosen; empty when nowhere.
std::string ToSafeName(const std::string& path) {
    const std::string name = GetLastComponent(path);
    const bool is_safe = !name.starts_with('.') && !Platform::IsLink(name) && !Platform::Exists(name);
    return is_safe ? name : std::string();
}

Obj* CreateDict(SDF::SDFDoc& doc, std::string_view file) {
    Obj* dict = doc.CreateIndirectDict();
    dict->PutName("Type", "Filespec");
    dict->PutString("F", file);
    return dict;
}

}  // namespace

Obj* FindEmbeddedStream(const Obj* spec) {
    const Obj* files = FindEntry(spec, "EF", Obj::e_dict);
    if (!files || files->Size() == 0)
        return nullptr;
    Obj* stream = FindFirstOf(files, {"DOS", "F"});
    return stream ? stream : files->DictBegin().Value();
}

FileSpec FileSpec::Create(SDF::SDFDoc& doc, const UString& path, bool embed) {
    Obj* stream = nullptr;
    if (embed) {
        Filters::StdFile file(path);
        stream = SDF::FileStream::CreateIndirect(&doc, file, std::make_unique<Filters::FlateEncode>(nullptr));
    }
    const std::string name = embed ? GetLastComponent(path.ConvertToUtf8()) : path.ConvertToUtf8();
    Obj* dict = CreateDict(doc, name);
    dict->PutText("UF", UString::FromUtf8(name));
    if (stream)
        dict->PutDict("EF")->Put("F", stream);
    return FileSpec(dict);
}

FileSpec FileSpec::CreateURL(SDF::SDFDoc& doc, std::string_view url) {
    Obj* dict = CreateDict(doc, url);
    dict->PutName("FS", "URL");
    return FileSpec(dict);
}

bool FileSpec::IsValid() const { return mp_obj && !mp_obj->IsNull(); }

UString FileSpec::GetFilePath() const {
    VNX_CHECK(mp_obj, "Bad file specification");
    if (!mp_obj->IsDict())
        return TextOf(mp_obj);
    return TextOf(FindFirstOf(mp_obj, {"UF", "DOS", "F"}));
}

void FileSpec::SetDesc(const UString& desc) {
    if (mp_obj)
        mp_obj->PutText("Desc", desc);
}

std::unique_ptr<Filters::Filter> FileSpec::GetFileData(bool raw) const {
    VNX_CHECK(mp_obj, "Bad file specification");
    if (const Obj* stream = FindEmbeddedStream(mp_obj))
        return raw ? stream->GetRawStream(false) : stream->GetDecodedStream();
    return nullptr;
}

bool FileSpec::Export(const UString& save_as) const {
    const std::unique_ptr<Filters::Filter> data = GetFileData();
    try {
        const std::string target =
            save_as.Empty() ? ToSafeName(GetFilePath().ConvertToUtf8()) : save_as.ConvertToUtf8();
        if (!data || target.empty())
            return false;
        Filters::FilterReader reader(*data);
        Filters::WriteFileSafely(UString::FromUtf8(target),
                                 [&](Filters::FilterWriter& out) { out.WriteFilter(reader); });
        return true;
    } catch (const Common::Exception&) {
        return false;
    }
}

}  // namespace vnx::PDF
