/*
 * Reads or writes a file through a handle that several filters can share. Input goes through the
 * block of the base class, with ReadAt as its source. Output gathers in mp_output: Begin and Size
 * offer its free part, Consume moves m_position and m_output_size together, and Flush writes the
 * bytes that end at m_position. Seek, Truncate and Close therefore flush first.
 */
#include "Filters/StdFile.h"

#include "Common/Exception.h"
#include "Common/PathKey.h"
#include "Platform/File.h"
#include "Platform/FileSystem.h"
#include "Platform/Process.h"

namespace vnx::Filters {
namespace {

using Common::IOException;
using Platform::File;

constexpr size_t e_output_capacity = 64 * 1024;

/// The current folder's name need not be valid UTF-8; the path as given then has to do.
UString FullPath(const UString& path) {
    try {
        return UString::FromUtf8(Platform::AbsolutePath(Common::ToPath(path)));
    } catch (const Common::Exception&) {
        return path;
    }
}

}  // namespace

StdFile::StdFile(const UString& path, OpenMode mode) : m_mode(mode), m_path(FullPath(path)) {
    // In the order of OpenMode, whose value is the index.
    constexpr File::Mode file_modes[] = {File::e_read, File::e_write, File::e_append, File::e_update};
    VNX_CHECK(!m_path.Empty(), "Invalid filename");
    VNX_CHECK(static_cast<size_t>(mode) < std::size(file_modes), "Unable to open the file");
    mp_file = File::Open(Common::ToPath(path), file_modes[mode]);
    VNX_CHECK_AS(IOException, mp_file,
                 Common::ToPath(path) + ": Unable to open the file: " + Platform::FormatSystemError());
    if (mode == e_append_mode)
        m_count = m_position = mp_file->GetSize();
}

StdFile::StdFile(std::shared_ptr<File> file, OpenMode mode) : mp_file(std::move(file)), m_mode(mode) {
    // Only the position moves to the end; the count starts at 0.
    if (mode != e_read_mode)
        m_position = OpenFile().GetSize();
}

File& StdFile::OpenFile() const {
    VNX_CHECK_AS(IOException, mp_file, "File is closed, cannot access data");
    return *mp_file;
}

size_t StdFile::ReadAt(int64_t offset, std::span<uint8_t> buffer) { return OpenFile().ReadAt(offset, buffer); }

int64_t StdFile::GetTotalSize() const { return OpenFile().GetSize(); }

size_t StdFile::Size() {
    if (IsInputFilter())
        return RandomAccessFilter::Size();
    if (!mp_output)
        mp_output = std::make_unique_for_overwrite<uint8_t[]>(e_output_capacity);
    // A full buffer is written out here, so an output never reports a size of 0.
    if (m_output_size == e_output_capacity)
        Flush();
    return e_output_capacity - m_output_size;
}

uint8_t* StdFile::Begin() {
    if (IsInputFilter())
        return RandomAccessFilter::Begin();
    // Makes sure that the buffer exists and has room before its address is taken.
    Size();
    return mp_output.get() + m_output_size;
}

void StdFile::Consume(size_t num_bytes) {
    RandomAccessFilter::Consume(num_bytes);
    if (!IsInputFilter())
        m_output_size += num_bytes;
}

void StdFile::Flush() {
    // Returns before the file is needed, so a second Close does nothing.
    if (m_output_size == 0)
        return;
    File& file = OpenFile();
    // Appending asks for the size each time, as another holder may have lengthened the file.
    // Otherwise, with 100 bytes waiting and the position at 1100, they go to 1000.
    file.WriteAt(m_mode == e_append_mode ? file.GetSize() : m_position - m_output_size,
                 {mp_output.get(), m_output_size});
    // Not reached if WriteAt throws; the bytes then stay for the next Flush.
    m_output_size = 0;
}

void StdFile::Seek(int64_t offset, ReferencePos origin) {
    // Comes before the position changes, because Flush works out the place of the waiting bytes
    // from it. An offset from the end then counts them too.
    Flush();
    m_position = Locate(offset, origin);
    m_count = 0;
}

void StdFile::Truncate(int64_t length) {
    Flush();
    OpenFile().Truncate(length);
}

void StdFile::Close() {
    Flush();
    // This filter gives up the handle in any case, but the file is closed only if nobody else
    // holds it.
    if (const auto file = std::move(mp_file); file.use_count() == 1)
        file->Close();
}

std::unique_ptr<Filter> StdFile::CreateInputIterator() const {
    VNX_CHECK(CanSeek() && IsInputFilter(), "CreateInputIterator is not supported by this filter");
    // Shares the open file but has a position and a block of its own.
    auto iterator = std::make_unique<StdFile>(mp_file, e_read_mode);
    iterator->m_path = m_path;
    iterator->m_position = m_position;
    iterator->m_remaining = m_remaining;
    return iterator;
}

void StdFile::FileIntoBuffer(const UString& path, Common::AlignedBuffer& buffer) {
    const StdFile file(path);
    const size_t file_size = file.GetTotalSize();
    buffer.Allocate(file_size);
    const size_t read = file.OpenFile().ReadAt(0, buffer.Bytes());
    VNX_CHECK_AS(IOException, read == file_size, "read in an unexpected number of bytes");
}

bool StdFile::IsSameFile(const UString& first, const UString& second) {
    if (first.Empty() || second.Empty())
        return first.Empty() && second.Empty();
    return Platform::IsSameFile(Common::ToPath(first), Common::ToPath(second));
}

}  // namespace vnx::Filters
