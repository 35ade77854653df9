#include "XPS/ElementSequence.h"

#include "XPS/Package.h"

namespace vnx::xps {
namespace {

/// A group of glyphs holds what draws them, as a canvas does.
bool IsCanvas(const MarkupReader& reader) {
    return reader.IsElement("Canvas") || reader.IsElement("Glyphs", Vocabulary::e_extension);
}

bool IsDrawn(const MarkupReader& reader) {
    return IsCanvas(reader) || reader.IsElement("Path") || reader.IsElement("Glyphs");
}

}  // namespace

ElementSequence::~ElementSequence() {
    while (!m_open.empty())
        m_open.pop_back();  // innermost first
}

const Element* ElementSequence::Begin() {
    const Element* result = nullptr;
    if (IsCanvas(m_reader))
        return ReadCanvas();
    if (m_reader.IsElement("Path")) {
        m_scope.GetPackage().Survive("Path", [&] {
            m_path.Parse(m_reader, m_scope);
            result = &m_path;
        });
    } else if (m_reader.IsElement("Glyphs")) {
        m_scope.GetPackage().Survive("Glyphs", [&] {
            m_glyphs.Parse(m_reader, m_scope);
            result = &m_glyphs;
        });
    }
    return result;
}

const Element* ElementSequence::ReadCanvas() {
    Package& package = m_scope.GetPackage();
    if (!package.Survive("Canvas", [&] { m_open.emplace_back(m_reader, m_scope); }))
        return nullptr;
    OpenCanvas& open = m_open.back();
    // What it holds is worth more than a clip or a transform that can't be read.
    package.Survive("Canvas", [&] { open.canvas.ParseAttributes(m_reader, m_scope); });
    while (open.children.Next()) {
        if (IsDrawn(m_reader)) {
            m_stands_on_next = true;
            return &open.canvas;
        }
        package.Survive("Canvas", [&] { open.canvas.ParseProperty(m_reader, m_scope); });
    }
    m_open.pop_back();
    return nullptr;
}

const Element* ElementSequence::GetNext() {
    while (!m_open.empty()) {
        if (!std::exchange(m_stands_on_next, false) && !m_open.back().children.Next()) {
            m_open.pop_back();
            return &m_canvas_end;
        }
        if (const Element* const element = Begin())
            return element;
    }
    return nullptr;
}

}  // namespace vnx::xps
