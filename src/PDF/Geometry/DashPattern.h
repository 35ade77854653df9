#pragma once

#include "PDF/Geometry/Polylines.h"

namespace vnx::PDF {

/// Lengths of dashes and gaps in turn, and where in them a line begins.
class DashPattern {
public:
    /// Pairs after the sixteenth are ignored.
    void AddPair(double dash, double gap);
    void SetPhase(double phase) { m_phase = phase; }

    /// There is no pattern, or one with a length that can't be drawn.
    bool IsSolid() const { return m_count == 0 || m_is_faulty; }
    /// All its lengths are 0.
    bool IsBlank() const { return !IsSolid() && m_period == 0; }
    double GetPeriod() const { return m_period; }
    /// The same proportions, magnified if they repeat more often than that.
    DashPattern WithLeastPeriod(double period) const;

    /// Cuts `lines` into `dashes`; those outside `visible` may be missing. False when there would be too many.
    /// A dash that would reach no more than `tolerance` around a corner ends at it.
    bool Apply(const Polylines& lines, const CommonRect& visible, Polylines& dashes, double tolerance = 0) const;

private:
    class Walk;

    std::array<double, 32> m_lengths{};
    size_t m_count = 0;
    double m_period = 0, m_phase = 0;
    bool m_is_faulty = false;
};

}  // namespace vnx::PDF
