#pragma once

#include <stdexcept>

namespace vnx::PDF {

/// The display-list cache has no room for something. It never reaches a host: the content is parsed instead.
class CacheException : public std::runtime_error {
public:
    explicit CacheException(const char* reason = "Exceeded limit, could not resize cache") : runtime_error(reason) {}
};

}  // namespace vnx::PDF
