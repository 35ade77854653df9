#include "SDF/Save/Linearize/LinearizedWriter.h"

#include "Common/ProgressMonitor.h"
#include "Filters/CountFilter.h"
#include "Filters/Deflater.h"
#include "SDF/Save/Linearize/HintStream.h"
#include "SDF/Save/Linearize/LinInfo.h"
#include "SDF/Save/SavedObjects.h"
#include "SDF/Save/XRefWriter.h"

namespace vnx::SDF {
namespace {

/// The start of the file tells where everything else lies. It is left blank at first and written last.
class LinearizedWriter {
public:
    LinearizedWriter(DocImpl& doc, const SaveRequest& request, LinInfo& info, SavedFile& file, Filters::Filter& output)
        : m_doc(doc),
          m_request(request),
          m_info(info),
          m_file(file),
          m_writer(doc, request, file, output),
          m_out(m_writer.GetOutput()) {}

    void Write() {
        if (m_request.progress) {
            m_request.progress->SetRange(0, 2 * static_cast<int>(m_info.units.size()));  // measured, then written
            m_request.progress->SetStep(1);
        }
        PackObjectStreams(m_info.object_streams, m_writer.GetStyle());
        MeasureUnits();

        m_writer.WriteHeader(m_request.header);
        m_dict_position = m_writer.GetPosition();
        m_first_xref_position = m_dict_position + e_dict_room;
        m_body_position = m_first_xref_position + EstimateFirstXRef();
        FillUpTo(m_body_position, ' ');

        WriteUnits(m_info.GetUnits(Section::e_document));
        WriteHintStream();
        WriteUnits(m_info.GetFirstPage());
        m_first_page_end = m_writer.GetPosition();
        WriteUnits(m_info.GetUnits(Section::e_page, Section::e_other));
        WriteMainXRef();
        const uint64_t file_length = m_writer.GetPosition();
        m_out.FlushAll();

        m_out.Seek(m_dict_position);
        WriteDict(file_length);
        WriteFirstXRef();
        m_out.FlushAll();

        m_file.info.first_obj_num = m_info.dict_num;
        m_file.info.last_xref_offset = m_first_xref_position;
        m_file.info.updates.clear();
        m_file.previous_xref_offset = m_main_xref_position;
    }

private:
    /// Enough for numbers of twelve digits.
    static constexpr uint64_t e_dict_room = 150;

    void WriteUnit(IndirectWriter& writer, const LinInfo::Unit& unit) const {
        if (m_request.progress)
            m_request.progress->StepIt();
        if (unit.record)
            writer.WriteIndirectObj(*unit.record, unit.record->Resolve(false));
        else
            writer.WriteObjectStream(m_info.object_streams[unit.object_stream]);
    }

    void MeasureUnits() {
        Filters::CountFilter counter;
        IndirectWriter writer(m_doc, m_request, m_file, counter, IndirectWriter::e_measure);
        for (LinInfo::Unit& unit : m_info.units) {
            const uint64_t start = writer.GetPosition();
            WriteUnit(writer, unit);
            unit.size = writer.GetPosition() - start;
        }
    }

    void WriteUnits(std::span<const LinInfo::Unit> units) {
        for (const LinInfo::Unit& unit : units) {
            const uint64_t start = m_writer.GetPosition();
            WriteUnit(m_writer, unit);
            VNX_CHECK(m_writer.GetPosition() - start == unit.size, "Linearization Failed.");
        }
    }

    /// At most: rows that don't compress, the trailer's own entries, and the keywords around them.
    uint64_t EstimateFirstXRef() const {
        Filters::CountFilter counter;
        Filters::FilterWriter trailer(counter);
        ObjWriter(trailer, m_writer.GetStyle()).Write(*CopyTrailer(m_doc));
        const uint64_t count = m_info.size - m_info.dict_num;
        return trailer.Tell() + (m_file.info.has_xref_streams ? 8 * count + 300 : 20 * count + 100);
    }

