#include <gtest/gtest.h>
#include <wx/textctrl.h>

#include "PDFCtrlWX/Dialogs/Properties/DocumentPropertyDialog.h"
#include "PDFCtrlWX/Support/Controls.h"
#include "PDFCtrlWX/Support/DialogAnswers.h"
#include "PDFCtrlWX/Support/TestDialogView.h"
#include "SDF/Security/StdSecurityHandler.h"

namespace vnx::PDF {
namespace {

constexpr int e_title = 1;  // among the boxes for text

/// Protected by the passwords "user" and "owner". Nobody but the owner may change it.
PDFDoc OpenProtected(const char* password) {
    PDFDoc doc;
    doc.PagePushBack(doc.PageCreate());
    auto handler = std::make_unique<SDF::StdSecurityHandler>(SDF::StdSecurityHandler::e_AES_256);
    handler->ChangeUserPassword("user");
    handler->ChangeMasterPassword("owner");
    handler->SetPermission(SDF::SecurityHandler::e_doc_modify, false);
    doc.SetSecurityHandler(std::move(handler));
    const char* bytes;
    size_t size;
    doc.Save(bytes, size);
    PDFDoc opened(std::span(reinterpret_cast<const uint8_t*>(bytes), size));
    EXPECT_TRUE(opened.InitStdSecurityHandler(password));
    return opened;
}

TEST(DocumentPropertyDialog, StoresOnlyAfterOK) {
    PDFDoc doc;  // without pages
    TestDialogView view(&doc);
    for (const int answer : {wxID_CANCEL, wxID_OK}) {
        const DialogAnswers answers({[&](wxDialog& dialog) {
            GetControl<wxTextCtrl>(dialog, e_title).SetValue("R&D");
            DialogAnswers::Press(dialog, answer);
        }});
        ShowDocumentProperties(view);
        EXPECT_EQ(doc.GetDocInfo().GetTitle(), UString(answer == wxID_OK ? u"R&D" : u""));
    }
    ++view.m_doc_count;
    view.m_doc = nullptr;
    ShowDocumentProperties(view);  // nothing to show
}

TEST(DocumentPropertyDialog, ForgetsADocumentThatIsGone) {
    auto doc = std::make_unique<PDFDoc>();
    TestDialogView view(doc.get());
    const DialogAnswers answers({[&](wxDialog& dialog) {
        GetControl<wxTextCtrl>(dialog, e_title).SetValue("late");
        ++view.m_doc_count;
        view.m_doc = nullptr;
        doc.reset();
        DialogAnswers::PressOK(dialog);
    }});
    ShowDocumentProperties(view);
}

TEST(DocumentPropertyDialog, RefusesWhatTheDocumentForbids) {
    PDFDoc doc = OpenProtected("user");
    TestDialogView view(&doc);
    const DialogAnswers answers({[&](wxDialog& dialog) {
                                     GetControl<wxTextCtrl>(dialog, e_title).SetValue("mine");
                                     DialogAnswers::PressOK(dialog);
                                 },
                                 &DialogAnswers::PressOK});
    ShowDocumentProperties(view);
    EXPECT_TRUE(doc.GetDocInfo().GetTitle().Empty());
}

TEST(DocumentPropertyDialog, OnlyTheOwnerRemovesSecurity) {
    for (const char* const password : {"wrong", "user", "owner"}) {
        const bool is_owner = password == std::string("owner");
        PDFDoc doc = OpenProtected("user");
        TestDialogView view(&doc);
        const auto choose_no_security = [&](wxDialog& dialog) {
            wxChoice& method = GetControl<wxChoice>(dialog);
            Choose(method, 0);
            EXPECT_EQ(method.GetSelection(), is_owner ? 0 : 1) << password;
            DialogAnswers::PressOK(dialog);
        };
        const auto enter_password = [&](wxDialog& prompt) {
            GetControl<wxTextCtrl>(prompt, 0).SetValue(password);
            DialogAnswers::PressOK(prompt);
        };
        std::vector<DialogAnswers::Answer> all = {choose_no_security, enter_password};
        if (!is_owner)
            all.push_back(&DialogAnswers::PressOK);  // the message
        const DialogAnswers answers(all);
        ShowDocumentProperties(view);
        EXPECT_EQ(doc.GetSecurityHandler() == nullptr, is_owner) << password;
    }
}

TEST(DocumentPropertyDialog, WhatIsTypedReplacesARefusedPassword) {
    PDFDoc doc = OpenProtected("user");
    TestDialogView view(&doc);
    const auto choose_no_security_twice = [](wxDialog& dialog) {
        Choose(GetControl<wxChoice>(dialog), 0);
        Choose(GetControl<wxChoice>(dialog), 0);
        DialogAnswers::PressOK(dialog);
    };
    const auto type = [](const char* password) {
        return [password](wxDialog& prompt) {
            GetControl<wxTextCtrl>(prompt, 0).WriteText(password);
            DialogAnswers::PressOK(prompt);
        };
    };
    const DialogAnswers answers({choose_no_security_twice, type("wrong"), &DialogAnswers::PressOK, type("owner")});
    ShowDocumentProperties(view);
    EXPECT_EQ(doc.GetSecurityHandler(), nullptr);
}

}  // namespace
}  // namespace vnx::PDF
