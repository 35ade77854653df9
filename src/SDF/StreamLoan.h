#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>

#include "SDF/Security/StreamCrypt.h"

namespace vnx::Filters {
class Filter;
}
namespace vnx::Platform {
class File;
}

namespace vnx::SDF {

class DocImpl;
class InputWatch;

/// Stream data that one document reads from the file of another, so that it needn't be copied, or from a temporary one.
/// Once the lender is saved or closed, anybody may overwrite that file: data that is still on loan then moves to a
/// temporary one. So the borrower may outlive the lender, and each may be used on a thread of its own.
class StreamLoan : public std::enable_shared_from_this<StreamLoan> {
public:
    /// Null when the lender doesn't read from a file, or the borrower may not use temporary ones.
    /// With `decrypt`, readers get what that makes of the data.
    static std::shared_ptr<StreamLoan> Create(DocImpl& lender, uint64_t offset, uint64_t length, DocImpl& borrower,
                                              Decrypter decrypt = nullptr);
    /// A part of a temporary file, which gives the space back when nobody reads it any more.
    StreamLoan(std::shared_ptr<Platform::File> temp_file, uint64_t offset, uint64_t length)
        : StreamLoan(std::move(temp_file), nullptr, offset, length) {}
    /// Of a file that `watch` is for. Callers use `Create`.
    StreamLoan(std::shared_ptr<Platform::File> file, std::shared_ptr<const InputWatch> watch, uint64_t offset,
               uint64_t length);
    StreamLoan(const StreamLoan&) = delete;
    StreamLoan& operator=(const StreamLoan&) = delete;
    ~StreamLoan();
    /// For a lender whose file may be written over: its borrowers get their copies now.
    static void RecallAll(DocImpl& lender);

    /// A reader of its own. It goes on when the data moves meanwhile.
    std::unique_ptr<Filters::Filter> Open() const;

private:
    class Ledger;
    class Reader;
    struct Refuge;

    size_t ReadAt(uint64_t offset, std::span<uint8_t> buffer) const;
    std::unique_ptr<Filters::Filter> OpenStored() const;
    void MoveToRefuge();

    mutable std::mutex m_mutex;  ///< For the file, its watch and the offset, which a move changes.
    std::shared_ptr<Platform::File> mp_file;
    std::shared_ptr<const InputWatch> mp_watch;  ///< Null once the file is our own.
    uint64_t m_offset;
    const uint64_t m_length;
    std::shared_ptr<Refuge> mp_refuge;
    Decrypter m_decrypt;
};

}  // namespace vnx::SDF
