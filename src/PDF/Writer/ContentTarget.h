#pragma once

#include <memory>

#include "PDF/ElementWriter.h"
#include "PDF/Writer/ContentOutput.h"
#include "PDF/Writer/ResourceNamer.h"

namespace vnx::PDF {

/// Where a writer's content goes: into a page, or into a stream of its own. Nothing is changed before Finish.
class ContentTarget {
public:
    static std::unique_ptr<ContentTarget> ForPage(const Page& page, ElementWriter::WriteMode mode, bool page_coord_sys,
                                                  SDF::Obj* resources);
    /// A null `stream` is made at the end.
    static std::unique_ptr<ContentTarget> ForStream(SDF::SDFDoc& doc, SDF::Obj* stream);

    virtual ~ContentTarget() = default;

    SDF::SDFDoc& GetDoc() const { return m_doc; }
    virtual ResourceNamer MakeNamer(uint32_t& next_number) const { return {m_doc, nullptr, next_number}; }
    virtual void WritePrologue(ContentOutput&) const {}
    /// Stores content and resources, and returns the stream.
    virtual SDF::Obj* Finish(ContentOutput& out, ResourceNamer& names, size_t open_groups, bool compress) = 0;

protected:
    explicit ContentTarget(SDF::SDFDoc& doc) : m_doc(doc) {}

    SDF::SDFDoc& m_doc;
};

}  // namespace vnx::PDF
