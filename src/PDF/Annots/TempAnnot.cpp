#include "PDF/Annots/TempAnnot.h"

#include "Common/Exception.h"
#include "Common/ScopeExit.h"
#include "SDF/FileStream.h"
#include "SDF/Indirect.h"
#include "SDF/ObjVisitor.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::Annots {
namespace {

/// Collects what stays behind when an annotation is copied.
class PageVisitor : public SDF::ContainerVisitor {
public:
    using ContainerVisitor::Visit;

    explicit PageVisitor(SDF::SDFDoc::SkipSet& excluded) : m_excluded(excluded) {}

    void Visit(SDF::Indirect& record) override {
        const int step = record.IsDict() || record.IsArray() ? 1 : 0;
        m_depth += step;
        const Common::ScopeExit leave([&] { m_depth -= step; });
        if (!m_visited.insert(&record).second)
            return;
        const std::string_view type = record.FindName("Type");
        if (m_depth > e_max_depth || type == "Page" || (type == "Annot" && m_depth > 1))
            m_excluded.insert(&record);
        else
            ContainerVisitor::Visit(record);
    }

    void Visit(SDF::Dict& dict) override {
        for (const auto [key, value] : dict.Entries()) {
            if (key->IsName("Parent"))
                m_excluded.insert(value);
            if (!key->IsName("RC") && !key->IsName("RV") && !key->IsName("V"))
                value->Accept(*this);
        }
    }

    void Visit(SDF::FileStream& stream) override { m_excluded.insert(&stream); }

private:
    /// Of indirect dictionaries and arrays; the annotation is the first.
    static constexpr int e_max_depth = 3;

    SDF::SDFDoc::SkipSet& m_excluded;
    std::set<const SDF::Obj*> m_visited;
    int m_depth = 0;
};

}  // namespace

Annot CreateTempAnnot(SDF::SDFDoc* scratch_doc, const Annot& annot) {
    // Callers rely on this text: never mend it.
    VNX_CHECK(scratch_doc, "Unable to create temprorary annotation, missing temproary doc target.");
    VNX_CHECK(annot.IsValid(), "Operation on invalid object");
    SDF::Obj* const root = annot.GetSDFObj();
    SDF::SDFDoc::SkipSet excluded;
    PageVisitor visitor(excluded);
    root->Accept(visitor);
    excluded.erase(root);
    return Annot(scratch_doc->ImportObjs({&root, 1}, excluded).front());
}

}  // namespace vnx::PDF::Annots
