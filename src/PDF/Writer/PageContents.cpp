#include "PDF/Writer/PageContents.h"

#include "Common/ByteSpan.h"
#include "PDF/Content/ContentParser.h"
#include "PDF/Content/ContentResources.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"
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
        while (!SDF::SurviveDamage(count)) {  // viewers read on behind a fault, and so does the parser
        }
        return groups;
    }

private:
    const OperatorSyntax* Recognize(std::string_view token) override {
        mp_token = token.data();
        return token == "q" || token == "Q" || token == "BI" || token == "ID" ? FindOperator(token) : nullptr;
    }

    ContentResources m_resources;
    const char* mp_token = nullptr;
};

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
    return parser.Count([](const char*) {});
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
