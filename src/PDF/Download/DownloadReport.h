#pragma once

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF::Download {

/// What a download reports. Callers store these values: never renumber them.
enum DownloadedType { e_page, e_thumb, e_named_dests, e_outline, e_finished, e_failed, e_opened };

/// Called on any thread. The numbers are 0 and the message is null where they don't apply.
using DownloadReportProc = void (*)(DownloadedType type, SDF::SDFDoc* doc, int page_num, int obj_num,
                                    const char* message, void* data);

}  // namespace vnx::PDF::Download
