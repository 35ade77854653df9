#pragma once

#include <memory>

#include "SDF/SDFDoc.h"
#include "Support/Files.h"
#include "Support/MakeFile.h"

namespace vnx::Test {

/// Opens the bytes of a file.
inline std::unique_ptr<SDF::SDFDoc> OpenSDFDoc(std::string_view file) {
    return std::make_unique<SDF::SDFDoc>(AsBytes(file));
}

/// Opens what `MakeFile` writes around the objects.
inline std::unique_ptr<SDF::SDFDoc> MakeSDFDoc(const std::vector<std::string>& objects, std::string_view trailer = "") {
    return OpenSDFDoc(MakeFile(objects, trailer));
}

}  // namespace vnx::Test
