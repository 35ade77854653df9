#pragma once

#include <optional>
#include <set>
#include <string_view>
#include <vector>

#include "PDF/Field.h"
#include "PDF/FieldIterator.h"

namespace vnx::SDF {
class SDFDoc;
}

/// The tree of a document's form fields: finding, and creating under the rules that keep names unique.
namespace vnx::PDF::acroforms {

/// Null for a document without a form.
VNX_API SDF::Obj* GetAcroForm(const SDF::SDFDoc& doc);
/// The array of top-level fields. A document without a form gets one.
VNX_API SDF::Obj* GetOrCreateFields(SDF::SDFDoc& doc);

/// Whether the form consists of XFA, its questions and answers included: the pages only ask the reader to wait.
VNX_API bool IsXFAOnly(const SDF::SDFDoc& doc);
/// Once the field's value has changed. Elsewhere XFA repeats the values, and programs that know it show the old ones.
void DropOutdatedXFA(const Field& field);

/// Whether the value of a signature field is a signature, and not just the place for one that a save will make.
bool IsSignature(const SDF::Obj* value);
/// Whether somebody has signed the document, so that a save which writes the file anew breaks a signature.
VNX_API bool IsSigned(const SDF::SDFDoc& doc);

/// In lists that `FieldCreate` made: the size of letters that was chosen for their options, 0 until they are drawn.
inline constexpr const char* e_list_size_key = "_corvix_list_size";

/// An entry of the form that the field belongs to. The second looks at the field and its ancestors first.
SDF::Obj* FindInForm(const Field& field, SDF::DictKey key);
SDF::Obj* FindInFieldOrForm(const Field& field, SDF::DictKey key);

FieldIterator FieldBegin(const SDF::SDFDoc& doc);
FieldIterator FieldFind(const SDF::SDFDoc& doc, const UString& field_name);

/// The value on `node` or on its nearest ancestor that has one; `node` then becomes that dictionary.
SDF::Obj* FindInheritableAttribute(SDF::Obj*& node, SDF::DictKey key);

/// The nearest dictionary at or above `node` that has a name of its own; `node` itself when none has.
VNX_API SDF::Obj* FindTerminalNode(SDF::Obj* node);

/// Whether no node below it has a name: what lies below are then its widgets. Not so for a group that was emptied.
bool IsTerminalFieldNode(SDF::Obj* node);

/// The dictionaries below `node` in document order, each once. With `below_names` false, none below a named one.
std::vector<SDF::Obj*> GetDescendants(SDF::Obj* node, bool below_names = true);

/// The deepest node below the array `fields` that a dotted name leads to, or null; `name` keeps what is left over.
/// It goes by /Kids alone, so it serves FDF documents too.
SDF::Obj* FindFieldPrefix(SDF::Obj* fields, std::u16string_view& name);

/// Stands on the first leaf below the array `fields` that the name leads to, or at the end. It, too, goes by /Kids
/// alone.
FieldTreeWalk FindLeaf(SDF::Obj* fields, const UString& name);

/// The field or group that a node of the field tree belongs to. Some programs name a page or the page tree in its
/// place: what belongs into a field would become pages there.
SDF::Obj* FindParent(const SDF::Obj* node);
/// The array that a node of the field tree stands in, or should. It may be missing.
SDF::Obj* GetSiblings(const SDF::Obj* node);
/// Where a field stands among its siblings.
std::optional<size_t> FindPlace(const SDF::Obj* siblings, const SDF::Obj* field);

/// Whether one of the names is the field's, or that of a group which the field is in.
bool IsListed(const std::set<UString>& names, const UString& field_name);

/// "a.b.c" gives "a" and leaves "b.c".
std::u16string_view TakePartialName(std::u16string_view& name);

/// Creates the field, or adds a widget to the field that has the name already, and returns the new node.
Field InteractiveFieldCreate(SDF::SDFDoc& doc, const UString& field_name, Field::Type type);
/// Gives a field of the form one more widget. One that has none yet becomes its own.
SDF::Obj* AddWidget(SDF::Obj* field);

/// Other programs calculate only the fields that the form lists. One that isn't there yet comes last.
VNX_API void EnterCalculation(SDF::Obj* field);

/// One handle for each field, however many widgets it has. Where a text shares its name with signatures, the handle is
/// on the text.
std::vector<Field> GetDistinctFields(const SDF::SDFDoc& doc);

/// Of a check box or radio button; "Yes" when neither its appearances name one nor `NameNewButton` did.
VNX_API std::string_view GetOnStateName(const SDF::Obj* widget);

/// Once for each field, however many widgets it has.
void RefreshFieldAppearances(SDF::SDFDoc& doc);

}  // namespace vnx::PDF::acroforms
