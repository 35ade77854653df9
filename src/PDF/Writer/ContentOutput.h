#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Common/Matrix2D.h"
#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// The text of a content stream in the making: `out.Name("F0").Number(12).Op("Tf")`.
/// Shown text is held back until something else follows, so that runs join into one operator.
class ContentOutput {
public:
    ContentOutput& Number(double value);
    ContentOutput& Numbers(std::span<const double> values);
    ContentOutput& Matrix(const Common::Matrix2D& matrix);
    ContentOutput& Name(std::string_view name);
    ContentOutput& Object(const SDF::Obj& obj);
    /// As it will be when the data is asked for, and until then it must live.
    ContentOutput& ObjectLater(const SDF::Obj& obj);
    /// Syntax as it stands, with no space added.
    ContentOutput& Text(std::string_view text);
    /// Ends the line.
    void Op(std::string_view name) { Text(name).m_writer.WriteUChar('\r'); }

    /// `adjustment` moves the pen before the text, as a number in a "TJ" array does.
    void ShowText(double adjustment, std::span<const uint8_t> text);
    void FlushText() {
        if (!m_runs.empty())
            WriteRuns();
    }

    /// Passes the text that is held back.
    Filters::FilterWriter& Raw() { return m_writer; }
    /// Good until more is written.
    std::span<const uint8_t> GetData();

private:
    struct Run {
        double adjustment;
        std::string text;
    };

    struct LateObject {
        size_t offset;
        const SDF::Obj* obj;
    };

    void WriteRuns();
    std::span<const uint8_t> GetWritten();

    Filters::MemoryFilter m_buffer{1024};
    Filters::FilterWriter m_writer{m_buffer};
    std::vector<Run> m_runs;
    std::vector<LateObject> m_late_objects;
    std::vector<uint8_t> m_completed;  ///< the data with them
};

}  // namespace vnx::PDF
