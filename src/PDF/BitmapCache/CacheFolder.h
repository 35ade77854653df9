#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vnx::SDF {
class SDFDoc;
}

// Where the persistent caches lie, and what may go into them.
namespace vnx::PDF {

/// In the persistent cache path; without one, in a folder of the user's in the temporary folder. It is made if it is
/// missing. Throws unless nobody but the user can enter it.
std::string MakeCacheFolder(std::string_view name);

/// The bytes that the user may still write to the folder's volume; 0 when that is unknown.
uint64_t GetAvailableSpace(const std::string& folder);
/// 0 for a file that isn't there.
uint64_t GetSizeOfFile(const std::string& path);

/// Pictures of a document that needs a password don't belong on a disk.
bool MayKeepPictures(const SDF::SDFDoc& doc);

}  // namespace vnx::PDF
