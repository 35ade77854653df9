#pragma once

#include "Common/ProgressMonitor.h"

/// Calls from the library into C#.
namespace vnx::DotNet {

struct Thrown;

/// Every callback in C# catches everything, and returns null or what it caught. That is thrown on here, so that C++
/// cleans up, and the outermost call raises the same object in C#.
void CheckHostCall(Thrown* thrown);

class HostProgress final : public Common::ProgressMonitor {
public:
    /// The same as in C#.
    enum Operation { e_set_range, e_get_range, e_get_pos, e_set_pos, e_offset_pos, e_set_step, e_step_it };
    /// Both numbers go in and out.
    using Call = Thrown* (*)(int operation, int* first, int* second);

    explicit HostProgress(Call call) : mp_call(call) {}

    void SetRange(int start, int finish) override { Do(e_set_range, start, finish); }
    void GetRange(int& start, int& finish) const override { CheckHostCall(mp_call(e_get_range, &start, &finish)); }
    int GetPos() const override { return Do(e_get_pos); }
    int SetPos(int pos) override { return Do(e_set_pos, pos); }
    int OffsetPos(int offset) override { return Do(e_offset_pos, offset); }
    int SetStep(int step) override { return Do(e_set_step, step); }
    int StepIt() override { return Do(e_step_it); }

private:
    int Do(Operation operation, int first = 0, int second = 0) const {
        CheckHostCall(mp_call(operation, &first, &second));
        return first;
    }

    Call mp_call;
};

}  // namespace vnx::DotNet
