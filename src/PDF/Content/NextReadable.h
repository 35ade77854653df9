#pragma once

#include "PDF/Content/Operation.h"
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

inline const Operation* NextReadable(OperationSource& source) {
    const Operation* operation = nullptr;
    while (!SDF::SurviveDamage([&] { operation = source.Next(); })) {
    }
    return operation;
}

}  // namespace vnx::PDF
