#pragma once

#include "Common/AlignedBuffer.h"
#include "Filters/RandomAccessFilter.h"

namespace vnx::Platform {
class File;
}

namespace vnx::Filters {

/// A file to read or to write. Failures of the disk throw Common::IOException.
/// Output is complete after Flush or Close; the destructor writes nothing.
class VNX_API StdFile : public RandomAccessFilter {
public:
    /// All but the first make an output filter. Callers store these values: never renumber them.
    enum OpenMode {
        e_read_mode,
        e_write_mode,   ///< creates or empties the file
        e_append_mode,  ///< every write goes to the end
        e_update_mode   ///< writes into a file that exists
    };

    explicit StdFile(const UString& path, OpenMode mode = e_read_mode);
    /// Over a file that is open already. An input starts at 0, an
    /// output at the end of the file. It has no path, and Close leaves the file open for its other holders.
    explicit StdFile(std::shared_ptr<Platform::File> file, OpenMode mode = e_write_mode);

    /// Flushes and cuts the file to `length` bytes.
    void Truncate(int64_t length);
    /// Flushes and closes, and reports what went wrong. The filter is of no use afterwards.
    void Close();
    const std::shared_ptr<Platform::File>& GetFile() const { return mp_file; }

    static void FileIntoBuffer(const UString& path, Common::AlignedBuffer& buffer);
    static void FileIntoBuffer(const char* utf8_path, Common::AlignedBuffer& buffer) {
        FileIntoBuffer(UString::FromUtf8(utf8_path), buffer);
    }
    /// False unless both exist, but two empty paths count as the same.
    static bool IsSameFile(const UString& first, const UString& second);

    const char* GetName() const override { return "StdFile"; }
    bool IsInputFilter() const override { return m_mode == e_read_mode; }
    uint8_t* Begin() override;
    size_t Size() override;
    void Consume(size_t num_bytes) override;
    void Flush() override;
    /// May go beyond the end. An output is flushed first.
    void Seek(int64_t offset, ReferencePos origin = e_begin) override;
    /// Starts where this filter stands, and may be used on another thread.
    std::unique_ptr<Filter> CreateInputIterator() const override;
    /// The absolute path.
    const UString& GetFilePath() const override { return m_path; }

protected:
    size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) override;
    int64_t GetTotalSize() const override;

private:
    Platform::File& OpenFile() const;

    std::shared_ptr<Platform::File> mp_file;
    OpenMode m_mode;
    UString m_path;
    std::unique_ptr<uint8_t[]> mp_output;
    size_t m_output_size = 0;  // not yet written; ends at m_position
};

}  // namespace vnx::Filters
