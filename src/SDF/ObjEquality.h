#pragma once

#include <cstdint>

#include "SDF/Obj.h"

namespace vnx::SDF {

/// What `Obj::IsEqualValue` does, for those who compare many objects that may all lead to the same ones. Each object
/// and each KB of data that it looks at takes one of `budget`; values that need more than is left count as different.
/// So do those that hold two objects of which `is_unique` says that they aren't the same, however equal they look.
bool HaveEqualValue(const Obj& left, const Obj& right, uint64_t& budget, bool (*is_unique)(const Obj&));

}  // namespace vnx::SDF
