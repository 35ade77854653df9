#include "PDF/Writer/ContentOutput.h"

#include <cmath>

#include "Common/ByteSpan.h"
#include "Common/NumberText.h"
#include "SDF/Name.h"
#include "SDF/Str.h"

namespace vnx::PDF {

ContentOutput& ContentOutput::Number(double value) {
    FlushText();
    m_writer.WriteNum(value);
    m_writer.WriteUChar(' ');
    return *this;
}

ContentOutput& ContentOutput::Numbers(std::span<const double> values) {
    for (const double value : values)
        Number(value);
    return *this;
}

ContentOutput& ContentOutput::Matrix(const Common::Matrix2D& m) {
    FlushText();
    for (const double factor : {m.m_a, m.m_b, m.m_c, m.m_d})  // it may be applied to the coordinates of a map
        m_writer.WriteString(Common::DoubleToAscii(factor, Common::e_nine_digits) + ' ');
    return Number(m.m_h).Number(m.m_v);
}

ContentOutput& ContentOutput::Name(std::string_view name) { return Object(SDF::Name(name)); }

ContentOutput& ContentOutput::Object(const SDF::Obj& obj) {
    FlushText();
    obj.Write(m_writer);
    m_writer.WriteUChar(' ');
    return *this;
}

ContentOutput& ContentOutput::ObjectLater(const SDF::Obj& obj) {
    m_late_objects.push_back({GetWritten().size(), &obj});
    return *this;
}

ContentOutput& ContentOutput::Text(std::string_view text) {
    FlushText();
    m_writer.WriteString(text);
    return *this;
}

void ContentOutput::ShowText(double adjustment, std::span<const uint8_t> text) {
    if (adjustment != 0 || m_runs.empty())
        m_runs.push_back({adjustment, {}});
    m_runs.back().text += Common::AsText(text);
}

void ContentOutput::WriteRuns() {
    const bool is_plain = m_runs.size() == 1 && m_runs[0].adjustment == 0;
    if (!is_plain)
        m_writer.WriteUChar('[');
    for (const Run& run : m_runs) {
        const bool is_long = std::abs(run.adjustment) > 32767;  // PDF/A-1 allows only integers beyond it
        if (run.adjustment != 0)
            m_writer.WriteNum(is_long ? std::round(run.adjustment) : run.adjustment);
        SDF::Str(run.text).Write(m_writer);
    }
    m_writer.WriteString(is_plain ? " Tj\r" : "] TJ\r");
    m_runs.clear();
}

std::span<const uint8_t> ContentOutput::GetWritten() {
    FlushText();
    m_writer.Flush();
    return m_buffer.GetData();
}

std::span<const uint8_t> ContentOutput::GetData() {
    const std::span<const uint8_t> written = GetWritten();
    if (m_late_objects.empty())
        return written;
    m_completed.clear();
    const auto append = [this](std::span<const uint8_t> part) {
        m_completed.insert(m_completed.end(), part.begin(), part.end());
    };
    size_t done = 0;
    for (const auto& [offset, obj] : m_late_objects) {
        append(written.subspan(done, offset - done));
        append(ContentOutput().Object(*obj).GetData());
        done = offset;
    }
    append(written.subspan(done));
    return m_completed;
}

}  // namespace vnx::PDF
