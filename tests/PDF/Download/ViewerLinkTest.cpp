#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "PDF/Download/ViewerLink.h"
#include "Support/MakeDoc.h"

namespace vnx::PDF::Download {
namespace {

TEST(ViewerLink, ReportsOnlyWhatConcernsTheDocumentOnView) {
    SDF::SDFDoc shown, other;
    int reports = 0;
    ViewerLink link;
    link.SetReportProc(
        [](DownloadedType, SDF::SDFDoc*, int, int, const char*, void* data) { ++*static_cast<int*>(data); }, &reports);

    link.SetDoc(&shown, true);
    EXPECT_TRUE(link.IsCurrentDoc(&shown));
    EXPECT_FALSE(link.IsCurrentDoc(nullptr));
    link.Report(e_opened, &shown);
    link.Report(e_page, &other, 1, 5);
    EXPECT_EQ(reports, 1);
    link.Report(e_failed, nullptr, 0, 0, "no such host");
    EXPECT_EQ(reports, 2);
    link.Close();
    link.Report(e_failed, nullptr);
    EXPECT_EQ(reports, 2);
}

TEST(ViewerLink, ClosesAfterTheReportsOfOtherThreads) {
    struct Host {
        ViewerLink link;
        std::atomic<bool> is_in_report = false, is_done = false;
    } host;
    host.link.SetReportProc(
        [](DownloadedType, SDF::SDFDoc*, int, int, const char*, void* data) {
            Host& host = *static_cast<Host*>(data);
            host.is_in_report = true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            host.is_done = true;
        },
        &host);
    std::thread download([&] { host.link.Report(e_finished, nullptr); });
    while (!host.is_in_report)
        std::this_thread::yield();
    host.link.Close();
    EXPECT_TRUE(host.is_done);
    download.join();
}

}  // namespace
}  // namespace vnx::PDF::Download
