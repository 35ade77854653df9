#pragma once

#include <unordered_map>

namespace vnx::SDF {

class DocImpl;
class Obj;

// What a document shows for things that its file lacks. Each is made once; readers may call these.

/// Helvetica.
Obj* GetDefaultFont(DocImpl& doc);
/// A blank page in place of `gap`, a kid of the page tree that is none.
Obj* GetPlaceholderPage(DocImpl& doc, const Obj& gap);
/// Those that somebody has drawn or written on, by their gaps.
std::unordered_map<const Obj*, Obj*> GetChangedPlaceholders(DocImpl& doc);

}  // namespace vnx::SDF
