#pragma once

#include "PDF/Content/Tolerate.h"
#include "PDF/IElementReader.h"

namespace vnx::PDF {

/// The reader's next element, passing over operators that fail.
inline Element* NextReadable(IElementReader& reader) {
    Element* element = nullptr;
    while (!Tolerate([&] { element = reader.Next(); })) {
    }
    return element;
}

}  // namespace vnx::PDF
