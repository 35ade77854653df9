#include <unistd.h>

#include "PDF/Action.h"
#include "PDF/Annots/Link.h"
#include "PDF/Destination.h"
#include "PDF/Download/DownloadConnection.h"
#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/Font/Font.h"
#include "PDF/PDFDoc.h"
#include "PDFCtrlWX/Rights.h"
#include "PDFCtrlWX/Support/ColoredPages.h"
#include "PDFCtrlWX/Support/DialogAnswers.h"
#include "PDFCtrlWX/Support/ViewerWindow.h"
#include "Support/Bytes.h"
#include "Support/Files.h"

namespace vnx::PDF {
namespace {

using Test::AsBytes, Test::ReadFile, Test::TempFolder;

constexpr uint32_t e_red = 0xff0000, e_green = 0x00ff00, e_blue = 0x0000ff;

/// A red page, a green one and a blue one. The left half of the first leads to the last.
std::unique_ptr<PDFDoc> MakeColoredDoc() {
    auto doc = std::make_unique<PDFDoc>();
    for (const ColorPt& color : {ColorPt(1, 0, 0), ColorPt(0, 1, 0), ColorPt(0, 0, 1)})
        AddColoredPage(*doc, 400, color);
    const Action action = Action::CreateGoto(Destination::CreateFit(doc->GetPage(3)));
    doc->GetPage(1).AnnotPushBack(Annots::Link::Create(doc->GetSDFDoc(), Rect(0, 0, 200, 400), action).GetSDFObj());
    return doc;
}

class PDFViewCtrlTest : public ViewerWindow {
public:
    ~PDFViewCtrlTest() override { m_viewer.reset(); }

    /// Whether the window manager keeps a window above the host's.
    bool IsOwnerOfDialog() {
        Window root, parent, *windows = nullptr, owner = 0;
        unsigned count = 0;
        XQueryTree(m_display, DefaultRootWindow(m_display), &root, &parent, &windows, &count);
        for (unsigned i = 0; i < count && owner != m_window; ++i) {
            XWindowAttributes attributes;
            XGetWindowAttributes(m_display, windows[i], &attributes);
            if (attributes.map_state != IsViewable || !XGetTransientForHint(m_display, windows[i], &owner))
                owner = 0;
        }
        XFree(windows);
        return owner == m_window;
    }

    Window GetKeyboardOwner() const {
        Window window = 0;
        int revert_to;
        XGetInputFocus(m_display, &window, &revert_to);
        return window;
    }

    /// The same document, which needs a password and can't be printed.
    std::unique_ptr<PDFDoc> OpenLocked(const std::string& user_password,
                                       const std::string& protection = "256 --print=none") {
        const TempFolder folder;
        const std::string plain = folder / "plain.pdf", locked = folder / "locked.pdf";
        m_doc->Save(UString::FromUtf8(plain));
        const std::string command = "qpdf --allow-weak-crypto --encrypt '" + user_password + "' owner " + protection +
                                    " -- " + plain + " " + locked;
        EXPECT_EQ(std::system(command.c_str()), 0);
        return std::make_unique<PDFDoc>(UString::FromUtf8(locked));
    }

