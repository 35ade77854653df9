#pragma once

#include "SDF/Obj.h"

// The catalog's private dictionary, where work for the next save is recorded.
namespace vnx::SDF {

inline constexpr std::string_view e_private_dict_key = "__corvix_private";

/// The fonts waiting for the next save. Both calls create the dictionaries on the way to them.
Obj* FindPrivateFontEntry(SDFDoc* doc, DictKey key);
void PutPrivateFontEntry(SDFDoc* doc, DictKey key, const Obj* value);
/// Lists an indirect font unless it is listed already.
void ListPrivateFont(const Obj& font);

}  // namespace vnx::SDF
