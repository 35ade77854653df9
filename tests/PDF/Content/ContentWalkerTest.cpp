#include <gtest/gtest.h>

#include <functional>

#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/Describe.h"
#include "PDF/ElementReader.h"
#include "PDF/OCG/Context.h"
#include "Support/Expect.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF {
namespace {

using namespace std::string_literals;
using namespace Test;

/// Puts down what it meets, forms between braces.
class Recorder : public ContentVisitor {
public:
    void Visit(ContentWalker& walker, Element& element) override {
        if (ElementMarksPage(element) || element.GetType() == Element::e_group_end)
            text += ' ' + Describe(element) + ShowClip(walker.GetClip());
    }
    void VisitForm(ContentWalker& walker, Element& form) override {
        text += " {";
        const Common::ScopeExit close([this] { text += " }"; });
        ContentVisitor::VisitForm(walker, form);
    }
    void OnDamage(ContentWalker&, const Common::Exception& failure, const Element*) override {
        text += " ["s + failure.GetMessage() + ']';
    }

    static std::string ShowClip(const CommonRect& clip) {
        std::ostringstream out;
        if (clip != CommonRect(0, 0, 100, 100))
            out << '/' << clip.x1 << ',' << clip.y1 << ',' << clip.x2 << ',' << clip.y2;
        return out.str();
    }

    std::string text;
};

struct Walk {
    explicit Walk(const std::string& content, ContentVisitor& visitor, uint64_t max_elements = 1000,
                  const Common::CancelFlag* cancel = nullptr)
        : doc(MakeDoc([&] {
              auto objects =
                  OnePage(content, courier + "/XObject <</X 5 0 R /Broken 7 0 R>> /Properties <</Off 6 0 R>>",
                          {Stream("/Subtype /Form /BBox [0 0 50 200] /Matrix [1 0 0 1 10 0]",
                                  "0 0 5 5 re W n 1 1 8 8 re f /X Do q 0 0 1 1 re W n"),
                           "/Type /OCG", Stream("/Subtype /Form /Filter /Lost", "0 0 9 9 re f")});
              objects[0] += " /OCProperties <</OCGs [6 0 R] /D <</OFF [6 0 R]>>>>";
              return objects;
          }())),
          layers(OCG::Config(IMPL_VNX_PDFDocGetOCGConfig(doc->GetSDFDoc()))),
          walker(reader, visitor, cancel, max_elements) {
        reader.Begin(doc->GetPage(1), &layers);
        walker.Walk({0, 0, 100, 100});
        EXPECT_TRUE(reader.End());
    }

    std::unique_ptr<PDFDoc> doc;
    OCG::Context layers;
    ElementReader reader;
    ContentWalker walker;
};

TEST(ContentWalker, KeepsTheClip) {
    // clang-format off
    const struct {
        const char *what, *content, *met;
    } cases[] = {
        {"from the next element on, until the group ends", "q 10 10 30 30 re W* f 0 0 9 9 re f Q 0 0 8 8 re f",
         " r(10 10 30 30)fW* r(0 0 9 9)f/10,10,40,40 Q r(0 0 8 8)f"},
        {"of the form's box, and of what the form leaves open", "/X Do 0 0 8 8 re f",
         " { r(1 1 8 8)f/10,0,15,5 } r(0 0 8 8)f"},
        {"of text, when the text object ends", "BT 7 Tr /F 10 Tf (a) Tj 10 0 Td (b) Tj 0 0 8 8 re f ET 0 0 9 9 re f",
         " r(0 0 8 8)f r(0 0 9 9)f/0,0,16,6.29"},
        {"of text beside the page", "BT 7 Tr /F 10 Tf 200 0 Td (a) Tj ET 0 0 9 9 re f", " r(0 0 9 9)f/0,0,0,0"},
        {"of what a hidden layer holds", "/OC /Off BDC /X Do 5 5 9 9 re W f EMC 0 0 9 9 re f",
         " r(0 0 9 9)f/5,5,14,14"},
    };
    // clang-format on
    for (const auto& c : cases) {
        Recorder recorder;
        EXPECT_TRUE(Walk(c.content, recorder).walker.IsComplete()) << c.what;
        EXPECT_EQ(recorder.text, c.met) << c.what;
    }
}

TEST(ContentWalker, GoesOnBehindDamage) {
    Recorder recorder;
    EXPECT_FALSE(Walk("BI /W 9 /H 9 ID xEI Q 0 0 8 8 re f /Broken Do 0 0 9 9 re f", recorder).walker.IsComplete());
    EXPECT_EQ(recorder.text, " [Inline image is missing BPC] r(0 0 8 8)f { } [Unknown filter] r(0 0 9 9)f");
}

TEST(ContentWalker, EndsEarly) {
    /// Stops or cancels at the first element that it is told of, which stands in a form.
    class Impatient : public Recorder {
    public:
        explicit Impatient(std::function<void(ContentWalker&)> action) : m_action(std::move(action)) {}
        void Visit(ContentWalker& walker, Element& element) override {
            Recorder::Visit(walker, element);
            m_action(walker);
        }

    private:
        std::function<void(ContentWalker&)> m_action;
    };
    Common::CancelFlag cancel = false;
    const struct {
        const char* what;
        std::function<void(ContentWalker&)> action;
        uint64_t max_elements;
    } cases[] = {
        {"stopped by the visitor", [](ContentWalker& walker) { walker.Stop(); }, 1000},
        {"cancelled",              [&](ContentWalker&) { cancel = true; },       1000},
        {"too many elements",      [](ContentWalker&) {},                        2   },
    };
    for (const auto& c : cases) {
        Impatient visitor(c.action);
        EXPECT_FALSE(Walk("/X Do 0 0 9 9 re f", visitor, c.max_elements, &cancel).walker.IsComplete()) << c.what;
        EXPECT_EQ(visitor.text, " { }") << c.what;
        cancel = false;
    }
}

}  // namespace
}  // namespace vnx::PDF
