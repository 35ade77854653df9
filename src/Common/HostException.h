#pragma once

#include <memory>

#include "Common/Exception.h"

namespace vnx::Common {

/// Stands for what a host's callback threw. It says nothing about the document, so it passes unchanged through all that
/// survives damage, and ends the outermost call.
class VNX_API HostException : public IOException {
public:
    /// `thrown` is the host's own object, for the caller to throw on.
    explicit HostException(std::string_view message, std::shared_ptr<void> thrown = nullptr)
        : IOException("false", 0, "", "", message), mp_thrown(std::move(thrown)) {}

    const char* GetTypeName() const override { return "HostException"; }
    const std::shared_ptr<void>& GetThrown() const { return mp_thrown; }

private:
    std::shared_ptr<void> mp_thrown;
};

}  // namespace vnx::Common
