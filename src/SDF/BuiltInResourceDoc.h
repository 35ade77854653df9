#pragma once

#include <cstdint>
#include <span>

namespace vnx::SDF {

class Obj;
class SDFDoc;

/// The document that the library carries. Its trailer holds the 14 standard fonts under /F and the predefined CMaps
/// under /C, each by its name, and under /O the fonts' outlines once more, unpacked. Opened at the first call; all
/// threads read it, nobody may change it. Null if it can't be opened.
SDFDoc* GetBuiltInResourceDoc();

/// The data of one of its streams, where it lies. The stream must not be compressed.
std::span<const uint8_t> GetBuiltInData(const Obj& stream);

/// The PDF file that it is opened from.
std::span<const uint8_t> GetBuiltInResourceImage();

}  // namespace vnx::SDF
