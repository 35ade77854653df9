#pragma once

#include <functional>

namespace vnx::PDF {

/// How many threads a request gets: at most four and the number of cores. A request below 1 counts down from there.
int PlanThreads(int request);

/// Calls `work` here and, as far as there are threads to spare, on up to `count` - 1 others. They share what there is
/// to do: each call goes on until nothing is left. What one throws is thrown on, once all have ended.
void RunOnThreads(int count, const std::function<void()>& work);

}  // namespace vnx::PDF
