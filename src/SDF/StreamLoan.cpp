#include "SDF/StreamLoan.h"

#include <vector>

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/MappedFile.h"
#include "SDF/DocImpl.h"
#include "SDF/InputWatch.h"
#include "SDF/TempFile.h"

namespace vnx::SDF {

/// One for each borrower. Lenders write to it, which is why it isn't the borrower's own temporary file.
struct StreamLoan::Refuge {
    std::mutex mutex;
    TempFile file;
};

/// What a document has lent, and where that goes which it has borrowed.
class StreamLoan::Ledger : public DocAttachment {
public:
    ~Ledger() override { RecallAll(); }
    void BeforeReOpen() override { RecallAll(); }

    /// Readers may call it.
    void Add(const std::shared_ptr<StreamLoan>& loan) {
        const std::lock_guard lock(m_mutex);
        if (m_lent.size() == m_lent.capacity())
            std::erase_if(m_lent, [](const auto& lent) { return lent.expired(); });
        m_lent.push_back(loan);
    }

    const std::shared_ptr<Refuge>& GetRefuge() const { return mp_refuge; }

private:
    void RecallAll() noexcept {
        for (const auto& lent : std::exchange(m_lent, {})) {
            try {
                if (const auto loan = lent.lock())
                    loan->MoveToRefuge();
            } catch (const std::exception&) {  // without room for a copy, it keeps the lender's file open
            }
        }
    }

    std::mutex m_mutex;
    std::vector<std::weak_ptr<StreamLoan>> m_lent;
    const std::shared_ptr<Refuge> mp_refuge = std::make_shared<Refuge>();
};

std::shared_ptr<StreamLoan> StreamLoan::Create(DocImpl& lender, uint64_t offset, uint64_t length, DocImpl& borrower) {
    const std::shared_ptr<InputWatch> watch = InputWatch::Of(lender);
    if (!watch || !borrower.IsDiskCachingEnabled())
        return nullptr;
    auto loan = std::make_shared<StreamLoan>();
    loan->mp_file = watch->GetFile();
    loan->mp_watch = watch;
    loan->m_offset = offset;
    loan->m_length = length;
    loan->mp_refuge = borrower.GetAttachment<Ledger>().GetRefuge();
    lender.GetAttachment<Ledger>().Add(loan);
    return loan;
}

void StreamLoan::RecallAll(DocImpl& lender) {
    if (Ledger* ledger = lender.FindAttachment<Ledger>())
        ledger->BeforeReOpen();
}

std::unique_ptr<Filters::Filter> StreamLoan::Open() const {
    const std::lock_guard lock(m_mutex);
    if (mp_watch)
        mp_watch->Check();
    auto reader = std::make_unique<Filters::MappedFile>(mp_file, UString());
    reader->Seek(static_cast<int64_t>(m_offset));
    reader->SetStreamLength(m_length);
    return reader;
}

void StreamLoan::MoveToRefuge() {
    const std::lock_guard refuge_lock(mp_refuge->mutex);
    const auto input = Open(), output = mp_refuge->file.GetOutputFilter();
    const int64_t offset = output->Tell();
    Filters::FilterReader reader(*input);
    Filters::FilterWriter writer(*output);
    writer.WriteFilter(reader);
    writer.FlushAll();
    VNX_CHECK_AS(Common::IOException, static_cast<uint64_t>(output->Tell() - offset) == m_length,
                 "The file was changed by another program.");

    const std::lock_guard lock(m_mutex);
    mp_file = mp_refuge->file.GetFile();
    mp_watch.reset();
    m_offset = offset;
}

}  // namespace vnx::SDF
