#pragma once

#include <memory>

#include "XPS/MarkupReader.h"
#include "XPS/ResourceScope.h"

/// Values that are too long for an attribute stand in child elements, such as Path.Clip.
namespace vnx::xps {

struct PathGeometry;

bool IsProperty(const MarkupReader& reader, std::string_view kind, std::string_view property);
bool NeedsProperty(const ResourceElement* value, const WriteContext& context);

// These write nothing for null, and where the other form holds the value.

void WriteResourceAttribute(std::string_view name, const ResourceElement* value, WriteContext& context,
                            Filters::FilterWriter& writer);
void WriteProperty(std::string_view kind, std::string_view property, const ResourceElement* value,
                   WriteContext& context, Filters::FilterWriter& writer);

/// A reference, or the short form. Null when the attribute is absent or empty.
std::shared_ptr<const PathGeometry> ParseGeometryAttribute(const std::string* attribute, const ResourceScope& scope,
                                                           std::string_view message);
/// The geometry in the property element on which the reader stands. Null when there is none.
std::shared_ptr<const PathGeometry> ParseGeometryElement(MarkupReader& reader, const ResourceScope& scope);

}  // namespace vnx::xps
