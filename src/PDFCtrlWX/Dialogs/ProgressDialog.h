#pragma once

#include <wx/progdlg.h>

#include <chrono>
#include <optional>

#include "Common/ProgressMonitor.h"

namespace vnx::PDF {

class DialogView;

/// Shows how far an operation on pages has come. That handles events: the view knows as long that one is running.
class ProgressDialog : public Common::ProgressMonitor {
public:
    /// Positions count from 0 to `maximum`. It disappears once that is reached.
    ProgressDialog(DialogView& view, const char* title, const char* message, int maximum);
    ~ProgressDialog() override;

    /// The range stays as it was made.
    void SetRange(int /*start*/, int /*finish*/) override {}
    void GetRange(int& start, int& finish) const override;
    int GetPos() const override { return m_pos; }
    /// Throws beyond the range.
    int SetPos(int pos) override;
    int OffsetPos(int offset) override { return SetPos(m_pos + offset); }
    int SetStep(int step) override { return std::exchange(m_step, step); }
    int StepIt() override { return OffsetPos(m_step); }

private:
    DialogView& m_view;
    std::optional<wxProgressDialog> m_dialog;
    const int m_maximum;
    int m_pos = 0, m_step = 1;
    std::chrono::steady_clock::time_point m_last_drawn;
};

}  // namespace vnx::PDF
