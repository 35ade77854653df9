#pragma once

#include <map>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "PDF/Redact/Coverage.h"
#include "PDF/Redact/FontTraces.h"
#include "PDF/Redact/ShapeTraces.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF::Redact {

/// What redacted pages leave elsewhere in the file, in fonts, scans, resources and tags. It waits for the next save
/// while somebody reads content: he goes on with the old one, and needs all that for it.
class Aftermath : public SDF::DocAttachment {
public:
    enum MarkState { e_whole, e_empty, e_cut };
    /// Those in the content of a page or form, by their numbers.
    using Marks = std::map<int, MarkState>;

    explicit Aftermath(SDF::DocImpl& doc) : m_font_traces(doc.GetOwner()), m_shape_traces(doc.GetOwner()) {}

    /// Each page must be shown before it is redacted.
    void ReadBefore(const Page& page, const PageRedactions& redactions) {
        m_font_traces.ReadBefore(page);
        m_areas[SDF::Identity(page.GetSDFObj())].emplace_back(redactions);
    }
    Marks& GetMarks(const SDF::Obj& content) { return m_marks[SDF::Identity(&content)]; }
    /// Images and forms that a page draws no more.
    void NoteGone(std::unordered_set<const SDF::Obj*> objects) { m_gone_objects.merge(objects); }
    /// Does nothing for a document that has none. Where it fails, the next save tries again.
    static void Erase(SDF::SDFDoc& doc);

private:
    void EraseTextsOfMarks() const;
    void EraseTextsOfLoss(SDF::Obj& element) const;
    MarkState FindLossOf(const SDF::Obj& element) const;

    FontTraces m_font_traces;
    ShapeTraces m_shape_traces;
    std::unordered_set<const SDF::Obj*> m_gone_objects;
    // By pages and forms. These stay in memory when they leave the document.
    std::unordered_map<const SDF::Obj*, Marks> m_marks;
    std::unordered_map<const SDF::Obj*, std::vector<AreaFinder>> m_areas;
};

}  // namespace vnx::PDF::Redact
