#include "SDF/HostInput.h"

#include <typeinfo>

#include "Common/HostException.h"
#include "Filters/MappedFile.h"
#include "Filters/MemoryFilter.h"
#include "Filters/StdFile.h"

namespace vnx::SDF {
namespace {

using Filters::Filter;

template <class Call>
decltype(auto) CallHost(Call&& call) {
    try {
        return call();
    } catch (const Common::Exception&) {
        throw;
    } catch (const std::exception& error) {
        throw Common::HostException(error.what());
    }
}

/// Of exactly these types: a host may derive its own from them.
bool IsOurs(const Filter& input) {
    const std::type_info& type = typeid(input);
    return type == typeid(Filters::StdFile) || type == typeid(Filters::MappedFile) ||
           type == typeid(Filters::MemoryFilter) || type == typeid(Filters::ExtBufInputFilter);
}

}  // namespace

std::unique_ptr<Filter> HostInput::Guard(std::unique_ptr<Filter> input) {
    return IsOurs(*input) ? std::move(input) : std::make_unique<HostInput>(std::move(input));
}

uint8_t* HostInput::Begin() {
    return CallHost([&] { return mp_input->Begin(); });
}
size_t HostInput::Size() {
    return CallHost([&] { return mp_input->Size(); });
}
void HostInput::Consume(size_t num_bytes) {
    CallHost([&] { mp_input->Consume(num_bytes); });
}
std::span<const uint8_t> HostInput::PeekRest(size_t limit) {
    return CallHost([&] { return mp_input->PeekRest(limit); });
}
uint64_t HostInput::Count() const {
    return CallHost([&] { return mp_input->Count(); });
}
uint64_t HostInput::SetCount(uint64_t new_count) {
    return CallHost([&] { return mp_input->SetCount(new_count); });
}
void HostInput::SetStreamLength(uint64_t bytes) {
    CallHost([&] { mp_input->SetStreamLength(bytes); });
}
void HostInput::Flush() {
    CallHost([&] { mp_input->Flush(); });
}
bool HostInput::CanSeek() const {
    return CallHost([&] { return mp_input->CanSeek(); });
}
void HostInput::Seek(int64_t offset, ReferencePos origin) {
    CallHost([&] { mp_input->Seek(offset, origin); });
}
int64_t HostInput::Tell() {
    return CallHost([&] { return mp_input->Tell(); });
}

std::unique_ptr<Filter> HostInput::CreateInputIterator() const {
    auto iterator = CallHost([&] { return mp_input->CreateInputIterator(); });
    return iterator ? std::make_unique<HostInput>(std::move(iterator)) : nullptr;
}

}  // namespace vnx::SDF
