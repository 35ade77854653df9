#pragma once

#include <cstddef>
#include <iterator>
#include <type_traits>
#include <utility>

namespace vnx::Common {

/// Makes a forward iterator of a class that has `dereference()`, `increment()` and `equal(other)`.
template <class Derived, class Value, class Reference = Value&>
class IteratorBase {
public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = std::remove_cv_t<Value>;
    using reference = Reference;
    using difference_type = std::ptrdiff_t;

    Reference operator*() const { return Self().dereference(); }
    auto operator->() const {
        if constexpr (std::is_reference_v<Reference>)
            return &Self().dereference();
        else
            return Arrow{Self().dereference()};
    }

    Derived& operator++() {
        static_cast<Derived&>(*this).increment();
        return static_cast<Derived&>(*this);
    }
    Derived operator++(int) {
        Derived before = Self();
        ++*this;
        return before;
    }

    friend bool operator==(const Derived& left, const Derived& right) { return left.IsSameAs(right); }

private:
    /// Keeps a value that was made on the spot alive for one use of "->".
    struct Arrow {
        std::remove_reference_t<Reference> value;
        auto* operator->() { return &value; }
    };

    const Derived& Self() const { return static_cast<const Derived&>(*this); }
    bool IsSameAs(const Derived& other) const { return Self().equal(other); }
};

}  // namespace vnx::Common
