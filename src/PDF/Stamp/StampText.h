#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Common/ColorPt.h"
#include "Common/CommonRect.h"
#include "PDF/Font/Font.h"
#include "PDF/Stamper.h"

namespace vnx::PDF::Stamp {

/// The lines of a text stamp, set once at a font size of 1: all else about them grows in proportion.
class StampText {
public:
    StampText(const Font& font, std::u16string_view text, Stamper::TextAlignment alignment,
              const Common::Matrix2D& rotation);

    /// Around the text once it is turned, and the origin. Without an area when there is nothing to see.
    const CommonRect& GetBox() const { return m_box; }

    /// A form that shows the text at that size.
    SDF::Obj* CreateForm(SDF::SDFDoc& doc, double size, const ColorPt& rgb) const;

private:
    struct Run {
        std::string codes;
        double x, y;
    };

    void AddRun(std::u16string_view text, double& x, double y);

    Font m_font;
    Common::Matrix2D m_matrix;
    std::vector<Run> m_runs;
    CommonRect m_box;
};

}  // namespace vnx::PDF::Stamp
