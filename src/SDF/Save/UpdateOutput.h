#pragma once

#include <string>

#include "Filters/StdFile.h"

namespace vnx::SDF {

/// Appends an update to a document's own file. Until `Finish`, the file ends in a "startxref" that leads to the old
/// cross-reference section, so a process that is killed halfway leaves the old document, with unused bytes in it.
class UpdateOutput : public Filters::StdFile {
public:
    UpdateOutput(std::shared_ptr<Platform::File> file, uint64_t old_xref_offset);

    void Flush() override;
    /// Cuts that end off, which makes the update count.
    void Finish();

protected:
    int64_t GetTotalSize() const override { return m_end; }

private:
    const std::string m_old_end;
    int64_t m_end;  ///< Of the update so far.
    int64_t m_old_end_offset;
};

}  // namespace vnx::SDF
