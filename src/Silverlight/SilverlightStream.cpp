#include "Silverlight/SilverlightStream.h"

namespace vnx::silverlight {

SilverlightStream::SilverlightStream(PDF::PDFDoc& doc, const SilverOptions& options)
    : BufFilter(nullptr, 0, /*is_input=*/true) {
    m_converter.emplace(doc, options, m_package);
}

SilverlightStream::SilverlightStream(std::unique_ptr<PDF::PDFDoc> doc, const SilverOptions& options)
    : SilverlightStream(*doc, options) {
    mp_doc = std::move(doc);
}

size_t SilverlightStream::Process() {
    if (mp_failure)
        std::rethrow_exception(mp_failure);
    try {
        while (!m_is_complete) {
            if (!std::exchange(m_is_first, false)) {  // the opening parts are there from the start
                m_sink.DropPiece();
                m_is_complete = !m_converter->Step();
                if (m_is_complete)
                    m_package.Finish();
            }
            const std::span<uint8_t> piece = m_sink.GetPiece();
            if (piece.empty())
                continue;
            UseBuffer(piece);
            return piece.size();
        }
    } catch (...) {
        mp_failure = std::current_exception();
        throw;
    }
    return 0;
}

void SilverlightStream::Sink::Seek(int64_t offset, ReferencePos origin) {
    MemoryFilter::Seek(origin == e_begin ? offset - m_dropped : offset, origin);
}

void SilverlightStream::Sink::DropPiece() {
    m_dropped += MemoryFilter::Tell();
    Reset();
}

}  // namespace vnx::silverlight
