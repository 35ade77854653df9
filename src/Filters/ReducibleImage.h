#pragma once

namespace vnx::Filters {

/// A decoder that can deliver a smaller picture for less work than the whole one.
class ReducibleImage {
public:
    /// Before the first read: asks for the picture halved up to `levels` times, sizes rounded up. Returns how often it
    /// will be; 0 unless the data has the given size.
    virtual int Reduce(int width, int height, int levels) = 0;

protected:
    ~ReducibleImage() = default;
};

}  // namespace vnx::Filters
