#include "SDF/ObjImporter.h"

#include "Filters/Filter.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/FileStream.h"
#include "SDF/Null.h"
#include "SDF/PrivateData.h"
#include "SDF/Security/StreamCrypt.h"

namespace vnx::SDF {
namespace {

void CheckReadable(const Obj& obj) {
    VNX_CHECK(!obj.GetDoc() || !obj.GetDoc()->GetImpl().IsLocked(),
              "The document is encrypted and has not been authorized");
}

ObjPtr ShallowCopy(const Obj& obj) {
    if (obj.IsIndirect())
        return std::make_unique<Null>();
    if (obj.IsArray()) {
        auto array = std::make_unique<Array>(obj.Size());
        for (const Obj* element : obj.Elements())
            array->PushBack(ShallowCopy(*element));
        return array;
    }
    if (obj.IsDict()) {
        auto dict = std::make_unique<Dict>();
        for (const auto [key, value] : obj.Entries())
            dict->Put(key->GetNameView(), ShallowCopy(*value));
        return dict;
    }
    return obj.Clone();
}

}  // namespace

Obj* ObjImporter::Import(const Obj* obj, bool deep_copy) {
    VNX_CHECK(obj, "A NULL pointer can't be imported");
    CheckReadable(*obj);
    if (!obj->GetDoc())
        return m_destination.GetImpl().AddObj(obj->Clone());
    return deep_copy ? ImportDeep(*const_cast<Obj*>(obj)) : ImportShallow(*obj->Resolve());
}

std::vector<Obj*> ObjImporter::ImportAll(std::span<Obj* const> objs) {
    for (const Obj* obj : objs)
        VNX_CHECK(obj, "A NULL pointer encountered in the object import list");
    for (const Obj* obj : objs) {
        VNX_CHECK(objs.back()->GetDoc(), "An import object does not belong to a document");
        VNX_CHECK(obj->GetDoc() == objs.back()->GetDoc(), "All import objects must belong to the same source document");
        CheckReadable(*obj);
    }

    std::vector<Obj*> copies;
    for (Obj* obj : objs)
        copies.push_back(ImportDeep(*obj));
    return copies;
}

Obj* ObjImporter::FindCopy(const Obj& obj) const {
    const auto copy = obj.IsIndirect() ? m_copies.find(obj.GetIndirect()) : m_copies.end();
    return copy != m_copies.end() ? copy->second : nullptr;
}

/// A stream with the same stored data, and as yet no entry but /Length. Data that can't be found is left out.
Obj* ObjImporter::CopyStreamData(const Obj& stream) {
    Obj* copy = nullptr;
    if (!SurviveDamage(stream, [&] { stream.GetRawStreamLength(); }))
        copy = FileStream::CreateIndirect(&m_destination);
    else if (m_shares_data)
        copy = FileStream::CreateSharing(m_destination, *stream.As<FileStream>());
    if (!copy)
        copy = FileStream::CreateIndirect(&m_destination, *stream.GetRawStream(true));
    m_streams.push_back(copy);
    return copy;
}

Obj* ObjImporter::ImportDeep(Obj& obj) {
    ObjPtr copy = CloneObj(nullptr, obj.IsStream() ? *obj.GetIndirect() : obj);
    VNX_CHECK(copy, "Obj is in both Import list and Skip list - cannot proceed.");
    Obj* record = m_destination.GetImpl().AddObj(std::move(copy));
    Finish(obj, *record);
    return record;
}

Obj* ObjImporter::ImportShallow(const Obj& direct) {
    if (!direct.IsStream())
        return m_destination.GetImpl().AddObj(ShallowCopy(direct));
    Obj* copy = CopyStreamData(direct);
    for (const auto [key, value] : direct.Entries())
        if (!key->IsName("Length"))
            copy->Put(key->GetNameView(), ShallowCopy(*value));
    Finish(direct, *copy);
    return copy;
}

ObjPtr ObjImporter::CloneObj(Obj* parent, Obj& obj) {
    if (m_skip && m_skip(parent, &obj))
        return obj.GetDoc() == &m_destination ? obj.Clone() : nullptr;
    if (obj.IsIndirect())
        return ObjPtr(CloneRecord(*obj.GetIndirect()));

    if (obj.IsArray()) {
        auto array = std::make_unique<Array>(obj.Size());
        for (Obj* element : obj.Elements())
            if (ObjPtr copy = CloneObj(&obj, *element))
                array->PushBack(std::move(copy));
        return array;
    }
    if (obj.IsDict()) {
        auto dict = std::make_unique<Dict>();
        CloneEntries(obj, *dict);
        return dict;
    }
    return obj.Clone();
}

Indirect* ObjImporter::CloneRecord(Indirect& source) {
    Indirect*& copy = m_copies[&source];
    if (!copy) {
        copy = (source.IsStream() ? CopyStreamData(source) : Null::CreateIndirect(&m_destination))->GetIndirect();
        if (!source.IsFree() && !source.IsNull())
            m_pending.push_back(&source);
    }
    return copy;
}

void ObjImporter::CloneEntries(Obj& source, Obj& copy) {
    for (const auto [key, value] : source.Entries()) {
        if (source.IsStream() && key->IsName("Length"))
            continue;
        if (ObjPtr value_copy = CloneObj(&source, *value)) {
            if (key->IsName("Metadata") && value_copy->IsIndirect())
                m_metadata.insert(value_copy.get());
            copy.Put(key->GetNameView(), std::move(value_copy));
        }
    }
}

void ObjImporter::Finish(const Obj& source, const Obj& copy) {
    CompletePending();
    const SecurityHandler* const handler = m_destination.GetImpl().GetSecurityHandler();
    const bool has_open_metadata = handler && !handler->EncryptsMetadata();
    if (has_open_metadata && source.FindName("Type") == "Metadata" &&
        FindMetadata(source.GetDoc()->GetImpl()).contains(source.GetIndirect()))
        m_metadata.insert(&copy);  // the program is about to put it under such an entry again

    for (Obj* stream : std::exchange(m_streams, {})) {  // only now, since lists of filters may be objects of their own
        RemoveCryptFilters(*stream);
        const std::string_view type = stream->FindName("Type");
        if (type == "XRef" || (type == "Metadata" && has_open_metadata && !m_metadata.contains(stream)))
            stream->Erase("Type");
    }
}

void ObjImporter::CompletePending() {
    while (!m_pending.empty()) {
        Indirect& copy = *m_copies[m_pending.back()];
        Obj& source = *m_pending.back()->Resolve();
        m_pending.pop_back();

        // Where only the object behind a reference is skipped, a stream keeps its data and anything else stays null.
        if (!source.IsStream()) {
            if (ObjPtr content = CloneObj(nullptr, source))
                copy.SetObj(std::move(content));
            if (copy.IsDict() && copy.FindObj("_Subst"))
                ListPrivateFont(copy);  // its source would have been finished at the next save, too
        } else if (!m_skip || !m_skip(nullptr, &source)) {
            CloneEntries(source, copy);
        }
    }
}

}  // namespace vnx::SDF
