#pragma once

#include <memory>
#include <vector>

#include "PDF/Rect.h"
#include "Platform/Printer.h"

class wxWindow;

namespace vnx::PDF {

/// The printers of the system, the one that the user has chosen, and what he wants of it.
class PrinterManager {
public:
    /// Looks for printers, which takes up to a second, and selects the default one.
    PrinterManager();

    const std::vector<Platform::PrinterEntry>& GetPrinters() const { return m_printers; }
    /// -1 when there is none.
    int GetSelection() const { return m_selection; }
    /// Starts with the printer's own settings.
    void Select(int index);
    /// Null where none answers.
    const Platform::Printer* GetPrinter() const { return m_printer.get(); }

    /// The printer's choices of paper, sides, colour and quality.
    void ShowProperties(wxWindow& parent);
    const Platform::PrintOptions& GetOptions() const { return m_options; }
    /// In points. US letter, where the printer doesn't tell.
    Rect GetPaper() const;
    bool IsColor() const;

private:
    std::vector<Platform::PrinterEntry> m_printers;
    int m_selection = -1;
    std::unique_ptr<Platform::Printer> m_printer;
    Platform::PrintOptions m_options;
};

}  // namespace vnx::PDF
