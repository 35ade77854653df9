#include "XPS/Resources/Matrix2D.h"

#include "XPS/MarkupReader.h"
#include "XPS/ResourceScope.h"
#include "XPS/Resources/Values.h"
#include "XPS/WriteContext.h"

namespace vnx::xps {

void Matrix2D::Parse(const MarkupReader& reader) {
    *this = ParseMatrix(reader.RequireAttribute("Matrix", "MatrixTransform: Matrix attribute is not defined"));
    key = reader.GetResourceKey();
}

void Matrix2D::ParseAttribute(const std::string* attribute, const ResourceScope& scope, std::string_view message) {
    if (!attribute)
        *this = {};
    else if (attribute->starts_with('{'))
        *this = *scope.GetReferenced<Matrix2D>(*attribute, message);
    else
        *this = ParseMatrix(*attribute);
}

void Matrix2D::ParseProperty(MarkupReader& reader) {
    for (MarkupReader::Children children(reader); children.Next();) {
        if (reader.IsElement("MatrixTransform") && key.empty()) {
            Matrix2D matrix;
            matrix.Parse(reader);
            *this *= matrix;
        }
    }
}

void Matrix2D::Write(WriteContext&, Filters::FilterWriter& writer) const {
    writer.WriteString("<MatrixTransform Matrix=");
    WriteMatrix(writer, *this);
    WriteAttribute(writer, "x:Key", key);
    writer.WriteString("/>\n");
}

void Matrix2D::WriteAttributeValue(WriteContext& context, Filters::FilterWriter& writer) const {
    if (context.is_xps && !key.empty())
        WriteStaticResource(key, writer);
    else
        WriteMatrix(writer, *this);
}

}  // namespace vnx::xps
