#include "DotNet/HostCalls.h"

#include <dlfcn.h>

#include "Common/HostException.h"
#include "DotNet/Calls.h"
#include "SDF/SDFDoc.h"

namespace vnx::DotNet {

struct Thrown {
    std::string message;
    std::shared_ptr<void> object;
};

void CheckHostCall(Thrown* thrown) {
    if (!thrown)
        return;
    const std::unique_ptr<Thrown> owned(thrown);
    throw Common::HostException(owned->message, owned->object);
}

extern "C" {

VNX_API Thrown* vnx_KeepThrown(void* handle, const char16_t* message, int32_t length, void (*release)(void*)) {
    return new Thrown{SDF::TextToName(GetText(message, length)), std::shared_ptr<void>(handle, release)};
}

/// The runtime looks for libraries by a map, which says that these are elsewhere.
VNX_API void vnx_KeepGtk2Away() {
    using Insert = void (*)(void* assembly, const char* library, const char* function, const char* to_library,
                            const char* to_function);
    if (const auto insert = reinterpret_cast<Insert>(dlsym(RTLD_DEFAULT, "mono_dllmap_insert")))
        for (const char* library : {"libgtk-x11-2.0", "libgdk-x11-2.0"})
            insert(nullptr, library, nullptr, "no GTK 2", nullptr);
}

VNX_API const Failure* vnx_SDFDoc_SaveWithProgress(const Ref* self, const char16_t* path, int32_t path_length,
                                                   uint32_t flags, HostProgress::Call call, const char16_t* header,
                                                   int32_t header_length) {
    return Run([&] {
        HostProgress progress(call);
        const std::string first_line = GetText(header, header_length).ConvertToUtf8();
        GetPointer<SDF::SDFDoc>(*self)->Save(GetText(path, path_length), flags, call ? &progress : nullptr,
                                             first_line.empty() ? nullptr : first_line.c_str());
    });
}
}

}  // namespace vnx::DotNet
