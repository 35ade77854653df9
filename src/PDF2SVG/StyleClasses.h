#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

namespace vnx::PDF {
class GState;
}

namespace vnx::pdf2svg {

/// The style classes of a page. Equal styles share one.
class StyleClasses {
public:
    enum Kind { e_paint, e_stroke, e_text };

    /// `prefix`: for classes that stand beside those of a page.
    explicit StyleClasses(std::string prefix = "") : m_prefix(std::move(prefix)) {}

    /// "ps00" for the first kind of paint, "ps10" for the first kind of stroke...
    const std::string& Get(Kind kind, const std::string& style);
    /// One rule a line.
    std::string MakeRules() const;

private:
    std::string m_prefix;
    std::array<std::map<std::string, std::string>, 3> m_names;
};

/// How lines are drawn, whatever their colour. `page_scale`: how large a unit of the state is on the page, in points.
/// The style holds lengths in points if the element counts in them, else in units.
std::string MakeStrokeStyle(const PDF::GState& state, double page_scale, bool is_in_points = false);

}  // namespace vnx::pdf2svg
