/*
 * Reads content from recorded lists where it can and from the parser where it can't. `OpenSource`
 * opens one `Source` for each level of nesting; at level 0 it also enters the page, which fetches
 * the cache entry that deeper levels share. A view that is new is recorded by a worker or, failing
 * that, by this thread before reading starts. Closing level 0 leaves the page and gives up its
 * recording.
 */
#include "PDF/DispCache/HybridReader.h"

#include "Common/ScopeExit.h"
#include "PDF/Content/ContentParser.h"
#include "PDF/DispCache/DispCache.h"
#include "PDF/DispCache/DispListBuilder.h"
#include "PDF/DispCache/DispListReader.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

/// One level of content: from its list as far as that goes, then from the parser.
class HybridReader::Source : public OperationSource {
public:
    explicit Source(const HybridReader& reader)
        : m_reader(reader), m_parser(reader.GetResources(), &reader.mp_cancel) {}

    /// `view` may be null.
    void Open(SDF::Obj* content, DispView* view) {
        // An aborted view is treated like none at all, which saves replaying a part and then
        // parsing it again.
        mp_view = view && view->GetState() != DispView::e_aborted ? view : nullptr;
        m_replayed = 0;
        if (mp_view)
            m_list.Open(*mp_view);
        else
            m_parser.Open(content);
    }
    void Close() { m_parser.Close(); }

    const Operation* Next() override {
        if (!mp_view)
            return m_parser.Next();
        if (const Operation* operation = m_list.Next(m_reader.mp_cancel)) {
            ++m_replayed;
            return operation;
        }
        // The list gives null at its end, on a cancel and on an abort. Only the last means that
        // there is more to read.
        if (mp_view->GetState() != DispView::e_aborted)
            return nullptr;

        // The parser starts from the beginning, so it has to skip what the list has already
        // delivered. After 120 replayed operations it parses 120 for nothing and returns the
        // 121st. With `mp_view` now null, later calls go straight to the parser.
        m_parser.Open(std::exchange(mp_view, nullptr)->GetContent());
        for (; m_replayed > 0; --m_replayed)
            m_parser.Next();
        return m_parser.Next();
    }

private:
    const HybridReader& m_reader;
    DispView* mp_view = nullptr;
    uint64_t m_replayed = 0;
    DispListReader m_list;
    ContentParser m_parser;
};

HybridReader::HybridReader() = default;

HybridReader::~HybridReader() { LeavePage(); }

std::unique_ptr<IPDFElementReader> HybridReader::CreateIfEnabled(SDF::SDFDoc& doc) {
    return DispCache::IsEnabled(doc) ? std::make_unique<HybridReader>() : nullptr;
}

void HybridReader::EndAll() {
    while (!End()) {
    }
}

bool HybridReader::IsCaching() { return mp_entry && GetResources().GetDoc()->GetImpl().IsDiskCachingEnabled(); }

std::shared_ptr<CachedImage> HybridReader::GetCachedImage(const ImageBase& image, const CachedImageFormat& format) {
    return mp_entry ? mp_entry->GetCachedImage(image, format) : nullptr;
}

OperationSource* HybridReader::OpenSource(size_t level, SDF::Obj* content, SDF::Obj* own_resources) {
    ContentResources resources = GetResources();
    resources.Push(own_resources);
    // A level 0 that is no stream is a page, whose contents are looked up here. A stream opened
    // directly enters no page, so it has no entry and is parsed.
    if (level == 0 && !content->IsStream()) {
        SDF::Obj* page = std::exchange(content, FindPageContents(*content));
        if (!content)
            return nullptr;
        EnterPage(page);
    }

    const auto [view, is_new] = mp_entry ? mp_entry->GetObjectView(content, resources) : Disp::FoundView{};
    if (is_new) {
        // Only a page is given to a worker, which then records its forms as well. Otherwise this
        // thread records just the content at hand, without its forms, since each of those comes
        // through here when the reader opens it.
        const auto cache = level == 0 ? mp_cache.lock() : nullptr;
        if (cache && cache->StartRecording(mp_entry, *view))
            m_has_worker = true;
        else
            DispListBuilder(*mp_entry, *view, false).Run(mp_cancel);
    }

    // Sources are kept for reuse, each behind a pointer of its own, so those in use don't move
    // when the vector grows.
    while (m_sources.size() <= level)
        m_sources.push_back(std::make_unique<Source>(*this));
    // If opening throws, the level is closed again, and at level 0 the page is left.
    Common::ScopeExit undo([&] { CloseSource(level); });
    m_sources[level]->Open(content, view);
    undo.Dismiss();
    return m_sources[level].get();
}

void HybridReader::CloseSource(size_t level) {
    m_sources[level]->Close();
    if (level == 0)
        LeavePage();
}

void HybridReader::EnterPage(SDF::Obj* page) {
    SDF::SDFDoc& doc = *page->GetDoc();
    // Returning early leaves `mp_entry` null, and the whole page is then parsed without the cache.
    const std::shared_ptr<DispCache> cache = DispCache::Get(doc);
    // A check for PDF/A wants to see the syntax, and its list of errors is for one thread.
    if (cache->GetLimit() == 0 || doc.GetImpl().GetPDFAErrors() || !SDF::Identity(page)->IsIndirect())
        return;
    mp_cache = cache;
    mp_entry = cache->GetEntry(Page(page));
}

void HybridReader::LeavePage() {
    // The exchanges make a second call harmless, such as the destructor's after level 0 was
    // closed. The local pointer keeps the entry alive for `Abandon`, which is needed only if a
    // worker was started and the cache still exists.
    const std::shared_ptr<Disp> entry = std::exchange(mp_entry, nullptr);
    if (const auto cache = std::exchange(m_has_worker, false) ? mp_cache.lock() : nullptr)
        cache->Abandon(*entry);
}

}  // namespace vnx::PDF
