#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Markup/Css.h"

namespace vnx::pdf2html {

/// Composes HTML, XML or a style sheet in memory. All text is written as it is given: callers escape it, and add the
/// line breaks that they want.
class XmlWriter {
public:
    // For the next start tag or style rule, which has them in the REVERSE order of these calls. Of two attributes with
    // one name the later counts.

    XmlWriter& AddAttribute(std::string_view name, std::string_view value);
    XmlWriter& AddAttribute(std::string_view name, double value);
    XmlWriter& AddStyle(std::string_view name, std::string_view value);
    XmlWriter& AddStyle(std::string_view name, const CssLength& length);
    /// With the names that old browsers know them by.
    XmlWriter& AddTransform(std::string_view value) { return AddForAllBrowsers("transform", value); }
    XmlWriter& AddTransformOrigin(std::string_view value) { return AddForAllBrowsers("transform-origin", value); }

    /// The element stays open until `EndElement`.
    void StartElement(std::string_view name);
    /// "<name/>"
    void WriteEmptyElement(std::string_view name);
    void WriteElement(std::string_view name, std::string_view text);
    /// Does nothing when no element is open.
    void EndElement();
    void EndAll();

    /// Nothing at all without styles.
    void WriteStyleRule(std::string_view selector);
    void WriteDeclaration() { WriteRaw("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"); }
    void WriteRaw(std::string_view text) { m_text += text; }

    size_t GetOpenCount() const { return m_open.size(); }
    const std::string& GetText() const { return m_text; }

private:
    using Values = std::vector<std::pair<std::string, std::string>>;

    XmlWriter& AddForAllBrowsers(const std::string& name, std::string_view value);
    void WriteTag(std::string_view name, std::string_view end);

    std::string m_text;
    Values m_attributes;
    Values m_styles;
    std::vector<std::string> m_open;
};

}  // namespace vnx::pdf2html
