#include "PDF/Content/ContentWindow.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/FlateDecode.h"
#include "SDF/DocImpl.h"
#include "SDF/Obj.h"
#include "SDF/Parser/CharClass.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF {
namespace {

constexpr size_t e_piece_size = 32 << 10;
constexpr uint64_t e_max_decoded_at_once = 1 << 20;
/// The decoded size isn't known beforehand; content commonly shrinks by about this much.
constexpr uint64_t e_usual_compression = 4;

bool IsLarge(const SDF::Obj& stream) {
    return stream.GetRawStreamLength() > e_max_decoded_at_once / (stream.FindObj("Filter") ? e_usual_compression : 1);
}

}  // namespace

/// The windows that read from a document's file.
class ContentWindow::Ledger : public SDF::DocAttachment {
public:
    void Add(const std::shared_ptr<ContentWindow>& window) {
        const std::lock_guard lock(m_mutex);
        std::erase_if(m_windows, [](const auto& known) { return known.expired(); });
        m_windows.push_back(window);
    }

    void BeforeReOpen() override {
        const std::lock_guard lock(m_mutex);
        for (const auto& known : m_windows)
            if (const auto window = known.lock())
                window->DecodeRest();
    }

private:
    std::mutex m_mutex;
    std::vector<std::weak_ptr<ContentWindow>> m_windows;
};

std::exception_ptr MakeCancelError() {
    return std::make_exception_ptr(
        Common::IOException("", __LINE__, __FILE__, __func__, "The reading of the content was cancelled."));
}

std::shared_ptr<ContentWindow> ContentWindow::OpenIfLarge(const SDF::Obj& stream,
                                                          const Common::CancelFlag* const* cancel) {
    if (!stream.IsStream() || !stream.GetDoc() || !IsLarge(stream))
        return nullptr;
    auto window = std::make_shared<ContentWindow>(stream, cancel);
    stream.GetDoc()->GetImpl().GetAttachment<Ledger>().Add(window);
    return window;
}

void ContentWindow::DetachAll(SDF::SDFDoc& doc) {
    if (Ledger* ledger = doc.GetImpl().FindAttachment<Ledger>())
        ledger->BeforeReOpen();
}

ContentWindow::ContentWindow(const SDF::Obj& stream, const Common::CancelFlag* const* cancel)
    : BufFilter(nullptr, 0, true),
      mp_stream(SDF::Identity(&stream)),
      mpp_cancel(cancel),
      mp_decoder(stream.GetDecodedStream()) {
    for (Filter* filter = mp_decoder.get(); filter; filter = filter->GetAttachedFilter())
        if (auto* flate = dynamic_cast<Filters::FlateDecode*>(filter))
            flate->DecodeInPieces();
}

size_t ContentWindow::Process() {
    const std::lock_guard lock(m_mutex);
    size_t held_back = 0;  // the start of a token that may go on
    for (size_t searched = m_ahead.size(); DecodeMore(); searched = m_ahead.size()) {
        if (mpp_cancel && Common::IsCancelled(*mpp_cancel)) {
            mp_decoder.reset();
            m_ahead.clear();
            m_error = MakeCancelError();
            break;
        }
        const auto fresh_end = m_ahead.rend() - static_cast<ptrdiff_t>(searched);
        const auto last = std::find_if(m_ahead.rbegin(), fresh_end, SDF::CharClass::EndsToken);
        if (last != fresh_end) {
            held_back = static_cast<size_t>(last - m_ahead.rbegin());
            break;
        }
    }
    m_piece.swap(m_ahead);
    m_ahead.assign(m_piece.end() - static_cast<ptrdiff_t>(held_back), m_piece.end());
    UseBuffer({m_piece.data(), m_piece.size() - held_back});
    return Buffer().size();
}

/// False at the end of the data.
bool ContentWindow::DecodeMore() {
    try {
        if (const size_t size = mp_decoder ? std::min(mp_decoder->Size(), e_piece_size) : 0) {
            m_decoded_size += size;
            VNX_CHECK(m_decoded_size <= Common::Limits::max_stream_bytes, "Content stream is too large");
            const uint8_t* data = mp_decoder->Begin();
            m_ahead.insert(m_ahead.end(), data, data + size);
            mp_decoder->Consume(size);
            return true;
        }
        if (mp_decoder)
            SDF::NoteIfCutShort(*mp_stream, *mp_decoder);
    } catch (const std::exception&) {
        m_error = std::current_exception();
    }
    mp_decoder.reset();
    return false;
}

void ContentWindow::DecodeRest() {
    const std::lock_guard lock(m_mutex);
    while (DecodeMore()) {
    }
}

}  // namespace vnx::PDF
