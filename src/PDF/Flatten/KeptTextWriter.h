#pragma once

#include <bitset>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "PDF/Content/ElementBuilderImpl.h"
#include "PDF/ElementWriter.h"
#include "PDF/Flatten/FlattenPageReader.h"
#include "PDF/Flatten/FlattenSettings.h"
#include "PDF/Text/MaskedText.h"

namespace vnx::PDF::Flatten {

/// Writes the text of a page again, above its picture: what was kept, and if wanted the rest invisibly. Forms with text
/// become new forms, and those that come out the same, on whichever page, share one.
class KeptTextWriter {
public:
    KeptTextWriter(SDF::SDFDoc& doc, const FlattenSettings& settings) : m_doc(doc), m_settings(settings) {}

    /// `page` is what shows of it.
    void WritePage(FlattenPageReader& reader, const PageElements& elements, const CommonRect& page,
                   ElementWriter& writer, bool overprint);

private:
    using Attributes = std::bitset<GState::e_null>;
    struct Placement {
        Common::Matrix2D ctm;
        double rise = 0;
        bool operator==(const Placement&) const = default;
    };
    struct Mark {
        std::optional<std::string> meaning;  ///< of its text, in hexadecimal digits
        bool is_written = false;
    };
    /// A form or the page, as far as it is written.
    struct Level {
        ElementWriter& writer;
        Common::Matrix2D to_level;  ///< from the page's space
        bool is_form;
        bool has_content = false;
        bool is_in_text = false;
        bool is_in_group = false;
        Attributes set_in_group;
        bool continues = false;  ///< the pen stands where the next run begins, unless that has another placement
        Placement placement;
        std::vector<Mark> marks;  ///< that are open
    };
    /// The source, and the marks of its elements.
    using FormKey = std::pair<const SDF::Obj*, std::string>;

    void WriteElement(const Element& element, Level& level);
    bool IsWrittenInvisibly(const Element& text) const;
    void WriteText(const Element& text, Level& level, bool invisible);
    void WriteStrokedText(const Element& text, Level& level, const Common::Matrix2D& to_level);
    void WriteShownCharacters(const Element& text, const std::vector<bool>& hidden, Level& level,
                              const Common::Matrix2D& matrix);
    void WriteRun(const Element& text, Level& level, const std::optional<Common::Matrix2D>& matrix);
    void WriteForm(const Element& form, Level& level);
    SDF::Obj* FindOrRewriteForm(const Element& form, bool is_numbered);
    SDF::Obj* RewriteForm(const Element& form);

    void BeginMark(const Element& mark, Level& level);
    void EndMark(Level& level);
    void WriteMarks(Level& level);

    void StartRun(Level& level, const Attributes& attributes);
    void EndText(Level& level);
    void Finish(Level& level);
    GStateImpl MakeState(const GState& source, const Attributes& relevant);
    void ConvertPaint(GStateImpl& state, GState::Side side);

    SDF::SDFDoc& m_doc;
    const FlattenSettings& m_settings;
    bool m_overprint = false;
    FlattenPageReader* mp_reader = nullptr;
    const PageElements* mp_elements = nullptr;
    std::optional<MaskedText> m_masked_text;
    ElementBuilderImpl m_element;
    std::map<FormKey, SDF::Obj*> m_forms;  ///< null where nothing is left
};

}  // namespace vnx::PDF::Flatten
