#include "SDF/StreamLoan.h"

#include <vector>

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/RandomAccessFilter.h"
#include "Platform/File.h"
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

class StreamLoan::Reader : public Filters::RandomAccessFilter {
public:
    explicit Reader(std::shared_ptr<const StreamLoan> loan) : mp_loan(std::move(loan)) {
        SetStreamLength(mp_loan->m_length);
    }

    const char* GetName() const override { return "StreamLoan"; }
    std::unique_ptr<Filter> CreateInputIterator() const override { return std::make_unique<Reader>(mp_loan); }

protected:
    size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) override {
        return mp_loan->ReadAt(static_cast<uint64_t>(offset), buffer);
    }
    int64_t GetTotalSize() const override { return static_cast<int64_t>(mp_loan->m_length); }

private:
    const std::shared_ptr<const StreamLoan> mp_loan;
};

std::shared_ptr<StreamLoan> StreamLoan::Create(DocImpl& lender, uint64_t offset, uint64_t length, DocImpl& borrower,
                                               Decrypter decrypt) {
    const std::shared_ptr<InputWatch> watch = InputWatch::Of(lender);
    if (!watch || !borrower.IsDiskCachingEnabled())
        return nullptr;
    auto loan = std::make_shared<StreamLoan>(watch->GetFile(), watch, offset, length);
    loan->m_decrypt = std::move(decrypt);
    loan->mp_refuge = borrower.GetAttachment<Ledger>().GetRefuge();
    lender.GetAttachment<Ledger>().Add(loan);
    return loan;
}

StreamLoan::StreamLoan(std::shared_ptr<Platform::File> file, std::shared_ptr<const InputWatch> watch, uint64_t offset,
                       uint64_t length)
    : mp_file(std::move(file)), mp_watch(std::move(watch)), m_offset(offset), m_length(length) {}

StreamLoan::~StreamLoan() {
    if (!mp_watch)
        mp_file->Release(static_cast<int64_t>(m_offset), static_cast<int64_t>(m_length));
}

void StreamLoan::RecallAll(DocImpl& lender) {
    if (Ledger* ledger = lender.FindAttachment<Ledger>())
        ledger->BeforeReOpen();
}

std::unique_ptr<Filters::Filter> StreamLoan::Open() const { return m_decrypt ? m_decrypt(OpenStored()) : OpenStored(); }

std::unique_ptr<Filters::Filter> StreamLoan::OpenStored() const {
    const std::lock_guard lock(m_mutex);
    if (mp_watch)
        mp_watch->Check();
    return std::make_unique<Reader>(shared_from_this());
}

size_t StreamLoan::ReadAt(uint64_t offset, std::span<uint8_t> buffer) const {
    const uint64_t available = m_length - std::min(offset, m_length);
    const std::lock_guard lock(m_mutex);
    return mp_file->ReadAt(static_cast<int64_t>(m_offset + offset),
                           buffer.first(std::min<uint64_t>(buffer.size(), available)));
}

void StreamLoan::MoveToRefuge() {
    const std::lock_guard refuge_lock(mp_refuge->mutex);
    const auto input = OpenStored(), output = mp_refuge->file.GetOutputFilter();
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
