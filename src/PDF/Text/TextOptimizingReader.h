#pragma once

#include "PDF/ElementReader.h"
#include "PDF/Text/TextOptimizer.h"

namespace vnx::PDF {

/// Reads a page with its text merged by a `TextOptimizer`. Paths, images, shadings and forms come as they are;
/// the page's own text markers, saves and restores, and marked content are left out.
class VNX_API TextOptimizingReader final : public IElementReader {
public:
    /// Text that `layers` hides is left out.
    void Begin(const Page& page, OCG::Context* layers = nullptr);

    Element* Next() override;
    Element* Current() override { return mp_current; }

    void FormBegin() override { m_reader.FormBegin(); }
    void SoftMaskBegin(bool ignore_transform = false) override { m_reader.SoftMaskBegin(ignore_transform); }
    void PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm = false) override {
        m_reader.PatternBegin(gs, fill_pattern, reset_ctm_tfm);
    }
    void Type3FontBegin(const CharData& char_data, SDF::Obj* resources = nullptr) override {
        m_reader.Type3FontBegin(char_data, resources);
    }
    void TransparencyGroupBegin() override { m_reader.TransparencyGroupBegin(); }
    bool End() override;
    bool IsFormEmpty() override { return m_reader.IsFormEmpty(); }
    Common::Matrix2D GetPatternBaseMatrix(const GState* gs, bool fill) override {
        return m_reader.GetPatternBaseMatrix(gs, fill);
    }

private:
    Element* ReadNext();
    bool EndsLine(Element* element);
    void DropUnread();

    ElementReader m_reader;
    TextOptimizer m_optimizer;
    Element* mp_current = nullptr;
    bool m_is_pending = false;  // the reader's current element has ended a line, and waits until that is handed out
};

}  // namespace vnx::PDF
