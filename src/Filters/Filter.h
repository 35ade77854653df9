#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "Common/Export.h"
#include "Common/UString.h"

namespace vnx::Filters {

/// One link of a chain through which bytes flow. It owns the filter attached to it: the one that a decoder reads from,
/// or an encoder writes to. Data passes through a window: ask for Size, then Begin, read or write there, and tell with
/// Consume how much was used. FilterReader and FilterWriter do that for you. One thread uses a chain at a time.
/// A filter of your own throws `Common::IOException` when its source fails: a server that doesn't answer, for example.
/// Any other `Common::Exception` means that the data is damaged, and then the document is read without it.
class VNX_API Filter {
public:
    enum ReferencePos { e_begin, e_cur, e_end };

    explicit Filter(std::unique_ptr<Filter> attached = nullptr) : mp_attached(std::move(attached)) {}
    Filter(const Filter&) = delete;
    Filter& operator=(const Filter&) = delete;
    virtual ~Filter();

    /// Deletes the filter that was attached before.
    virtual void AttachFilter(std::unique_ptr<Filter> attached);
    virtual std::unique_ptr<Filter> ReleaseAttachedFilter();
    virtual Filter* GetAttachedFilter() const { return mp_attached.get(); }
    /// The last filter of the chain.
    Filter* GetSourceFilter();

    virtual const char* GetName() const = 0;
    /// Of an encoder: the name of the PDF filter that undoes it.
    virtual const char* GetDecodeName() const { return GetName(); }
    virtual bool IsInputFilter() const = 0;

    /// The window. It is good until the next call of another function. Size 0 is the end of an input.
    virtual uint8_t* Begin() = 0;
    virtual size_t Size() = 0;
    /// At most Size().
    virtual void Consume(size_t num_bytes) = 0;
    /// All that an input has left, unconsumed and in one piece, if that is easy to have and no more than `limit`
    /// bytes. Otherwise nothing.
    virtual std::span<const uint8_t> PeekRest(size_t limit);

    /// The bytes consumed since the start, SetCount or the last seek.
    virtual uint64_t Count() const = 0;
    /// Returns the previous count.
    virtual uint64_t SetCount(uint64_t new_count) = 0;
    /// An input that can seek delivers at most so many bytes more; other filters ignore this.
    virtual void SetStreamLength(uint64_t bytes);

    /// An encoder completes its output. A decoder leaves its source just behind the bytes it has taken.
    virtual void Flush() = 0;
    /// Flushes the whole chain, from here down.
    void FlushAll();

    /// Whether Seek, Tell and (for an input) CreateInputIterator work; otherwise they throw.
    virtual bool CanSeek() const { return false; }
    virtual void Seek(int64_t offset, ReferencePos origin = e_begin);
    virtual int64_t Tell();
    /// A reader of the same data with a position of its own.
    virtual std::unique_ptr<Filter> CreateInputIterator() const;

    /// Empty unless the filter reads or writes a file.
    virtual const UString& GetFilePath() const;

    /// Copies what is left of this input into a file.
    void WriteToFile(const UString& path, bool append = false);

protected:
    /// Called when the window is used up: fills the buffer of an input, drains that of an output.
    /// Returns the size of the new window.
    virtual size_t Process() = 0;

    std::unique_ptr<Filter> mp_attached;
};

/// The size of a filter that can seek. Its position is kept.
VNX_API uint64_t GetFileSize(Filter& filter);

}  // namespace vnx::Filters
