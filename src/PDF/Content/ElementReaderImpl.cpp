/*
 * Opens and closes the content a reader walks through, with one parser per level of nesting that
 * is reused for later content. Small streams below the top level are kept decoded, so that one
 * invoked again and again is decoded once. Opening level 0 empties that store.
 */
#include "PDF/Content/ElementReaderImpl.h"

#include "PDF/Content/ContentParser.h"
#include "SDF/Damage.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {
namespace {

constexpr uint64_t e_max_kept_raw_length = 8 << 10;
// Limits one decoded stream as well as the store. The store is tested before a stream is added, so
// it can pass this by one stream.
constexpr size_t e_max_kept_bytes = 8 << 20;
// A source that decoded to 3200 bytes costs 100 steps.
constexpr uint64_t e_bytes_per_step = 32;

}  // namespace

ElementReaderImpl::ElementReaderImpl() = default;

ElementReaderImpl::~ElementReaderImpl() = default;

std::unique_ptr<IPDFElementReader> ElementReaderImpl::Create() { return std::make_unique<ElementReaderImpl>(); }

std::unique_ptr<IPDFElementReader> ElementReaderImpl::CreateForDoc(SDF::SDFDoc& doc) {
    // The hook may be unset or return null; either way the plain reader serves.
    std::unique_ptr<IPDFElementReader> reader = create_caching_reader ? create_caching_reader(doc) : nullptr;
    return reader ? std::move(reader) : Create();
}

OperationSource* ElementReaderImpl::OpenSource(size_t level, SDF::Obj* content, SDF::Obj*) {
    if (level == 0 && !m_decoded.empty()) {
        m_decoded.clear();
        m_decoded_bytes = 0;
    }
    // At the top level, anything but a stream is taken for a page, and one without contents has no
    // source.
    if (level == 0 && !content->IsStream()) {
        content = FindPageContents(*content);
        if (!content)
            return nullptr;
    }

    // Parsers are held by pointer, so those of outer levels stay in place while the list grows.
    while (m_parsers.size() <= level)
        m_parsers.push_back(std::make_unique<ContentParser>(GetResources(), &mp_cancel));
    ContentParser& parser = *m_parsers[level];
    if (const std::vector<uint8_t>* decoded = level > 0 ? FindDecoded(*content) : nullptr)
        parser.Open(*decoded, content);
    else
        parser.Open(content);
    return &parser;
}

void ElementReaderImpl::CloseSource(size_t level) {
    m_budget.Spend(m_parsers[level]->GetDecodedSize() / e_bytes_per_step);
    m_parsers[level]->Close();
}

/// Null for a stream that is not worth keeping, is damaged, or may change while the page is read.
const std::vector<uint8_t>* ElementReaderImpl::FindDecoded(SDF::Obj& stream) {
    if (stream.IsModified())
        return nullptr;
    if (const auto found = m_decoded.find(&stream); found != m_decoded.end())
        return &found->second;

    std::vector<uint8_t> data;
    // Few encoded bytes can decode to very many, so both lengths are limited. On null, OpenSource
    // lets the parser open the stream itself.
    if (m_decoded_bytes > e_max_kept_bytes || stream.GetRawStreamLength() > e_max_kept_raw_length ||
        !SDF::SurviveDamage([&] { data = SDF::ReadDecodedStream(stream, e_max_kept_bytes); }))
        return nullptr;
    // Only the size is counted, so spare capacity is given back first.
    data.shrink_to_fit();
    m_decoded_bytes += data.size();
    return &(m_decoded[&stream] = std::move(data));
}

}  // namespace vnx::PDF
