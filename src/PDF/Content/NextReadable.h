#pragma once

#include "PDF/IElementReader.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

/// The reader's next element, passing over operators that fail.
inline Element* NextReadable(IElementReader& reader) {
    Element* element = nullptr;
    while (!SDF::SurviveDamage([&] { element = reader.Next(); })) {
    }
    return element;
}

}  // namespace vnx::PDF