    std::unique_ptr<PDFDoc> m_doc = MakeColoredDoc();
};

TEST_F(PDFViewCtrlTest, ShowsPagesAndFollowsThePointer) {
    ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
    EXPECT_TRUE(Shows(e_red));

    Do("mousemove 300 200 click --repeat 4 5");  // the wheel
    EXPECT_TRUE(Shows(e_green));
    EXPECT_EQ(m_viewer->GetCurrentPage(), 2);

    const double zoom = m_viewer->GetZoom();
    Do("keydown ctrl click 4 keyup ctrl");
    EXPECT_TRUE(WaitUntil([&] { return std::abs(m_viewer->GetZoom() - 1.25 * zoom) < 1e-6; }));

    Do("mousemove 300 200 click 1 key ctrl+0 key Home");
    EXPECT_TRUE(Shows(e_red));
    Do("mousemove 300 350 mousedown 1 mousemove 300 200 mousemove 300 50 mouseup 1");  // drags the page up
    EXPECT_TRUE(WaitUntil([&] { return m_viewer->GetVScrollPos() >= 290; }));
}

TEST_F(PDFViewCtrlTest, TurnsPagesWithArrowKeys) {
    ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
    m_viewer->SetPagePresentationMode(PDFView::e_single_page);
    ASSERT_TRUE(Shows(e_red));
    Do("mousemove 300 200 click 1 key Right");
    EXPECT_TRUE(Shows(e_green));
    Do("key Left");
    EXPECT_TRUE(Shows(e_red));
}

/// Also where the file opens without any.
TEST_F(PDFViewCtrlTest, TakesTheOwnersPassword) {
    for (const char* password : {"", "owner"}) {
        const auto locked = OpenLocked("");
        ASSERT_TRUE(m_viewer->SetDoc(*locked, password));
        EXPECT_EQ(IsAllowed(*locked, SDF::SecurityHandler::e_print), password == std::string("owner"));
        m_viewer->CloseDoc();
    }
}

/// Old files have no rights of their own for pages and forms.
TEST_F(PDFViewCtrlTest, KeepsToTheRightsOfOldFiles) {
    const auto locked = OpenLocked("", "40 --modify=n --annotate=n");
    ASSERT_TRUE(m_viewer->SetDoc(*locked));
    EXPECT_TRUE(IsAllowed(*locked, SDF::SecurityHandler::e_print));
    for (const auto right : {SDF::SecurityHandler::e_doc_modify, SDF::SecurityHandler::e_assemble_doc,
                             SDF::SecurityHandler::e_mod_annot, SDF::SecurityHandler::e_fill_forms})
        EXPECT_FALSE(IsAllowed(*locked, right)) << right;
    m_viewer->CloseDoc();
}

TEST_F(PDFViewCtrlTest, ShowsADocumentThatArrives) {
    const TempFolder folder;
    m_doc->Save(UString::FromUtf8(folder / "a.pdf"), SDF::SDFDoc::e_linearized);
    const std::string file = ReadFile(folder / "a.pdf");
    std::vector<std::future<void>> answers;
    const auto request = [&](const auto& connection, uint64_t offset, uint64_t length) {
        answers.push_back(std::async(std::launch::async, [=, &file] {
            connection->Deliver(offset, AsBytes(std::string_view(file).substr(offset, length)));
        }));
    };
    EXPECT_TRUE(m_viewer->OpenProgressive(file.size(), request));
    EXPECT_TRUE(Shows(e_red));
    m_viewer->GotoLastPage();
    EXPECT_TRUE(Shows(e_blue));
    m_viewer.reset();
}

/// What is changed before that would be lost.
TEST_F(PDFViewCtrlTest, ChangesNoPagesBeforeAllHaveArrived) {
    const TempFolder folder;
    const std::string bulk(500000, 'x');
    m_doc->GetPage(3).GetSDFObj()->Put("Bulk", m_doc->GetSDFDoc().CreateIndirectStream(AsBytes(bulk)));
    m_doc->Save(UString::FromUtf8(folder / "a.pdf"), SDF::SDFDoc::e_linearized);
    const std::string file = ReadFile(folder / "a.pdf");
    std::promise<void> may_go_on;
    const std::shared_future<void> goes_on = may_go_on.get_future();
    std::vector<std::future<void>> answers;
    const auto request = [&](const auto& connection, uint64_t offset, uint64_t length) {
        answers.push_back(std::async(std::launch::async, [=, &file] {
            if (offset > 200000 && offset < 400000)
                goes_on.wait();
            connection->Deliver(offset, AsBytes(std::string_view(file).substr(offset, length)));
        }));
    };
    EXPECT_TRUE(m_viewer->OpenProgressive(file.size(), request));
    ASSERT_TRUE(Shows(e_red));
    {
        const DialogAnswers answers({DialogAnswers::PressOK, DialogAnswers::PressOK});
        m_viewer->DeletePages();
        m_viewer->Print();
    }
    may_go_on.set_value();
    m_viewer->GotoLastPage();
    ASSERT_TRUE(Shows(e_blue));
    Do("mousemove 300 200 click 1");
    {
        const DialogAnswers answers({DialogAnswers::PressOK, DialogAnswers::PressOK});
        m_viewer->DeletePages();
    }
    EXPECT_EQ(m_viewer->GetPageCount(), 2);
    Do("key Home");
    EXPECT_TRUE(WaitUntil([&] { return m_viewer->GetCurrentPage() == 1; })) << "the view has the keyboard again";
    m_viewer.reset();
}

TEST_F(PDFViewCtrlTest, FollowsLinks) {
    ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
    ASSERT_TRUE(Shows(e_red));
    Do("mousemove 100 200 click 1");
    EXPECT_TRUE(Shows(e_blue));
}

TEST_F(PDFViewCtrlTest, OpensWebAddressesInTheText) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate(Rect(0, 0, 400, 400)));
    ElementBuilder builder;
    ElementWriter writer;
    writer.Begin(doc.GetPage(1));
    writer.WriteElement(builder.CreateTextBegin(Font::Create(doc.GetSDFDoc(), Font::e_helvetica), 20));
    Element* const run = builder.CreateTextRun("see www.example.org today");
    run->SetTextMatrix(1, 0, 0, 1, 50, 200);
    writer.WriteElement(run);
    writer.WriteElement(builder.CreateTextEnd());
    writer.End();
    const std::string file = testing::TempDir() + "address" + std::to_string(getpid()) + ".pdf";
    doc.Save(UString::FromUtf8(file));

