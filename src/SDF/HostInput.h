#pragma once

#include "Filters/Filter.h"

namespace vnx::SDF {

/// A host's own stream, from which a document is read. What it throws says nothing about the document, so whatever is
/// no `Common::Exception` becomes a `Common::HostException`: nobody may take it for damage.
class HostInput final : public Filters::Filter {
public:
    /// Leaves the library's own files and buffers as they are, which throw nothing else.
    static std::unique_ptr<Filter> Guard(std::unique_ptr<Filter> input);

    explicit HostInput(std::unique_ptr<Filter> input) : mp_input(std::move(input)) {}

    const Filter& GetStream() const { return *mp_input; }

    const char* GetName() const override { return mp_input->GetName(); }
    bool IsInputFilter() const override { return true; }
    uint8_t* Begin() override;
    size_t Size() override;
    void Consume(size_t num_bytes) override;
    std::span<const uint8_t> PeekRest(size_t limit) override;
    uint64_t Count() const override;
    uint64_t SetCount(uint64_t new_count) override;
    void SetStreamLength(uint64_t bytes) override;
    void Flush() override;
    bool CanSeek() const override;
    void Seek(int64_t offset, ReferencePos origin) override;
    int64_t Tell() override;
    std::unique_ptr<Filter> CreateInputIterator() const override;
    const UString& GetFilePath() const override { return mp_input->GetFilePath(); }

private:
    size_t Process() override { return 0; }  // only the stream itself has a buffer

    std::unique_ptr<Filter> mp_input;
};

}  // namespace vnx::SDF
