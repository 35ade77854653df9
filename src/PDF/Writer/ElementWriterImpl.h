#pragma once

#include <memory>

#include "PDF/Writer/ContentTarget.h"
#include "PDF/Writer/GStateEmitter.h"

namespace vnx::PDF {

/// One piece of content from Begin to End: the operators of the elements themselves.
class ElementWriterImpl {
public:
    ElementWriterImpl(std::unique_ptr<ContentTarget> target, bool compress, uint32_t& next_resource_number);

    void FollowChangeLists() { m_state.FollowChangeLists(); }
    void WriteElement(const Element& element);
    void WritePlacedElement(const Element& element);
    void BeginOpenMark(const Element& mark);
    void BeginGroup() { m_state.BeginGroup(); }
    void EndGroup() { m_state.EndGroup(); }
    void ContinueText(double adjustment, std::span<const uint8_t> text_data);
    void WriteGState(const Element& element) { m_state.Write(element); }
    SDF::Obj* End() { return mp_target->Finish(m_out, m_resources, GetOpenGroupCount(), m_compress); }

    ContentOutput& GetOutput() { return m_out; }
    size_t GetOpenGroupCount() const { return m_state.GetOpenGroupCount(); }

private:
    void WritePath(const Element& path);
    void WriteSegments(const PathData& path);
    void WriteText(const Element& text);
    void WriteTextNewLine(const Element& new_line);
    void WriteInlineImage(const Element& image);
    void WriteTag(const Element& mark);
    void WriteMarkedContent(const Element& mark, const char* op, const char* op_with_properties);
    void WriteResource(ResourceNamer::Kind kind, const SDF::Obj* resource, const char* op);

    std::unique_ptr<ContentTarget> mp_target;
    bool m_compress;
    ContentOutput m_out;
    ResourceNamer m_resources;
    GStateEmitter m_state;
    SDF::Obj* mp_subst_codes = nullptr;  ///< of the last text's font, if saving completes that
    size_t m_code_length = 1;
};

}  // namespace vnx::PDF
