#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "PDF/Download/ViewerLink.h"

namespace vnx::PDF::Download {

/// Where a download changes its document and tells the host. Both may take as long as they like: nobody who fetches
/// data waits for them.
class ReportThread {
public:
    struct Report {
        DownloadedType type;
        SDF::SDFDoc* doc = nullptr;
        int page_num = 0;
        int obj_num = 0;
        std::string message = {};
    };
    /// Changes the document, and returns what the host is to hear of it.
    using Job = std::function<std::vector<Report>()>;

    explicit ReportThread(std::shared_ptr<ViewerLink> viewer);
    ~ReportThread() { Stop(); }

    void Post(Job job);
    /// Until then, jobs wait.
    void Start();
    /// Drops all jobs and waits for the one at hand, but not for the host, which may be the one that calls this.
    void Stop();

private:
    struct State;

    const std::shared_ptr<State> mp_state;
};

}  // namespace vnx::PDF::Download
