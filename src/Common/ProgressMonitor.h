#pragma once

#include "Common/Export.h"

namespace vnx::Common {

/// What long operations report to. Wherever one is asked for, null will do.
/// The calls that change a value return the previous one.
class VNX_API ProgressMonitor {
public:
    virtual ~ProgressMonitor() = default;

    virtual void SetRange(int start, int finish) = 0;
    virtual void GetRange(int& start, int& finish) const = 0;
    virtual int GetPos() const = 0;
    virtual int SetPos(int pos) = 0;
    virtual int OffsetPos(int offset) = 0;
    virtual int SetStep(int step) = 0;
    /// Advances the position by the step.
    virtual int StepIt() = 0;
};

}  // namespace vnx::Common
