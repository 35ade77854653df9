#pragma once

#include "Common/NumberText.h"
#include "SDF/Obj.h"

namespace vnx::SDF {

/// Integers and reals alike: which of the two it is shows only when it is written.
class VNX_API Number : public Obj {
public:
    static constexpr Type e_type = e_number;

    /// A number from a file has all its digits, so that a save doesn't move what it places.
    explicit Number(double value, Common::Digits digits = Common::e_six_digits)
        : Obj(e_number), m_digits(digits), m_value(value) {}

    static Obj* CreateIndirect(SDFDoc* doc, double value);

    /// With how many digits it is written.
    Common::Digits GetDigits() const { return static_cast<Common::Digits>(m_digits); }

    /// Tells nobody of the change: for work on many numbers of an array, which then does so once.
    void Raise(double summand) { m_value += summand; }

private:
    friend class Obj;

    uint8_t m_digits;
    double m_value;
};

}  // namespace vnx::SDF
