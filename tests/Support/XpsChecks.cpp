#include "Support/XpsChecks.h"

#include <gtest/gtest.h>

#include <set>

#include "Filters/FilterReader.h"
#include "XPS/Elements/Glyphs.h"
#include "XPS/Elements/Path.h"
#include "XPS/Elements/XPSFont.h"
#include "XPS/FixedPageReader.h"
#include "XPS/Package.h"
#include "XPS/Resources/Brush.h"
#include "XPS/Resources/VisualData.h"

namespace vnx::Test {
namespace {

class Checker {
public:
    explicit Checker(const std::string& path) : m_package(UString::FromUtf8(path)) {}

    void Check() {
        CheckRelationships("/");
        const auto& pages = m_package.GetPages();
        EXPECT_FALSE(pages.empty());
        for (const xps::PageContent& page : pages) {
            SCOPED_TRACE(page.source);
            m_listed = CheckRelationships(page.source);
            xps::FixedPageReader reader(m_package, page);
            EXPECT_GT(reader.GetPage().width, 0);
            while (const xps::Element* element = reader.GetNext())
                CheckElement(*element);
        }
        for (const SDF::DamageNote& note : m_package.TakeNotes())
            ADD_FAILURE() << note.ToString();
    }

private:
    std::set<std::string> CheckRelationships(const std::string& part) {
        std::set<std::string> targets;
        for (const xps::PackageRelationship& relationship : m_package.ReadRelationships(part)) {
            EXPECT_FALSE(m_package.GetContentType(relationship.target).empty()) << relationship.target;
            const auto stream = m_package.GetPartStream(relationship.target);
            EXPECT_TRUE(stream && !Filters::ReadAll(*stream).empty()) << relationship.target;
            targets.insert(relationship.target);
        }
        return targets;
    }

    void CheckElement(const xps::Element& element) {
        CheckBrush(element.opacity_mask.get());
        if (const auto* path = dynamic_cast<const xps::Path*>(&element)) {
            CheckBrush(path->fill.get());
            CheckBrush(path->stroke.get());
        } else if (const auto* glyphs = dynamic_cast<const xps::Glyphs*>(&element)) {
            CheckBrush(glyphs->fill.get());
            CheckGlyphs(*glyphs);
        }
    }

    void CheckBrush(const xps::Brush* brush) {
        if (const auto* image = dynamic_cast<const xps::ImageBrush*>(brush)) {
            EXPECT_TRUE(m_listed.contains(image->image_source)) << image->image_source;
        }
        const auto* const visual = dynamic_cast<const xps::VisualBrush*>(brush);
        if (visual && visual->visual)
            for (const auto& element : visual->visual->elements)
                CheckElement(*element);
    }

    void CheckGlyphs(const xps::Glyphs& glyphs) {
        EXPECT_TRUE(m_listed.contains(glyphs.font_uri)) << glyphs.font_uri;
        const xps::XPSFont font(m_package.ReadFont(glyphs.font_uri));
        const std::u16string_view text = glyphs.text.View();
        size_t unit = 0;
        for (const xps::GlyphIndex& index : glyphs.indices) {
            const uint32_t glyph = index.has_index ? index.glyph_index : font.FindGlyph(text.at(unit));
            EXPECT_NE(glyph, 0u) << glyphs.text;
            EXPECT_NO_THROW(font.GetHorizontalAdvance(glyph));
            unit += index.code_unit_count;
        }
        for (; unit < text.size(); ++unit)
            EXPECT_NE(font.FindGlyph(text[unit]), 0u) << glyphs.text;
    }

    xps::Package m_package;
    std::set<std::string> m_listed;  // by the present page
};

}  // namespace

void CheckXps(const std::string& path) { Checker(path).Check(); }

}  // namespace vnx::Test
