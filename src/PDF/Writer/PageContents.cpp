#include "PDF/Writer/PageContents.h"

#include "Common/ByteSpan.h"
#include "Filters/FilterReader.h"
#include "PDF/Content/ContentParser.h"
#include "PDF/Content/ContentResources.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
#include "SDF/Parser/Lexer.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// Sees nothing but groups, and inline images, whose data might look like one.
class GroupParser final : public ContentParser {
public:
    explicit GroupParser(const Page& page) : ContentParser(m_resources) {
        m_resources.Reset(page.GetSDFObj()->GetDoc());
        m_resources.Push(page.FindInheritedAttribute("Resources"));
    }

    /// `pass_stray` gets where in its stream's data each stray "Q" stands.
    template <class PassStray>
    UnpairedGroups Count(PassStray pass_stray) {
        m_has_faults = false;
        UnpairedGroups groups;
        const auto count = [&] {
            while (const Operation* operation = Next()) {
                if (operation->op == Operator::e_save) {
                    ++groups.open;
                } else if (operation->op == Operator::e_restore && groups.open > 0) {
                    --groups.open;
                } else if (operation->op == Operator::e_restore) {
                    ++groups.stray;
                    pass_stray(mp_token);
                }
            }
        };
        while (!SDF::SurviveDamage(count))  // viewers read on behind a fault, and so does the parser
            m_has_faults = true;
        return groups;
    }

    bool HasFaults() const { return m_has_faults; }

private:
    const OperatorSyntax* Recognize(std::string_view token) override {
        mp_token = token.data();
        return token == "q" || token == "Q" || token == "BI" || token == "ID" ? FindOperator(token) : nullptr;
    }

    ContentResources m_resources;
    const char* mp_token = nullptr;
    bool m_has_faults = false;
};

/// All that can be decoded.
std::string ReadPageContents(const Page& page) {
    std::string text;
    for (Obj* const contents = page.GetContents(); const Obj* stream : OneOrMany(contents)) {
        std::vector<uint8_t> data;
        SDF::SurviveDamage([&] {
            const auto decoder = stream->GetDecodedStream();
            Filters::FilterReader reader(*decoder);
            Filters::ReadAllToBuffer(reader, data);
        });
        text.append(Common::AsText(data)) += '\n';
    }
    return text;
}

/// What would end the string that starts the text and is never closed.
std::string FindMissingEndOfString(std::string_view text) {
    if (text.starts_with('<'))
        return ">";
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '\\')
            ++i;
        else if (text[i] == '(' || text[i] == ')')
            depth += text[i] == '(' ? 1 : -1;
    // Some viewers put nothing between two streams, and a "\" at the end would take the first ")" for text.
    return depth > 0 ? " " + std::string(depth, ')') : "";
}

std::string FindMissingEnd(std::string_view text) {
    using SDF::Lexer;
    Lexer lexer(Common::AsBytes(text));
    std::string containers, end;  // as "[" and "<", the outermost first
    while (lexer.PeekByte() != Lexer::e_eof) {
        lexer.SkipWhiteSpace();
        const uint64_t start = lexer.Tell();
        const bool is_read = SDF::SurviveDamage([&] {
            const Lexer::Token token = lexer.Next();
            if (token == Lexer::e_array_begin || token == Lexer::e_dict_begin)
                containers += token == Lexer::e_array_begin ? '[' : '<';
            else if (containers.ends_with('[') ? token == Lexer::e_array_end : token == Lexer::e_dict_end)
                containers.resize(containers.empty() ? 0 : containers.size() - 1);
            else if (token == Lexer::e_keyword && lexer.GetText() == "ID")  // samples look like anything
                lexer.SkipPast("EI");
        });
        if (!is_read && lexer.PeekByte() == Lexer::e_eof)
            end = FindMissingEndOfString(text.substr(start));
    }
    for (; !containers.empty(); containers.pop_back())
        end += containers.back() == '[' ? "]" : ">>";
    return end;
}

}  // namespace

Obj* MakeOwnContentsArray(const Page& page) {
    Obj* const contents = page.GetContents();
    if (contents && contents->IsArray() && !contents->IsIndirect())
        return contents;
    auto streams = std::make_unique<SDF::Array>();
    for (const Obj* stream : OneOrMany(contents))
        streams->PushBack(stream);
    return page.GetSDFObj()->Put("Contents", std::move(streams));
}

UnpairedGroups CountUnpairedGroups(const Page& page) {
    Obj* contents = page.GetContents();
    GroupParser parser(page);
    if (!contents || !SDF::SurviveDamage(*contents, [&] { parser.Open(contents); }))
        return {};
    UnpairedGroups groups = parser.Count([](const char*) {});
    if (parser.HasFaults())
        groups.missing_end = FindMissingEnd(ReadPageContents(page));
    return groups;
}

JoinedContent JoinPageContents(const Page& page) {
    JoinedContent joined;
    for (Obj* const contents = page.GetContents(); const Obj* stream : OneOrMany(contents))
        if (stream->IsStream())  // a line break, since the stream may end in a comment
            joined.text.append(Common::AsText(SDF::ReadDecodedStream(*stream))) += '\n';

    GroupParser parser(page);
    parser.Open(Common::AsBytes(joined.text), nullptr);
    const auto blank_out = [&](const char* stray) { joined.text[stray - joined.text.data()] = ' '; };
    joined.open_groups = parser.Count(blank_out).open;
    return joined;
}

}  // namespace vnx::PDF
