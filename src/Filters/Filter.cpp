#include "Filters/Filter.h"

#include "Common/Exception.h"
#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/StdFile.h"
#include "Filters/WriteFileSafely.h"

namespace vnx::Filters {

Filter::~Filter() = default;

void Filter::AttachFilter(std::unique_ptr<Filter> attached) {
    if (attached == mp_attached)
        static_cast<void>(attached.release());
    else
        mp_attached = std::move(attached);
}

std::unique_ptr<Filter> Filter::ReleaseAttachedFilter() { return std::move(mp_attached); }

Filter* Filter::GetSourceFilter() {
    Filter* last = this;
    while (Filter* next = last->GetAttachedFilter())
        last = next;
    return last;
}

std::span<const uint8_t> Filter::PeekRest(size_t) { return {}; }

void Filter::SetStreamLength(uint64_t) {}

void Filter::FlushAll() {
    for (Filter* filter = this; filter; filter = filter->GetAttachedFilter())
        filter->Flush();
}

void Filter::Seek(int64_t, ReferencePos) { VNX_THROW("Seek is not supported by this filter"); }

int64_t Filter::Tell() { VNX_THROW("Tell is not supported by this filter"); }

std::unique_ptr<Filter> Filter::CreateInputIterator() const {
    VNX_THROW("CreateInputIterator() is not supported by this filter");
}

const UString& Filter::GetFilePath() const {
    static const UString none;
    return none;
}

void Filter::WriteToFile(const UString& path, bool append) {
    VNX_CHECK(this->IsInputFilter(), "Cannot write output filter to file.");
    FilterReader reader(*this);
    if (!append)
        return WriteFileSafely(path, [&](FilterWriter& writer) { writer.WriteFilter(reader); });

    StdFile file(path, StdFile::e_append_mode);
    FilterWriter writer(file);
    writer.WriteFilter(reader);
    writer.CleanUp();
    file.Close();
}

uint64_t GetFileSize(Filter& filter) {
    const int64_t position = filter.Tell();
    filter.Seek(0, Filter::e_end);
    const int64_t size = filter.Tell();
    filter.Seek(position, Filter::e_begin);
    return size;
}

}  // namespace vnx::Filters
