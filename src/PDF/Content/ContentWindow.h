#pragma once

#include <atomic>
#include <exception>
#include <memory>
#include <mutex>
#include <vector>

#include "Common/CancelFlag.h"
#include "Filters/BufFilter.h"

namespace vnx::SDF {
class Obj;
class SDFDoc;
}  // namespace vnx::SDF

namespace vnx::PDF {

/// For whoever reads on after a cancel: the content wasn't read to its end, which is no damage.
std::exception_ptr MakeCancelError();

/// The decoded data of a large content stream, a piece at a time. A piece never ends inside a number, which the lexer
/// would convert by another route. Damage doesn't throw: it ends the data, and is kept for `GetError`.
class ContentWindow final : public Filters::BufFilter {
public:
    /// Null for a stream that is better decoded at once. Throws when its filters can't be set up.
    static std::shared_ptr<ContentWindow> OpenIfLarge(const SDF::Obj& stream, const Common::CancelFlag* const* cancel);
    /// `cancel` is where the reader keeps its flag, if it has one. A cancel ends the data.
    ContentWindow(const SDF::Obj& stream, const Common::CancelFlag* const* cancel);
    /// Has the document's open windows fetch the rest of their data, since a save may write over its file.
    static void DetachAll(SDF::SDFDoc& doc);

    const char* GetName() const override { return "ContentWindow"; }
    uint64_t GetDecodedSize() const { return m_decoded_size; }
    /// Once all is read: what cut the data short, if anything.
    std::exception_ptr GetError() const { return m_error; }

private:
    class Ledger;

    size_t Process() override;
    bool DecodeMore();
    void DecodeRest();

    const SDF::Obj* mp_stream;
    const Common::CancelFlag* const* mpp_cancel;
    std::vector<uint8_t> m_piece;
    std::mutex m_mutex;                  // for what follows, which the thread that saves the document may touch
    std::unique_ptr<Filter> mp_decoder;  // null at the end
    std::vector<uint8_t> m_ahead;        // decoded, and not yet handed out
    std::atomic<uint64_t> m_decoded_size = 0;
    std::exception_ptr m_error;
};

}  // namespace vnx::PDF
