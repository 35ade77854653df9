#include "SDF/InputWatch.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Filters/MappedFile.h"
#include "Filters/StdFile.h"
#include "SDF/DocImpl.h"
#include "SDF/HostInput.h"

namespace vnx::SDF {
namespace {

/// Enough for the identifier and the place of the table, or for the same at the start of a linearized file.
constexpr int64_t e_end_size = 2048;

struct Holder : DocAttachment {
    std::shared_ptr<InputWatch> watch;
};

std::shared_ptr<Platform::File> FindFile(const Filters::Filter* input) {
    if (const auto* host = dynamic_cast<const HostInput*>(input))
        input = &host->GetStream();
    if (const auto* mapped = dynamic_cast<const Filters::MappedFile*>(input))
        return mapped->GetFile();
    const auto* plain = dynamic_cast<const Filters::StdFile*>(input);
    return plain ? plain->GetFile() : nullptr;
}

}  // namespace

InputWatch::InputWatch(std::shared_ptr<Platform::File> file)
    : mp_file(std::move(file)),
      m_size(mp_file->GetSize()),
      m_modified_ns(mp_file->GetStamp().modified_ns),
      m_ends(ReadEnds()) {}

void InputWatch::Start(DocImpl& doc) {
    const std::shared_ptr<Platform::File> file = FindFile(doc.GetInput());
    doc.GetAttachment<Holder>().watch = file ? std::make_shared<InputWatch>(file) : nullptr;
}

std::shared_ptr<InputWatch> InputWatch::Of(const DocImpl& doc) {
    const Holder* holder = doc.FindAttachment<Holder>();
    return holder ? holder->watch : nullptr;
}

void InputWatch::Check() const {
    const Platform::FileStamp now = mp_file->GetStamp();
    const bool is_untouched_or_longer = now.size == m_size ? now.modified_ns == m_modified_ns : now.size > m_size;
    VNX_CHECK_AS(Common::IOException, is_untouched_or_longer && ReadEnds() == m_ends,
                 "The file was changed by another program.");
}

std::vector<uint8_t> InputWatch::ReadEnds() const {
    const int64_t size = std::min(m_size, e_end_size);
    std::vector<uint8_t> ends(2 * size);
    mp_file->ReadAt(0, std::span(ends).first(size));
    mp_file->ReadAt(m_size - size, std::span(ends).last(size));
    return ends;
}

}  // namespace vnx::SDF
