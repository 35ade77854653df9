#include "SDF/Save/UpdateOutput.h"

#include <algorithm>

#include "Common/ByteSpan.h"
#include "Platform/File.h"

namespace vnx::SDF {
namespace {

/// A write that lies within one block is done whole or not at all.
constexpr int64_t e_block_size = 512;

}  // namespace

UpdateOutput::UpdateOutput(std::shared_ptr<Platform::File> file, uint64_t old_xref_offset)
    : StdFile(std::move(file)),
      m_old_end("\nstartxref\n" + std::to_string(old_xref_offset) + "\n%%EOF\n"),
      m_end(m_position),
      m_old_end_offset(m_position) {}

void UpdateOutput::Flush() {
    m_end = std::max(m_end, m_position);
    if (m_end > m_old_end_offset) {
        const int64_t offset = (m_end + e_block_size - 1) / e_block_size * e_block_size;
        GetFile()->WriteAt(offset, Common::AsBytes(m_old_end));
        m_old_end_offset = offset;
    }
    StdFile::Flush();
}

void UpdateOutput::Finish() {
    Flush();
    Truncate(m_end);
}

}  // namespace vnx::SDF
