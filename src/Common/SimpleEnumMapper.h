#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

namespace vnx {

/// Maps the values of an enumeration to PDF names and back. Once finalised, any thread may read it.
/// A mapper without entries throws std::logic_error.
class SimpleEnumMapper {
public:
    struct Entry {
        int value;
        const char* name;  ///< static text; not copied
    };

    SimpleEnumMapper() = default;
    /// Registers the entries and finalises.
    SimpleEnumMapper(std::initializer_list<Entry> entries);

    /// Of a value or a name that is registered twice, the first pair counts.
    void Register(int value, const char* name);
    void Finalize() const;

    /// An unknown name gives the largest value, so tables end with their "Unknown" entry.
    int GetType(std::string_view name) const;
    /// An unknown value gives "Unknown".
    const char* GetName(int value) const;

private:
    std::vector<Entry> m_entries;  // a few dozen at most
};

}  // namespace vnx
