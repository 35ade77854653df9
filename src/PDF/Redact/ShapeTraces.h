#pragma once

#include <cstdint>
#include <map>
#include <vector>

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::Redact {

/// What the dictionaries that JBIG2 images share tell of an image that is gone: the shapes of its letters, signatures
/// and whole words.
class ShapeTraces {
public:
    /// Before the first page is redacted.
    explicit ShapeTraces(SDF::SDFDoc& doc) : m_doc(doc), m_images(ListImages(doc)) {}

    /// Once all are. The images that still share such a dictionary do without it then, and each looks as before.
    void Erase();

private:
    /// Their numbers, by those of their dictionaries.
    using Images = std::map<uint32_t, std::vector<uint32_t>>;

    static Images ListImages(const SDF::SDFDoc& doc);

    SDF::SDFDoc& m_doc;
    Images m_images;
};

}  // namespace vnx::PDF::Redact
