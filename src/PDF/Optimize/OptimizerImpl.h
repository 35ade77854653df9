#pragma once

#include "PDF/Optimize/ContentSurvey.h"
#include "PDF/Optimizer.h"

namespace vnx::PDF {

/// The work of `Optimizer`, in steps for converters: `Begin`, then `ProcessPage` for each page, then `Finish`.
class OptimizerImpl {
public:
    OptimizerImpl(PDFDoc& doc, const OptimizerSettings& settings);

    /// Off: streams are coded as before, and only pages lose entries.
    bool m_full_optimization = true;

    void Begin();
    /// Images that only pages without `collect_images` show stay as they are.
    void ProcessPage(const Page& page, bool collect_images = true);
    void Finish();

    /// The codes that the pages so far show in each font, by its object number.
    const Optimize::ContentSurvey::Fonts& GetFonts() const { return m_survey.GetFonts(); }

private:
    void OptimizeImages();
    void ReplaceFonts();

    PDFDoc& m_doc;
    const OptimizerSettings m_settings;
    Optimize::ContentSurvey m_survey;
};

}  // namespace vnx::PDF
