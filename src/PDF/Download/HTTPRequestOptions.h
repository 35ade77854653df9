#pragma once

#include <string>
#include <utility>
#include <vector>

#include "Common/Export.h"

namespace vnx::SDF {
class Obj;
}

namespace vnx {

/// What a host adds to each request for a document, such as a login.
class VNX_API HTTPRequestOptions {
public:
    using Headers = std::vector<std::pair<std::string, std::string>>;

    /// Names and values, in the order in which they are sent.
    explicit HTTPRequestOptions(Headers headers = {}) : m_headers(std::move(headers)) {}
    /// From a dictionary of text strings. All else in it is skipped, and so is what is no dictionary.
    explicit HTTPRequestOptions(const SDF::Obj* dict);

    const Headers& GetHeaders() const { return m_headers; }

private:
    Headers m_headers;
};

}  // namespace vnx
