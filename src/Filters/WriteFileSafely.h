#pragma once

#include "Common/PathKey.h"
#include "Filters/FilterWriter.h"
#include "Filters/StdFile.h"
#include "Platform/FileReplacement.h"

namespace vnx::Filters {

/// Lets `write(FilterWriter&)` produce a file, which appears under `path` only once it is complete.
/// When `write` throws, a file that was there before stays as it was.
template <class Write>
void WriteFileSafely(const UString& path, Write&& write) {
    Platform::FileReplacement replacement(Common::ToPath(path));
    StdFile file(replacement.GetFile());
    FilterWriter writer(file);
    write(writer);
    writer.Flush();
    replacement.Commit(Platform::FileReplacement::e_cached);
}

}  // namespace vnx::Filters
