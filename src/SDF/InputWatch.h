#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "Platform/File.h"

namespace vnx::SDF {

class DocImpl;

/// Notices when another program writes over the file that a document reads from. What was not loaded by then would
/// pass for damaged objects, or for other ones, and be saved as such. Appending to the file, renaming it, removing it
/// or putting another in its place do no harm: the bytes that the document knows are still there.
class InputWatch {
public:
    explicit InputWatch(std::shared_ptr<Platform::File> file);

    /// For a document that has just been attached to its input.
    static void Start(DocImpl& doc);
    /// Null unless the document reads from a file.
    static std::shared_ptr<InputWatch> Of(const DocImpl& doc);

    const std::shared_ptr<Platform::File>& GetFile() const { return mp_file; }
    /// Throws Common::IOException, "The file was changed by another program.". Any thread may call it.
    void Check() const;
    /// After an attempt of our own to write to the file, which changed nothing but its time.
    void AcceptTime() { m_modified_ns = mp_file->GetStamp().modified_ns; }

private:
    std::vector<uint8_t> ReadEnds() const;

    const std::shared_ptr<Platform::File> mp_file;
    const int64_t m_size;
    std::atomic<int64_t> m_modified_ns;
    const std::vector<uint8_t> m_ends;  ///< They tell a file that was appended to from another and longer one.
};

}  // namespace vnx::SDF
