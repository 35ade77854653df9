#pragma once

namespace vnx::SDF {

class DocImpl;
class Obj;

// What a document shows for things that its file lacks. Each is made once; readers may call these.

/// Helvetica.
Obj* GetDefaultFont(DocImpl& doc);
/// A blank page.
Obj* GetPlaceholderPage(DocImpl& doc);

}  // namespace vnx::SDF
