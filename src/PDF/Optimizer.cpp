#include "PDF/Optimizer.h"

#include "PDF/Optimize/OptimizerImpl.h"
#include "PDF/PDFDoc.h"

namespace vnx::PDF {

void Optimizer::Optimize(PDFDoc& doc, const OptimizerSettings& settings) {
    OptimizerImpl optimizer(doc, settings);
    optimizer.Begin();
    for (PageIterator page = doc.PageBegin(); page != doc.PageEnd(); ++page)
        optimizer.ProcessPage(*page);
    optimizer.Finish();
}

}  // namespace vnx::PDF
