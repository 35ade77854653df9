#pragma once

#include <cstddef>
#include <span>

#include "SDF/Obj.h"

/// How the nodes of a page tree are read.
namespace vnx::PDF::PageTree {

/// The entries that a page takes from the nodes above it.
inline constexpr const char* e_inheritable_keys[] = {"MediaBox", "Resources", "Rotate", "CropBox"};

/// In the first stream of a scaled page's content: the factor by which it scales.
inline constexpr const char* e_scale_key = "__gelvane_xform";

/// On a page that stands in for one which is still being downloaded.
inline constexpr const char* e_placeholder_key = "GelvaneDummy";

/// Whether the dictionary is a page and not an inner node.
bool IsPageNode(const SDF::Obj* node);

/// Empty for a node without an array of kids.
std::span<SDF::Obj* const> GetKids(SDF::Obj* node);

/// In place of a kid that is missing or no dictionary stands a blank page, so that the other pages keep their numbers.
SDF::Obj* GetKid(SDF::Obj* node, size_t index);

/// How many pages the node itself claims to have. Many are wrong.
int GetOwnCount(SDF::Obj* node, int fallback);

/// How many pages there are.
int GetPageCount(SDF::Obj* root);

/// The first page that the nodes lead to, whatever they count; null if there is none.
SDF::Obj* FindFirstPage(SDF::Obj* node);

/// Copies onto the page what it inherits, so that it looks the same wherever it is put.
void MakeSelfContained(SDF::Obj* page);

}  // namespace vnx::PDF::PageTree
