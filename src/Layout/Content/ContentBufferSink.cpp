#include "Layout/Content/ContentBufferSink.h"

#include <iterator>

namespace vnx::Layout {

void ContentBufferSink::Move(IntVec2 by) {
    if (by == IntVec2())
        return;
    if (PenMove* last = m_commands.empty() ? nullptr : std::get_if<PenMove>(&m_commands.back()))
        last->by += by;
    else
        m_commands.emplace_back(PenMove{by});
}

void ContentBufferSink::Append(ContentBufferSink& other) {
    if (m_commands.empty())
        m_commands.swap(other.m_commands);
    else
        m_commands.insert(m_commands.end(), std::move_iterator(other.m_commands.begin()),
                          std::move_iterator(other.m_commands.end()));
    other.m_commands.clear();
}

void ContentBufferSink::DispatchTo(iContentHandler& handler) const {
    struct Dispatcher {
        iContentHandler& handler;
        void operator()(const PenMove& move) { handler.Move(move.by); }
        void operator()(const Line& line) { handler.DrawLine(line.by); }
        void operator()(const LineWidth& line) { handler.SetLineWidth(line.width); }
        void operator()(const LineColor& line) { handler.SetLineColor(line.color); }
        void operator()(const SimpleTextStyle* style) { handler.SetTextStyle(*style); }
        void operator()(FT::FreeTypeFace* face) { handler.SelectFontFace(*face); }
        void operator()(const std::string& text) { handler.SetRunText(text); }
        void operator()(const std::vector<ShapedGlyph>& glyphs) { handler.ShowGlyphs(glyphs); }
        void operator()(const ImageRecord& image) { handler.DrawImage(image); }
    };
    for (const Command& command : m_commands)
        std::visit(Dispatcher{handler}, command);
}

}  // namespace vnx::Layout
