#pragma once

#include <memory>
#include <string_view>

#include "Common/CancelFlag.h"
#include "Common/Export.h"
#include "PDF/IPDFElementReader.h"

namespace vnx::PDF {

class ElementReaderImpl;
class ShadowElement;

/// Reads the elements of a page or of any content stream, which may change meanwhile: it goes on with the old ones.
///
///     reader.Begin(page);
///     while (Element* element = reader.Next())
///         ...
///     reader.End();
class VNX_API ElementReader final : public IPDFElementReader {
public:
    /// With the overlay, changes made to an element or its state last until the next call and leave the reading
    /// alone. Without it, a changed state holds for the elements that follow.
    explicit ElementReader(bool use_overlay = false);
    ~ElementReader() override;

    void Begin(const Page& page, OCG::Context* context = nullptr) override;
    void Begin(SDF::Obj* content_stream, SDF::Obj* resource_dict = nullptr, OCG::Context* context = nullptr,
               bool ignore_matrix = true) override;
    Element* Next() override;
    Element* Current() override;
    void FormBegin() override;
    void SoftMaskBegin(bool ignore_transform = false) override;
    void PatternBegin(const GState* gs, bool fill_pattern, bool reset_ctm_tfm = false) override;
    void Type3FontBegin(const CharData& char_data, SDF::Obj* resources = nullptr) override;
    void TransparencyGroupBegin() override;
    bool End() override;
    bool IsLevelWithheld() override;
    bool IsFormEmpty() override;
    Common::Matrix2D GetPatternBaseMatrix(const GState* gs, bool fill) override;
    RepeatBudget* GetRepeatBudget() override;
    void SetCancelFlag(const Common::CancelFlag* cancel) override;

    GSChangesIterator ChangesBegin() override;
    GSChangesIterator ChangesEnd() override;
    bool IsChanged(GState::GStateAttribute attribute) override;
    void ClearChangeList() override;

    /// Resources by name, from the innermost level outwards. These never throw: null when there is none,
    /// for a font the document's default font.
    SDF::Obj* GetFont(std::string_view name) const;
    SDF::Obj* GetXObject(std::string_view name) const;
    SDF::Obj* GetShading(std::string_view name) const;
    SDF::Obj* GetColorSpace(std::string_view name) const;
    SDF::Obj* GetPattern(std::string_view name) const;
    SDF::Obj* GetExtGState(std::string_view name) const;

private:
    Element* Present(Element* element);

    std::unique_ptr<ElementReaderImpl> mp_impl;
    std::unique_ptr<ShadowElement> mp_overlay;
};

}  // namespace vnx::PDF
