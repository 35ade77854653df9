#pragma once

#include <string>
#include <variant>
#include <vector>

#include "Layout/Content/iContentHandler.h"

namespace vnx::Layout {

/// Keeps what a part of a page shows, with its texts and glyphs, until it is known where that goes.
class ContentBufferSink : public iContentHandler {
public:
    void Move(IntVec2 by) override;
    void DrawLine(IntVec2 by) override { m_commands.emplace_back(Line{by}); }
    void SetLineWidth(int32_t width) override { m_commands.emplace_back(LineWidth{width}); }
    void SetLineColor(uint32_t color) override { m_commands.emplace_back(LineColor{color}); }
    void SetTextStyle(const SimpleTextStyle& style) override { m_commands.emplace_back(&style); }
    void SelectFontFace(FT::FreeTypeFace& face) override { m_commands.emplace_back(&face); }
    void SetRunText(std::string_view text) override { m_commands.emplace_back(std::string(text)); }
    void ShowGlyphs(std::span<const ShapedGlyph> glyphs) override {
        m_commands.emplace_back(std::vector<ShapedGlyph>(glyphs.begin(), glyphs.end()));
    }
    void DrawImage(const ImageRecord& image) override { m_commands.emplace_back(image); }

    bool IsEmpty() const { return m_commands.empty(); }
    /// Takes what the other holds, and leaves it empty.
    void Append(ContentBufferSink& other);
    /// Repeats everything, in order.
    void DispatchTo(iContentHandler& handler) const;

private:
    struct PenMove {
        IntVec2 by;
    };
    struct Line {
        IntVec2 by;
    };
    struct LineWidth {
        int32_t width;
    };
    struct LineColor {
        uint32_t color;
    };
    using Command = std::variant<PenMove, Line, LineWidth, LineColor, const SimpleTextStyle*, FT::FreeTypeFace*,
                                 std::string, std::vector<ShapedGlyph>, ImageRecord>;

    std::vector<Command> m_commands;
};

}  // namespace vnx::Layout
