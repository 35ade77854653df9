#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "Common/Hook.h"
#include "PDF/Content/ContentInterpreter.h"

namespace vnx::PDF {

class ContentParser;

/// The reader that parses content streams.
class VNX_API ElementReaderImpl : public ContentInterpreter {
public:
    ElementReaderImpl();
    ~ElementReaderImpl() override;

    static std::unique_ptr<IPDFElementReader> Create();
    /// One that reads through the document's display-list cache where that serves viewing, else the plain one.
    static std::unique_ptr<IPDFElementReader> CreateForDoc(SDF::SDFDoc& doc);

protected:
    OperationSource* OpenSource(size_t level, SDF::Obj* content, SDF::Obj* own_resources) override;

private:
    void CloseSource(size_t level) override;
    const std::vector<uint8_t>* FindDecoded(SDF::Obj& stream);

    std::vector<std::unique_ptr<ContentParser>> m_parsers;  // by level
    // Glyphs, cells and symbols are entered thousands of times on one page, and cost more to decode than to run.
    std::unordered_map<const SDF::Obj*, std::vector<uint8_t>> m_decoded;
    size_t m_decoded_bytes = 0;
};

/// The reader for a document whose display-list cache serves viewing; null for any other document.
inline Common::Hook<std::unique_ptr<IPDFElementReader>(SDF::SDFDoc&)> create_caching_reader;

}  // namespace vnx::PDF
