#pragma once

#include "PDF/Content/ContentInterpreter.h"

namespace vnx::PDF {

class Disp;
class DispCache;

/// Reads pages from the document's display lists, and has those recorded that are missing. Where a list can't be had or
/// breaks off, it parses on from the same place, and the caller doesn't notice. Streams are always parsed.
class VNX_API HybridReader : public ContentInterpreter {
public:
    HybridReader();
    ~HybridReader() override;

    /// Null unless a viewer has enabled the document's cache.
    static std::unique_ptr<IPDFElementReader> CreateIfEnabled(SDF::SDFDoc& doc);

    void EndAll() override;
    bool IsCaching() override;
    std::shared_ptr<CachedImage> GetCachedImage(const ImageBase& image, const CachedImageFormat& format) override;

private:
    class Source;

    OperationSource* OpenSource(size_t level, SDF::Obj* content, SDF::Obj* own_resources) override;
    void CloseSource(size_t level) override;
    void EnterPage(SDF::Obj* page);
    void LeavePage();

    std::vector<std::unique_ptr<Source>> m_sources;  ///< By level.
    std::weak_ptr<DispCache> mp_cache;
    std::shared_ptr<Disp> mp_entry;
    bool m_has_worker = false;
};

}  // namespace vnx::PDF