    void FillUpTo(uint64_t end, char filler) {
        const uint64_t position = m_writer.GetPosition();
        VNX_CHECK(position <= end, "XRef Estimate error occurred");
        m_out.WriteString(std::string(end - position, filler));
    }

    void WriteHintStream() {
        m_hint_position = m_writer.GetPosition();
        Dict dict;
        const std::vector<uint8_t> tables = BuildHintStream(m_info, m_hint_position, dict);
        m_writer.WriteStream(m_info.hint_stream_num, dict, Filters::FlateCompress(tables));
        m_hint_length = m_writer.GetPosition() - m_hint_position;
    }

    void WriteMainXRef() {
        m_main_entries_position = m_main_xref_position = m_writer.GetPosition();
        m_file.List(0, {Indirect::e_free, 0, UINT16_MAX});
        XRefWriter section(m_writer, m_file, 0, m_info.dict_num);
        if (m_file.info.has_xref_streams) {
            section.WriteXRefStream(m_info.main_xref_num, *CopyTrailer(m_doc), 0);
        } else {
            m_main_entries_position = section.WriteXRefTable();
            section.WriteTrailer(*CopyTrailer(m_doc), 0);  // LibreOffice goes by the last trailer of a file
        }
        m_out.WriteString("startxref\r" + std::to_string(m_first_xref_position) + "\r%%EOF\r");
    }

    void WriteDict(uint64_t file_length) {
        const auto entry = [](const char* key, uint64_t value) { return key + std::to_string(value); };
        m_writer.BeginObject({m_info.dict_num, 0});
        m_out.WriteString("<</Linearized 1" + entry("/L ", file_length) + entry("/H [ ", m_hint_position) +
                          entry(" ", m_hint_length) + entry(" ]/O ", m_info.GetFirstPage().front().obj_num) +
                          entry("/E ", m_first_page_end) + entry("/N ", m_info.shared_references.size()) +
                          entry("/T ", m_main_entries_position - 1) + ">>");
        m_writer.EndObject();
        FillUpTo(m_first_xref_position - 1, ' ');
        m_out.WriteUChar('\r');
    }

    void WriteFirstXRef() {
        XRefWriter section(m_writer, m_file, m_info.dict_num, m_info.size);
        const ObjPtr trailer = CopyTrailer(m_doc);
        if (m_file.info.has_xref_streams) {
            section.WriteXRefStream(m_info.first_xref_num, *trailer, m_main_xref_position);
        } else {
            section.WriteXRefTable();
            section.WriteTrailer(*trailer, m_main_xref_position);
        }
        m_out.WriteString("startxref\r 0\r%%EOF\r");
        FillUpTo(m_body_position, '\r');
    }

    DocImpl& m_doc;
    const SaveRequest& m_request;
    LinInfo& m_info;
    SavedFile& m_file;
    IndirectWriter m_writer;
    Filters::FilterWriter& m_out;

    uint64_t m_dict_position = 0, m_first_xref_position = 0, m_body_position = 0;
    uint64_t m_hint_position = 0, m_hint_length = 0, m_first_page_end = 0;
    uint64_t m_main_xref_position = 0, m_main_entries_position = 0;
};

}  // namespace

void SaveLinearized(DocImpl& doc, const SaveRequest& request, SavedFile& file, Filters::Filter& output) {
    file.info.has_xref_streams = !request.Has(SDFDoc::e_compatibility);
    file.info.is_repaired = file.info.is_full_save_required = false;
    LinInfo info = LinearizeObjects(doc, file.info.has_xref_streams);
    file.numbers = std::move(info.numbers);
    AnnounceLosses(doc, [&file](uint32_t obj_num) { return obj_num == 0 || file.numbers[obj_num] != 0; });
    file.entries.resize(info.size);
    LinearizedWriter(doc, request, info, file, output).Write();
}

}  // namespace vnx::SDF
