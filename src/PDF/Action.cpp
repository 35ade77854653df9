#include "PDF/Action.h"

#include <set>

#include "Common/Exception.h"
#include "Common/RequireText.h"
#include "Filters/FilterReader.h"
#include "Filters/StdFile.h"
#include "PDF/Annot.h"
#include "PDF/FileSpec.h"
#include "PDF/Forms/AcroForms.h"
#include "PDF/ModelHooks.h"
#include "PDF/OCG/Context.h"
#include "PDF/Utility/Entries.h"
#include "Platform/FileSystem.h"
#include "SDF/NameTree.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF {

using SDF::Obj;
using SDF::SDFDoc;

namespace {

constexpr const char* type_names[] = {
    "GoTo",        "GoToR",     "GoToE", "Launch",     "Thread",           "URI",        "Sound",
    "Movie",       "Hide",      "Named", "SubmitForm", "ResetForm",        "ImportData", "JavaScript",
    "SetOCGState", "Rendition", "Trans", "GoTo3DView", "RichMediaExecute",
};

SDFDoc& GetDocOf(const Obj* obj) {
    VNX_CHECK(obj && obj->GetDoc(), "Operation on invalid object");
    return *obj->GetDoc();
}

/// The embedded data, else that of the file at its path.
std::vector<uint8_t> ReadFile(const FileSpec& file) {
    if (const auto data = file.GetFileData())
        return Filters::ReadAll(*data);
    const std::string path = file.GetFilePath().ConvertToUtf8();
    VNX_CHECK(Platform::IsRegularFile(path), path + ": Unable to open file");  // a pipe would keep us waiting for ever
    Filters::StdFile external(file.GetFilePath());
    return Filters::ReadAll(external);
}

Obj* CreateDict(SDFDoc& doc, Action::Type type) {
    Obj* dict = doc.CreateIndirectDict();
    dict->PutName("S", type_names[type]);
    return dict;
}

/// An action with one entry, in the document of its value.
Action CreateWith(Action::Type type, const char* key, const Obj* value) {
    CheckExists(value);
    Obj* dict = CreateDict(GetDocOf(value), type);
    dict->Put(key, SDF::Identity(value));
    return Action(dict);
}

Action CreateWithString(SDFDoc& doc, Action::Type type, const char* key, std::string_view bytes) {
    Obj* dict = CreateDict(doc, type);
    dict->PutString(key, bytes);
    return Action(dict);
}

/// Null for the kinds of action that list no fields.
const char* GetFieldListKey(Action::Type type) {
    if (type == Action::e_Hide)
        return "T";
    return type == Action::e_SubmitForm || type == Action::e_ResetForm ? "Fields" : nullptr;
}

template <class Text>
void AppendIndices(std::vector<int>& indices, const Text& name, const std::vector<Text>& names) {
    if (const auto found = std::ranges::find(names, name); found != names.end())
        indices.push_back(static_cast<int>(found - names.begin()));
}

uint32_t WithBit(uint32_t flags, unsigned bit, bool value) {
    const uint32_t mask = 1u << (bit % 32);
    return value ? flags | mask : flags & ~mask;
}

}  // namespace

Action Action::CreateGoto(const Destination& dest) { return CreateWith(e_GoTo, "D", dest.GetExplicitDestObj()); }

Action Action::CreateGoto(std::string_view key, const Destination& dest) {
    CheckExists(dest.GetSDFObj());
    SDFDoc& doc = GetDocOf(dest.GetExplicitDestObj());
    SDF::NameTree dests = SDF::NameTree::Create(doc, "Dests");
    VNX_CHECK(dests.IsValid(), "Corrupt NameTree");
    dests.Put(key, dest.GetSDFObj());
    return CreateWithString(doc, e_GoTo, "D", key);
}

Action Action::CreateGotoRemote(const FileSpec& file, int page_num) {
    const Action action = CreateWith(e_GoToR, "F", file.GetSDFObj());
    Obj* dest = action.mp_obj->PutArray("D");
    dest->PushBackNumber(page_num);
    dest->PushBackName("Fit");
    return action;
}

Action Action::CreateGotoRemote(const FileSpec& file, int page_num, bool new_window) {
    const Action action = CreateGotoRemote(file, page_num);
    action.mp_obj->PutBool("NewWindow", new_window);
    return action;
}

Action Action::CreateURI(SDFDoc& doc, std::string_view uri) { return CreateWithString(doc, e_URI, "URI", uri); }
Action Action::CreateSubmitForm(const FileSpec& url) { return CreateWith(e_SubmitForm, "F", url.GetSDFObj()); }
Action Action::CreateResetForm(SDFDoc& doc) { return Action(CreateDict(doc, e_ResetForm)); }

Action Action::CreateLaunch(SDFDoc& doc, const UString& path) {
    return CreateWith(e_Launch, "F", FileSpec::Create(doc, path, false).GetSDFObj());
}

Action Action::CreateImportData(SDFDoc& doc, const UString& path) {
    return CreateWith(e_ImportData, "F", FileSpec::Create(doc, path, false).GetSDFObj());
}

Action Action::CreateHideField(SDFDoc& doc, const std::vector<UString>& field_list) {
    Action action(CreateDict(doc, e_Hide));
    action.SetFieldList(field_list);
    return action;
}

Action Action::CreateHideField(SDFDoc& doc, const std::vector<std::string>& field_list) {
    Action action(CreateDict(doc, e_Hide));
    action.SetFieldList(field_list);
    return action;
}

