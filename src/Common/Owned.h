#pragma once

#include <memory>

namespace vnx::Common {

template <auto release>
struct Releaser {
    void operator()(auto* object) const { release(object); }
};

/// An object of a C library, with the function that frees it: `Owned<BIO, BIO_free>`.
template <class Type, auto release>
using Owned = std::unique_ptr<Type, Releaser<release>>;

}  // namespace vnx::Common
