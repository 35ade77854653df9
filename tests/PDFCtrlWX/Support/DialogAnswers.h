#pragma once

#include <gtest/gtest.h>
#include <wx/dialog.h>
#include <wx/timer.h>

#include <functional>
#include <vector>

namespace vnx::PDF {

/// Answers dialogs as a user would, in the order in which they open.
class DialogAnswers : public wxTimer {
public:
    using Answer = std::function<void(wxDialog&)>;

    explicit DialogAnswers(std::vector<Answer> answers) : m_answers(std::move(answers)) { Start(2); }
    ~DialogAnswers() override { EXPECT_EQ(m_count, m_answers.size()) << "dialogs opened"; }

    static void Press(wxWindow& window, int id) {
        wxWindow* const button = window.FindWindow(id);
        ASSERT_TRUE(button) << id;
        wxCommandEvent event(wxEVT_BUTTON, id);
        event.SetEventObject(button);
        button->GetEventHandler()->ProcessEvent(event);
    }
    static void PressOK(wxDialog& dialog) { Press(dialog, wxID_OK); }
    static void Cancel(wxDialog& dialog) { Press(dialog, wxID_CANCEL); }

private:
    void Notify() override {
        for (wxWindow* const window : wxTopLevelWindows)
            if (auto* const closed = dynamic_cast<wxDialog*>(window); closed && !closed->IsModal())
                closed->SetName("dialog");  // it may open again
        wxWindow* const last = wxTopLevelWindows.empty() ? nullptr : wxTopLevelWindows.GetLast()->GetData();
        auto* const dialog = dynamic_cast<wxDialog*>(last);
        if (!dialog || !dialog->IsModal() || dialog->GetName() == "answered")
            return;
        dialog->SetName("answered");
        const size_t index = m_count++;
        dialog->CallAfter([this, dialog, index] {
            index < m_answers.size() ? m_answers[index](*dialog) : Cancel(*dialog);
            if (!dialog->IsModal())
                dialog->SetName("shown before");  // it may be shown again
        });
    }

    const std::vector<Answer> m_answers;
    size_t m_count = 0;
};

}  // namespace vnx::PDF
