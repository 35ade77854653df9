#include "PDF/ElementWriter.h"

#include "Common/Exception.h"
#include "PDF/Writer/ElementWriterImpl.h"

namespace vnx::PDF {

namespace {

const Element& Require(const Element* element) {
    VNX_CHECK(element, "Operation on invalid object");
    return *element;
}

}  // namespace

ElementWriter::ElementWriter() = default;
ElementWriter::~ElementWriter() = default;

void ElementWriter::Begin(const Page& page, WriteMode placement, bool page_coord_sys, bool compress,
                          SDF::Obj* resources) {
    mp_impl.reset();
    auto target = ContentTarget::ForPage(page, placement, page_coord_sys, resources);
    mp_impl = std::make_unique<ElementWriterImpl>(std::move(target), compress, m_next_resource_number);
}

void ElementWriter::Begin(SDF::SDFDoc& doc, bool compress) {
    mp_impl =
        std::make_unique<ElementWriterImpl>(ContentTarget::ForStream(doc, nullptr), compress, m_next_resource_number);
}

void ElementWriter::Begin(SDF::Obj* stream_to_modify, bool compress) {
    mp_impl.reset();
    VNX_CHECK(stream_to_modify && stream_to_modify->IsStream(), "Operation on invalid object");
    auto target = ContentTarget::ForStream(*stream_to_modify->GetDoc(), stream_to_modify);
    mp_impl = std::make_unique<ElementWriterImpl>(std::move(target), compress, m_next_resource_number);
}

SDF::Obj* ElementWriter::End() {
    SDF::Obj* stream = GetImpl().End();
    mp_impl.reset();
    return stream;
}

void ElementWriter::FollowChangeLists() { GetImpl().FollowChangeLists(); }

void ElementWriter::WriteElement(const Element* element) { GetImpl().WriteElement(Require(element)); }
void ElementWriter::ContinueText(double adjustment, std::span<const uint8_t> text_data) {
    GetImpl().ContinueText(adjustment, text_data);
}
void ElementWriter::WritePlacedElement(const Element* element) { GetImpl().WritePlacedElement(Require(element)); }

void ElementWriter::BeginOpenMark(const Element* mark) { GetImpl().BeginOpenMark(Require(mark)); }

void ElementWriter::BeginGroup() { GetImpl().BeginGroup(); }
void ElementWriter::EndGroup() { GetImpl().EndGroup(); }

void ElementWriter::WriteGStateChanges(Element* element) {
    GetImpl().WriteGState(Require(element));
    if (GState& state = *element->GetGState(); state.GetTransform() != Common::Matrix2D()) {
        const Common::Matrix2D ctm = state.GetCTM();
        state.SetTransform({});
        state.SetCTM(ctm);
    }
}

void ElementWriter::WriteBuffer(std::span<const uint8_t> data) { GetImpl().GetOutput().Raw().WriteBuffer(data); }
void ElementWriter::WriteString(std::string_view text) { GetImpl().GetOutput().Raw().WriteString(text); }

void ElementWriter::Flush() {
    if (mp_impl)
        mp_impl->GetOutput().FlushText();
}

size_t ElementWriter::GetOpenGroupCount() const { return mp_impl ? mp_impl->GetOpenGroupCount() : 0; }

ElementWriterImpl& ElementWriter::GetImpl() const {
    VNX_CHECK(mp_impl, "ElementWriter::Begin() was not called");
    return *mp_impl;
}

}  // namespace vnx::PDF
