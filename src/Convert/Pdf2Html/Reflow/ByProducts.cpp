#include "Convert/Pdf2Html/Reflow/ByProducts.h"

#include <filesystem>

#include "Common/ByteSpan.h"
#include "Common/PathKey.h"
#include "Convert/Pdf2Html/Reflow/ConversionReport.h"
#include "FDF/FDFDoc.h"
#include "Filters/WriteFileSafely.h"
#include "PDF/Pages/PageImporter.h"
#include "Platform/File.h"
#include "SDF/Damage.h"

namespace vnx::pdf2html {

ByProductWriter::ByProductWriter(const ReflowByProducts& wanted, const PDF::PDFDoc& doc, const UString& folder,
                                 const UString& stem)
    : m_wanted(wanted), m_doc(doc), m_path(folder + u"/" + stem) {
    if (wanted.has_debug_pages)
        m_debug_pages.emplace(doc);
    if (wanted.has_tagged_copy)
        m_tagged_copy.emplace(doc);
    m_squares.file_reference = doc.GetFileName();
    if (wanted.report) {
        const auto squares = std::filesystem::path(Common::ToPath(doc.GetFileName())).replace_extension("xfdf");
        wanted.report->AddDocument(doc.GetFileName(), folder,
                                   Platform::GetFileStamp(squares)
                                       ? ReadSquareAnnotations(UString::FromUtf8(squares.native()))
                                       : DLA::SquareRegionSet());
    }
}

void ByProductWriter::AddPage(const DLA::PageStore& page, int page_num) {
    const auto note = [&](const Common::Exception& failure) {
        SDF::NoteDamage(m_doc.GetSDFDoc(), {.message = failure.GetMessage(), .page = page_num});
    };
    if (m_tagged_copy)
        SDF::SurviveDamage([&] { m_tagged_copy->TagPage(page_num); }, note);
    if (m_debug_pages)
        SDF::SurviveDamage([&] { m_debug_pages->Draw(page, page_num); }, note);
    if (m_wanted.has_xfdf || m_wanted.has_marked_copy)
        AddTableSquares(page, page_num - 1, m_squares);
    if (m_wanted.report)
        m_wanted.report->AddPage(page, page_num - 1);
}

void ByProductWriter::Finish() {
    if (m_debug_pages)
        m_debug_pages->Save(m_path);
    if (m_tagged_copy)
        m_tagged_copy->Save(m_path + u"_Tagged.pdf");
    const std::string xfdf = MakeXfdf(m_squares);
    if (m_wanted.has_xfdf)
        Filters::WriteFileSafely(m_path + u".xfdf",
                                 [&](Filters::FilterWriter& out) { out.WriteBuffer(Common::AsBytes(xfdf)); });
    if (m_wanted.has_marked_copy) {
        PDF::PDFDoc marked = PDF::CopyForConversion(m_doc);
        marked.FDFMerge(*FDF::FDFDoc::CreateFromXFDF(UString::FromUtf8(xfdf)));
        marked.GetSDFDoc().Save(m_path + u"_Marked.pdf", SDF::SDFDoc::e_remove_unused, nullptr, "%PDF-1.5");
    }
    if (m_wanted.report)
        AppendReportRow();
}

void ByProductWriter::AppendReportRow() const {
    const auto document = Platform::GetFileStamp(Common::ToPath(m_doc.GetFileName()));
    const std::string row =
        m_wanted.report->MakeDocumentRow(std::clock() - m_start, document ? document->size >> 10 : 0);
    const std::string path = Common::ToPath(m_wanted.report->GetFileName());
    if (const auto file = Platform::File::Open(path, Platform::File::e_append))
        file->WriteAt(file->GetSize(), Common::AsBytes(row));
    else
        SDF::NoteDamage(m_doc.GetSDFDoc(), {.message = "Unable to open the report " + path});
}

}  // namespace vnx::pdf2html
