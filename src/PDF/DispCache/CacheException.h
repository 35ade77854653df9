#pragma once

#include <stdexcept>

namespace vnx::PDF {

/// The display-list cache has no room for something. It never reaches a host: the content is parsed instead.
class CacheException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

}  // namespace vnx::PDF
