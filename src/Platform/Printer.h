#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Common/CancelFlag.h"
#include "Common/Export.h"

namespace vnx::Platform {

/// The formats that printers take, as MIME types. Those that don't take PDF take this raster.
inline constexpr const char* e_pdf_format = "application/pdf";
inline constexpr const char* e_raster_format = "image/pwg-raster";

/// What a job asks of its printer. The first value of each leaves the choice to the printer, and so does one that it
/// doesn't have. Lengths are in points.
struct PrintOptions {
    enum Sides { e_any_sides, e_one_sided, e_long_edge, e_short_edge };
    enum Color { e_any_color, e_color, e_monochrome };
    enum Quality { e_any_quality, e_draft, e_normal, e_high };

    double paper_width = 0;
    double paper_height = 0;
    int copies = 1;
    bool collate = true;
    Sides sides = e_any_sides;
    Color color = e_any_color;
    Quality quality = e_any_quality;
    int dpi = 0;
};

/// The white edges that the printer leaves, in points.
struct PaperMargins {
    double left = 0, bottom = 0, right = 0, top = 0;
};

struct PrinterPaper {
    std::string name;   ///< such as "iso_a4_210x297mm"
    std::string title;  ///< for people
    double width, height;
    PaperMargins margins;
};

/// What the list of printers tells.
struct PrinterEntry {
    std::string name;
    std::string make;     ///< make and model
    std::string address;  ///< without a user's name and password
    bool is_default = false;
};

/// Looks on the network too, for up to a second. Empty where the print server doesn't answer.
VNX_API std::vector<PrinterEntry> ListPrinters();

/// Empty when there is none.
VNX_API std::string GetDefaultPrinter();

/// Whether the print system knows a printer of that name.
VNX_API bool HasPrinter(const std::string& name);

/// A connection to one printer.
class VNX_API Printer {
public:
    /// By its name, or by an address that begins with "ipp://" or "ipps://"; the default printer for an empty one.
    /// Throws when it doesn't answer.
    explicit Printer(const std::string& name);
    ~Printer();

    /// The printer's own settings, with the paper that it takes unless a job asks for another.
    PrintOptions GetDefaults() const;
    std::vector<PrinterPaper> GetPapers() const;
    /// Of an upright sheet, whichever way round the size is given. What the printer doesn't know gets the margins of
    /// its own paper.
    PaperMargins GetMargins(double width, double height) const;
    /// Without the value that leaves the choice to the printer.
    std::vector<PrintOptions::Sides> GetSides() const;
    std::vector<PrintOptions::Quality> GetQualities() const;
    /// For documents of that format, ascending.
    std::vector<int> GetResolutions(const std::string& format = e_pdf_format) const;
    /// Also where the printer doesn't tell.
    bool IsColor() const;
    bool Takes(const std::string& format) const;

    /// One of the printer's attributes, as text with commas between its values; empty when it has none.
    std::string GetAttribute(const char* name) const;

    /// Hands the file over and returns the number of the job. Throws when the printer refuses it. A cancelled job is
    /// taken back, and gives 0.
    int Print(const std::string& path, const std::string& format, const std::string& title, const PrintOptions& options,
              const Common::CancelFlag* cancel = nullptr);
    void Cancel(int job);

private:
    struct Connection;
    std::unique_ptr<Connection> mp_connection;
};

}  // namespace vnx::Platform
