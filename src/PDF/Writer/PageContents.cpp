#include "PDF/Writer/PageContents.h"

#include "PDF/Content/ContentParser.h"
#include "PDF/Content/ContentResources.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Array.h"
#include "SDF/Damage.h"

namespace vnx::PDF {

using SDF::Obj;

namespace {

/// Sees nothing but groups, and inline images, whose data might look like one.
class GroupParser final : public ContentParser {
public:
    using ContentParser::ContentParser;

private:
    const OperatorSyntax* Recognize(std::string_view token) override {
        return token == "q" || token == "Q" || token == "BI" || token == "ID" ? FindOperator(token) : nullptr;
    }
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

size_t CountOpenGroups(const Page& page) {
    Obj* contents = page.GetContents();
    ContentResources resources;
    resources.Reset(page.GetSDFObj()->GetDoc());
    resources.Push(page.FindInheritedAttribute("Resources"));
    GroupParser parser(resources);
    if (!contents || !SDF::SurviveDamage(*contents, [&] { parser.Open(contents); }))
        return 0;

    size_t open_groups = 0;
    const auto count = [&] {
        while (const Operation* operation = parser.Next()) {
            if (operation->op == Operator::e_save)
                ++open_groups;
            else if (operation->op == Operator::e_restore && open_groups > 0)
                --open_groups;
        }
    };
    while (!SDF::SurviveDamage(count)) {  // viewers read on behind a fault, and so does the parser
    }
    return open_groups;
}

}  // namespace vnx::PDF
