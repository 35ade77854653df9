#pragma once

#include <memory>

#include "Convert/Convert.h"
#include "DotNet/Calls.h"
#include "Filters/FilterReader.h"
#include "Filters/MappedFile.h"

/// What members of C# do beyond passing a call on, for filters.
namespace vnx::DotNet {

/// One over a document's stream goes with the document.
class OwnedFilter final : public Holder {
public:
    explicit OwnedFilter(std::unique_ptr<Filters::Filter> filter) : mp_filter(std::move(filter)) {}
    void* GetObject() override { return mp_filter.get(); }
    bool LetGo() override { return false; }

private:
    const std::unique_ptr<Filters::Filter> mp_filter;
};

inline std::unique_ptr<Holder> HoldFilter(std::unique_ptr<Filters::Filter> filter) {
    return std::make_unique<OwnedFilter>(std::move(filter));
}

/// The filter may be gone by the time when it is read.
class GuardedReader {
public:
    void AttachFilter(Filters::Filter& filter, const Ref& ref) {
        m_reader.AttachFilter(filter);
        m_filter = ref;
    }
    Filters::FilterReader& Get() {
        Check(m_filter);
        return m_reader;
    }
    std::vector<uint8_t> Read(int size) {
        std::vector<uint8_t> bytes(size);
        bytes.resize(Get().Read(bytes));
        return bytes;
    }

private:
    Filters::FilterReader m_reader;
    Ref m_filter;
};

}  // namespace vnx::DotNet
