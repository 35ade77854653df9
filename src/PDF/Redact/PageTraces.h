#pragma once

#include <unordered_set>

#include "PDF/Page.h"
#include "PDF/Redact/Coverage.h"

namespace vnx::SDF {
class Indirect;
class SDFDoc;
}  // namespace vnx::SDF

/// What a document holds of a page's content beside the content itself.
namespace vnx::PDF::Redact {

/// Whether a dictionary has a text that stands for content: what it says, describes or abbreviates.
bool HasReplacementText(const SDF::Obj& dict);
void EraseReplacementText(SDF::Obj& dict);
/// Does so for a structure element, and takes its title and what else repeats the content.
void EraseOwnTexts(SDF::Obj& struct_element);
/// The same, with those above it. Where it isn't sure that some of the content is gone, these lose only what stands for
/// it. Null: does nothing.
void EraseStructTexts(SDF::Obj* struct_element, bool is_sure = true);
/// The structure element that has an annotation, image or form for its content. Null: there is none.
SDF::Obj* FindStructElement(const SDF::SDFDoc& doc, const SDF::Obj& object);

/// Removes the annotations that the redactions touch, with their pop-ups, and the fields that have no widget left.
void RemoveAnnots(SDF::SDFDoc& doc, Page page, const AreaFinder& areas);
/// The page's thumbnail and metadata, and what other programs keep with it.
void ErasePrivateData(Page page);

/// The XML of a form repeats the values of its fields, and the pages' text. So do the search indexes that some programs
/// keep among their private data.
void EraseCopiesOfText(SDF::SDFDoc& doc);

/// Frees what a document stops to use while this lives.
class LeftoverCollector {
public:
    explicit LeftoverCollector(SDF::SDFDoc& doc);
    void Free();

private:
    SDF::SDFDoc& m_doc;
    std::unordered_set<const SDF::Indirect*> m_unused_before;
};

}  // namespace vnx::PDF::Redact
