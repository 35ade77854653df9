#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace vnx::Layout {

/// A node of the tree that describes a flow document: named values and further nodes, in the order written.
/// Names may repeat.
class iDescriptionWriter {
public:
    virtual ~iDescriptionWriter() = default;

    virtual void WriteInt(std::string_view key, int32_t value) = 0;
    virtual void WriteUnsigned(std::string_view key, uint32_t value) = 0;
    virtual void WriteBool(std::string_view key, bool value) = 0;
    virtual void WriteText(std::string_view key, std::string_view text) = 0;
    virtual void WriteDouble(std::string_view key, double value) = 0;

    /// An item of a list has no name.
    virtual std::shared_ptr<iDescriptionWriter> AddChild(std::string_view name) = 0;
    virtual std::shared_ptr<iDescriptionWriter> AddList(std::string_view key) = 0;
};

}  // namespace vnx::Layout
