#include "PDF/Annots/Widget.h"
#include "Support/Annotated.h"
#include "Support/DocChecks.h"

namespace vnx::PDF::Annots {
namespace {

using namespace Test;

/// The names of the actions in their order.
std::string ChainOf(const Widget& widget, const char* trigger) {
    std::string names;
    for (int i = 0; const SDF::Obj* action = widget.GetAction(trigger, i); ++i)
        names += action->FindName("N");
    return names;
}

TEST(ActionChain, IsEditedInEveryForm) {
    constexpr const char *indirect = "6 0 R", *in_place = "<</N /a /Next <</N /b /Next <</N /c>> >> >>",
                         *in_array = "<</N /a /Next [<</N /b /Next [<</N /c>>] >> <</N /d>>] >>";
    const std::vector<std::string> chain = {"/N /a /Next 7 0 R", "/N /b /Next 8 0 R", "/N /c"},
                                   ring = {"/N /a /Next 7 0 R", "/N /b /Next 8 0 R", "/N /c /Next 6 0 R"};
    const auto remove = &Widget::DeleteAction, lift = &Widget::SwapActionUp;
    const struct {
        const char* what;
        const char* head;
        std::vector<std::string> actions;
        decltype(remove) edit;
        int position;
        const char* expected;
    } cases[] = {
        {"delete the first",            indirect, chain, remove, 0,  "bc"  },
        {"delete the second",           indirect, chain, remove, 1,  "ac"  },
        {"delete the last",             indirect, chain, remove, 2,  "ab"  },
        {"delete past the end",         indirect, chain, remove, 3,  "abc" },
        {"delete all",                  indirect, chain, remove, -1, ""    },
        {"lift the first",              indirect, chain, lift,   0,  "abc" },
        {"lift the second",             indirect, chain, lift,   1,  "bac" },
        {"lift the last",               indirect, chain, lift,   2,  "acb" },
        {"delete the first in place",   in_place, {},    remove, 0,  "bc"  },
        {"delete the second in place",  in_place, {},    remove, 1,  "ac"  },
        {"lift the second in place",    in_place, {},    lift,   1,  "bac" },
        {"lift the last in place",      in_place, {},    lift,   2,  "acb" },
        {"delete the first of a ring",  indirect, ring,  remove, 0,  "bc"  },
        {"delete the second of a ring", indirect, ring,  remove, 1,  "ac"  },
        {"lift the last of a ring",     indirect, ring,  lift,   2,  "acb" },
        {"delete before an array",      in_array, {},    remove, 0,  "bcd" },
        {"delete in an array",          in_array, {},    remove, 1,  "acd" },
        {"lift out of an array",        in_array, {},    lift,   1,  "bacd"},
        {"lift within an array",        in_array, {},    lift,   3,  "abdc"},
    };
    const TempFolder folder;
    for (const auto& c : cases)
        for (const char* const trigger : {"U", "D"}) {
            SCOPED_TRACE(std::string(c.what) + " of " + trigger);
            const std::string entries =
                *trigger == 'U' ? std::string("/A ") + c.head : std::string("/AA <</D ") + c.head + ">>";
            Annotated<Widget> made("/Subtype /Widget " + entries, c.actions);
            (made.annot.*c.edit)(trigger, c.position);
            EXPECT_EQ(ChainOf(made.annot, trigger), c.expected);
            EXPECT_EQ(CheckedWords(SaveIn(folder, *made.doc)), "");
        }
}

TEST(ActionChain, GrowsWithoutClosingACircle) {
    Annotated<Widget> made("/Subtype /Widget", {"/N /a", "/N /b", "/N /c /Next 6 0 R", "/N /d /Next 9 0 R"});
    const auto get_action = [&](int number) { return Action(made.doc->GetSDFDoc().GetObj(number)); };
    for (const int added : {6, 7, 8, 6, 9})  // the third leads to the first, the last to itself
        made.annot.AddAction(get_action(added), "U");
    EXPECT_EQ(ChainOf(made.annot, "U"), "abcad");
    EXPECT_EQ(made.annot.GetAction("U", 4)->FindObj("Next"), nullptr);
    EXPECT_EQ(made.annot.GetAction(), get_action(6));
    made.annot.AddAction(get_action(9), "D");
    EXPECT_EQ(made.Entry("AA"), "<</D 9R>>");
    EXPECT_EQ(made.annot.GetAction("u", 0), nullptr);
    EXPECT_FAILS(made.annot.AddAction(Action(), "U"), "Operation on invalid object");
    EXPECT_FAILS(Widget().AddAction(Action(), "U"), "Operation on invalid object");
}

}  // namespace
}  // namespace vnx::PDF::Annots
