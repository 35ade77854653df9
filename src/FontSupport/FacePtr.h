#pragma once

#include <memory>

struct FT_FaceRec_;

namespace vnx::FT {

class FreeTypeLibrary;

struct FaceCloser {
    void operator()(FT_FaceRec_* face) const;

    FreeTypeLibrary* library = nullptr;
};

/// An open face. Only one thread at a time may use it; different faces need no common lock.
using FacePtr = std::unique_ptr<FT_FaceRec_, FaceCloser>;

}  // namespace vnx::FT
