#include "PDF/Writer/RewriteLevel.h"

#include "PDF/Content/RepeatBudget.h"

namespace vnx::PDF {

SDF::Obj* RewriteLevel(IPDFElementReader& reader, ElementWriter& writer, const std::function<void(Element&)>& write,
                       const std::function<void()>& finish) {
    struct Level {
        ~Level() { reader.End(); }
        IPDFElementReader& reader;
    };

    bool is_whole = false;
    {
        const Level level{reader};
        reader.ClearChangeList();  // a nested level begins with the list of the content that draws it
        writer.FollowChangeLists();
        while (Element* element = reader.Next())
            write(*element);
        if (finish)
            finish();
        // The budget may also have run out in content that `write` entered.
        is_whole = !reader.IsLevelWithheld() && !(reader.GetRepeatBudget() && reader.GetRepeatBudget()->IsUsedUp());
    }
    return is_whole ? writer.End() : nullptr;
}

}  // namespace vnx::PDF
