#include "XPS/Resources/VisualData.h"

#include <atomic>

#include "XPS/ElementSequence.h"

namespace vnx::xps {

uint32_t VisualData::MakeId() {
    static std::atomic<uint32_t> last_id;
    return ++last_id;
}

void VisualData::Parse(MarkupReader& reader, ResourceScope& scope) {
    key = reader.GetResourceKey();
    ElementSequence sequence(reader, scope);
    for (const Element* element = sequence.Begin(); element; element = sequence.GetNext())
        elements.push_back(element->Clone());
}

void VisualData::Write(WriteContext& context, Filters::FilterWriter& writer) const {
    for (const auto& element : elements)
        element->Write(context, writer);
}

void VisualData::SetKey(const std::string& new_key) {
    key = new_key;
    if (!elements.empty())
        elements.front()->key = new_key;
}

}  // namespace vnx::xps
