#pragma once

#include <functional>

namespace vnx::PDF {

/// How many threads a request gets: at most four and the number of cores. A request below 1 counts down from there.
int PlanThreads(int request);

/// Calls `work` so many times, side by side as far as there are threads to spare. What one call throws is thrown on.
void RunOnThreads(int count, const std::function<void()>& work);

}  // namespace vnx::PDF