Action Action::CreateJavaScript(SDFDoc& doc, const UString& script) {
    return CreateWithString(doc, e_JavaScript, "JS", script.ConvertToPDFText());
}

Action Action::CreateJavaScript(SDFDoc& doc, const char* script) {
    return CreateJavaScript(doc, Common::DecodeText(script));
}

bool Action::IsValid() const { return mp_obj && !mp_obj->IsNull(); }

Action::Type Action::GetType() const {
    VNX_CHECK(mp_obj, "Invalid Action");
    return mp_obj->IsDict() ? EnumOfName(mp_obj->FindObj("S"), type_names, e_Unknown) : e_GoTo;
}

Destination Action::GetDest() const {
    if (!IsDict(mp_obj))
        return Destination(mp_obj);
    return Destination(GetType() == e_GoTo ? mp_obj->FindObj("D") : nullptr);
}

Obj* Action::GetNext() const { return FindEntry(mp_obj, "Next"); }

// Flags and field lists of the form actions

bool Action::GetFormActionFlag(FormActionFlag flag) const {
    return mp_obj && (mp_obj->FindInt("Flags") & WithBit(0, flag, true));
}

void Action::SetFormActionFlag(FormActionFlag flag, bool value) {
    VNX_CHECK(mp_obj, "Invalid Action");
    mp_obj->PutNumber("Flags", WithBit(mp_obj->FindInt("Flags"), flag, value));
}

bool Action::GetFieldList(std::vector<UString>& field_list) const {
    const char* key = GetFieldListKey(GetType());
    Obj* const list = key ? mp_obj->FindObj(key) : nullptr;
    for (Obj* entry : OneOrMany(list)) {
        if (entry->IsString())
            field_list.push_back(entry->GetAsPDFText());
        else if (entry->IsDict() && (GetType() != e_Hide || Field(entry).IsValid()))
            field_list.push_back(Field(entry).GetName());
    }
    return list != nullptr;
}

bool Action::GetFieldIndices(std::vector<int>& indices, const std::vector<UString>& names) const {
    std::vector<UString> listed;
    const bool has_list = GetFieldList(listed);
    for (const UString& name : listed)
        AppendIndices(indices, name, names);
    return has_list;
}

bool Action::GetFieldIndices(std::vector<int>& indices, const std::vector<std::string>& names) const {
    std::vector<UString> listed;
    const bool has_list = GetFieldList(listed);
    for (const UString& name : listed)
        AppendIndices(indices, name.ConvertToAscii(), names);
    return has_list;
}

void Action::SetFieldList(const std::vector<UString>& field_list) {
    std::vector<std::string> encoded;
    for (const UString& name : field_list)
        encoded.push_back(name.ConvertToPDFText());
    SetFieldList(encoded);
}

void Action::SetFieldList(const std::vector<std::string>& field_list) {
    const char* key = GetFieldListKey(GetType());
    if (!key)
        return;
    if (!mp_obj->FindObj(key))
        mp_obj->Erase("Fields");
    Obj* list = mp_obj->PutArray(key);
    for (const std::string& name : field_list)
        list->PushBackString(name);
}

// Execution

void Action::Execute(OCG::Context* layers) const {
    const Type type = GetType();
    SDF::SDFDoc* doc = mp_obj->GetDoc();
    if (!doc)
        return;
    if (type == e_Hide) {
        HideAnnots();
    } else if (type == e_ResetForm) {
        ResetForm();
    } else if (type == e_SetOCGState && layers) {
        SwitchLayers(*layers);
    } else if (type == e_ImportData) {
        ModelHooks::import_form_data(*doc, ReadFile(FileSpec(mp_obj->GetValue("F"))));
    }
}

void Action::HideAnnots() const {
    const bool is_hidden = mp_obj->FindBool("H", true);
    Obj* const targets = mp_obj->FindObj("T");
    for (Obj* target : OneOrMany(targets)) {
        if (target->IsDict()) {
            Annot(target).SetFlag(Annot::e_hidden, is_hidden);
        } else if (target->IsString()) {
            const FieldIterator field = acroforms::FieldFind(*mp_obj->GetDoc(), target->GetAsPDFText());
            if (field == FieldIterator())
                continue;  // it was removed
            for (Obj* widget : field->GetWidgets())
                if (Annot(widget).GetType() != Annot::e_Unknown)
                    Annot(widget).SetFlag(Annot::e_hidden, is_hidden);
        }
    }
}

void Action::ResetForm() const {
    std::vector<UString> list;
    GetFieldList(list);
    const std::set<UString> listed(list.begin(), list.end());
    const bool list_excludes = mp_obj->FindNumber("Flags") > 0.1;

    for (Field& field : acroforms::GetDistinctFields(*mp_obj->GetDoc())) {
        const bool has_answer = field.IsValid() && !field.IsSignature();  // emptied groups are no fields
        if (!has_answer || (!listed.empty() && acroforms::IsListed(listed, field.GetName()) == list_excludes))
            continue;
        field.SetValue(field.GetDefaultValue());
        field.RefreshAppearance();
    }
}

void Action::SwitchLayers(OCG::Context& layers) const {
    std::string_view change;
    for (Obj* entry : FindElements(mp_obj, "State")) {
        if (entry->IsName()) {
            change = entry->GetNameView();
            if (change != "ON" && change != "OFF" && change != "Toggle")
                return;
        } else if (const OCG::Group group(entry); !change.empty()) {
            layers.SetState(group, change == "Toggle" ? !layers.GetState(group) : change == "ON");
        }
    }
}

}  // namespace vnx::PDF
