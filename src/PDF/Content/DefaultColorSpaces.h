#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "PDF/Color/ColorSpace.h"

namespace vnx::PDF {

/// What /DefaultGray, /DefaultRGB and /DefaultCMYK put in the place of the device spaces. Serves one reader.
class DefaultColorSpaces {
public:
    /// Those in force in content with these resources (which may be null), inside content that has `enclosing`.
    /// Null stands for none. A default that doesn't suit its device space, or can't be built, is dropped.
    static std::shared_ptr<DefaultColorSpaces> Read(const SDF::Obj* resources,
                                                    std::shared_ptr<DefaultColorSpaces> enclosing);

    /// The default for a device space; a private copy of a space that is built on one; else the space itself.
    ColorSpace Map(const ColorSpace& space);

private:
    static constexpr size_t e_max_copies = 64;

    ColorSpace m_defaults[3];                                 // by device type; empty where there is none
    std::vector<std::pair<ColorSpace, ColorSpace>> m_copies;  // of the spaces mapped lately
};

}  // namespace vnx::PDF
