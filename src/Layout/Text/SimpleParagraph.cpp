#include "Layout/Text/SimpleParagraph.h"

#include "Layout/Text/MutableParagraph.h"
#include "Layout/iDescriptionWriter.h"

namespace vnx::Layout {

SimpleParagraph::SimpleParagraph(ResourceProvider& resources, const SimpleParagraphStyle& prototype)
    : iContentNode(resources), m_style(resources.StyleManager().CreateParagraphStyle(prototype)) {}

SimpleTextRun& SimpleParagraph::AddTextRun(std::string text, const SimpleTextStyle& prototype) {
    SimpleTextStyle& style = Resources().StyleManager().CreateTextStyle(prototype);
    auto& run = Resources().Make<SimpleTextRun>(std::move(text), style, m_style);
    AddChild(run);
    return run;
}

SimpleParagraph& SimpleParagraph::AddParagraph() {
    auto& paragraph = Resources().Make<SimpleParagraph>(Resources(), m_style);
    AddChild(paragraph);
    return paragraph;
}

std::vector<SimpleTextRun*> SimpleParagraph::GetTextRuns() const {
    std::vector<SimpleTextRun*> runs;
    for (iContentElement* child = FirstChild(); child; child = child->Next())
        if (auto* run = dynamic_cast<SimpleTextRun*>(child))
            runs.push_back(run);
    return runs;
}

bool SimpleParagraph::HasTab() const {
    for (const iContentElement* child = FirstChild(); child; child = child->Next()) {
        const auto* run = dynamic_cast<const SimpleTextRun*>(child);
        const auto* paragraph = dynamic_cast<const SimpleParagraph*>(child);
        if ((run && run->GetText().find('\t') != std::string::npos) || (paragraph && paragraph->HasTab()))
            return true;
    }
    return false;
}

bool SimpleParagraph::Validate(std::vector<std::string>& errors) const {
    bool has_paragraph = false;
    for (const iContentElement* child = FirstChild(); child; child = child->Next())
        has_paragraph |= dynamic_cast<const SimpleParagraph*>(child) != nullptr;
    if (!has_paragraph || HasTab())
        return iContentNode::Validate(errors);

    const std::string_view message = "Have a nested paragraphwithout tabs: malformed flow document";
    if (errors.empty() || errors.back() != message)
        errors.emplace_back(message);
    return false;
}

iMutableElement* SimpleParagraph::AsMutable(const PaginationCtx& ctx) {
    auto& paragraph = ctx.Make<MutableParagraph>(*this, ctx);
    paragraph.SetNext(Next());
    return &paragraph;
}

void SimpleParagraph::Describe(iDescriptionWriter& writer) const {
    writer.WriteText("Type", "Paragraph");
    m_style.Describe(*writer.AddChild("Style"));
    if (!m_style.GetTabStops().empty()) {
        const auto stops = writer.AddList("TabStops");
        for (const Tab& stop : m_style.GetTabStops())
            stop.Describe(*stops->AddChild(""));
    }
    iContentNode::Describe(writer);
}

}  // namespace vnx::Layout
