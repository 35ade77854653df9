#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "DotNet/Calls.h"
#include "FDF/FDFDoc.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"
#include "SDF/ObjSet.h"

/// What members of C# do beyond passing a call on, for objects and form data.
namespace vnx::DotNet {

inline SDF::SDFDoc& GetDocOf(const SDF::Obj& obj) {
    VNX_CHECK(obj.GetDoc(), "The object belongs to no document");
    return *obj.GetDoc();
}

/// Each is followed by a zero.
inline UString JoinDamageNotes(const SDF::SDFDoc& doc) {
    UString joined;
    for (const SDF::DamageNote& note : SDF::GetDamageNotes(doc))
        joined += UString(note.ToString().c_str()) + UString(u"\0", 1);
    return joined;
}

/// The document keeps the bytes until it is saved again.
inline Data SaveToMemory(SDF::SDFDoc& doc, unsigned flags, const std::string& header) {
    const char* bytes = nullptr;
    size_t size = 0;
    doc.Save(bytes, size, flags, nullptr, header.empty() ? nullptr : header.c_str());
    return LendMemory(bytes, static_cast<int64_t>(size));
}

/// What an object of an `ObjSet` loses stays with the set, since C# may still show it. Null: the object has a document,
/// which sees to that itself.
inline SDF::ObjSet* FindSet(const Ref& ref, const SDF::Obj& obj) {
    auto* tool = obj.GetDoc() ? nullptr : dynamic_cast<Tool<SDF::ObjSet>*>(ref.token->holder.get());
    return tool ? static_cast<SDF::ObjSet*>(tool->GetObject()) : nullptr;
}
inline SDF::Obj* MakeRoom(const Ref& ref, SDF::Obj* dict, std::string_view key) {
    if (SDF::ObjSet* set = FindSet(ref, *dict); set && dict->HasDict() && dict->HasKey(key))
        set->Keep(dict->Take(key));
    return dict;
}
inline void EraseAt(const Ref& ref, SDF::Obj* array, int pos) {
    if (SDF::ObjSet* set = FindSet(ref, *array))
        set->Keep(array->TakeAt(pos));
    else
        array->EraseAt(pos);
}

inline std::string_view GetChars(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// Owns form data, as `Document` owns a PDF document.
class FormData final : public Holder {
public:
    explicit FormData(std::unique_ptr<FDF::FDFDoc> doc) : mp_doc(std::move(doc)) {
        mp_doc->GetSDFDoc().GetImpl().KeepAllRemoved();
    }
    void* GetObject() override { return mp_doc.get(); }
    bool LetGo() override { return false; }

private:
    const std::unique_ptr<FDF::FDFDoc> mp_doc;
};

template <class... Arguments>
std::unique_ptr<Holder> MakeFormData(Arguments&&... arguments) {
    return std::make_unique<FormData>(std::make_unique<FDF::FDFDoc>(std::forward<Arguments>(arguments)...));
}

inline std::unique_ptr<Holder> ReadFormData(const UString& source, bool is_xfdf) {
    return is_xfdf ? std::make_unique<FormData>(FDF::FDFDoc::CreateFromXFDF(source)) : MakeFormData(source);
}

/// `form` is the dictionary that lists the fields, or the list itself.
inline FDF::FDFField MakeField(SDF::Obj* node, SDF::Obj* form) {
    return FDF::FDFField(node, form->IsDict() ? form->FindArray("Fields") : form);
}

struct FDFFieldWalk {
    FDF::FDFFieldIterator current;

    bool operator==(const FDFFieldWalk& other) const { return current.equal(other.current); }
    bool HasNext() const { return !current.equal({}); }
    FDF::FDFField GetField() const { return HasNext() ? current.dereference() : FDF::FDFField(); }
};

}  // namespace vnx::DotNet