    std::string address;
    m_viewer->SetActionHandler(
        [](Action& action, void* data) {
            *static_cast<std::string*>(data) = action.GetSDFObj()->FindObj("URI")->GetAsPDFText().ConvertToUtf8();
            return true;
        },
        &address);
    m_viewer->SetUrlExtraction(true);
    ASSERT_TRUE(m_viewer->SetDoc(doc));
    ASSERT_TRUE(WaitUntil([&] { return m_viewer->GetLinkAt(150, 193).is_valid; }));
    Do("mousemove 150 193 click 1");
    EXPECT_TRUE(WaitUntil([&] { return address == "www.example.org"; }));
    EXPECT_FALSE(doc.IsModified());
    m_viewer->CloseDoc();
    std::remove(file.c_str());
}

TEST_F(PDFViewCtrlTest, TellsTheHostOfItsEvents) {
    struct Host {
        bool takes_clicks = false;
        std::vector<std::pair<int, int>> events;  // their types, and whether the viewer has done its part
    } host;
    EventHandlers handlers;
    handlers.user_data = &host;
    handlers.on_mouse_left_down = handlers.on_mouse_left_up = [](const ViewerMouseEvent* event, void* data) {
        auto& host = *static_cast<Host*>(data);
        host.events.emplace_back(event->m_type, event->m_after_default);
        return host.takes_clicks;
    };
    m_viewer->SetCustomEventHandlers(handlers);
    ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
    ASSERT_TRUE(Shows(e_red));

    host.takes_clicks = true;
    Do("mousemove 100 200 click 1");
    EXPECT_TRUE(WaitUntil([&] {
        return host.events == std::vector<std::pair<int, int>>{
                                  {3, 0},
                                  {4, 0}
        };
    }));
    EXPECT_TRUE(Shows(e_red));  // the link isn't followed

    host = {};
    Do("mousemove 150 200 click 1");
    EXPECT_TRUE(Shows(e_blue));
    EXPECT_EQ(host.events, (std::vector<std::pair<int, int>>{
                               {3, 0},
                               {3, 1},
                               {4, 0},
                               {4, 1}
    }));
}

TEST_F(PDFViewCtrlTest, OutlivesTheHostsWindow) {
    ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
    ASSERT_TRUE(Shows(e_red));
    XDestroyWindow(m_display, m_window);
    XSync(m_display, False);
    for (int i = 0; i < 20; ++i)
        PDFViewCtrl::PumpEvents();
    m_viewer->GotoLastPage();
    m_viewer->OnSize(0, 0, 300, 300);
    m_viewer->CloseDoc();
    for (int i = 0; i < 20; ++i)
        PDFViewCtrl::PumpEvents();
}

TEST_F(PDFViewCtrlTest, KeepsItsDialogsAboveTheHostsWindowAndEndsThemWithIt) {
    const auto locked = OpenLocked("user");
    const Atom state = XInternAtom(m_display, "WM_STATE", False);
    const long normal[] = {1, 0};  // as a window manager says it
    XChangeProperty(m_display, m_window, state, state, 32, PropModeReplace, reinterpret_cast<const uint8_t*>(normal),
                    2);
    XSync(m_display, False);
    PDFViewCtrl::SetHostEventProc(
        [](void* data) {  // while the dialog asks for the password
            auto& test = *static_cast<PDFViewCtrlTest*>(data);
            static int rounds = 0;
            const bool is_owner = test.IsOwnerOfDialog();
            if (!is_owner && ++rounds < 500)
                return;
            EXPECT_TRUE(is_owner);
            const Window keyboard_owner = test.GetKeyboardOwner();
            test.m_viewer->SetFocus();
            test.m_viewer->SetFocus();  // waits until the first has happened
            EXPECT_EQ(test.GetKeyboardOwner(), keyboard_owner);
            PDFViewCtrl::SetHostEventProc(nullptr, nullptr);
            XDestroyWindow(test.m_display, test.m_window);
            XSync(test.m_display, False);
        },
        this);
    EXPECT_FALSE(m_viewer->SetDoc(*locked));
    EXPECT_FALSE(m_viewer->GetDoc());
}

TEST_F(PDFViewCtrlTest, EndsWhileItDraws) {
    for (int i = 0; i < 50; ++i) {
        m_viewer = std::make_unique<PDFViewCtrl>(m_window);
        m_viewer->OnSize(0, 0, e_size + i, e_size);
        m_viewer->ShowDialogs(false);  // that nothing was found
        ASSERT_TRUE(m_viewer->SetDoc(*m_doc));
        m_viewer->FindTextAsync(u"nowhere");
        if (i % 2)
            PDFViewCtrl::PumpEvents();
    }
}

}  // namespace
}  // namespace vnx::PDF
