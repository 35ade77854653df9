#include "DotNet/Calls.h"

#include "Common/HostException.h"
#include "PDF/Font/Writing/RestingFonts.h"

namespace vnx::DotNet {
namespace {

struct OwnedFailure {
    std::string message, text;
    int64_t code = 0;
    std::shared_ptr<void> thrown;
};

OwnedFailure Describe() {
    try {
        throw;
    } catch (const Common::HostException& error) {
        return {error.GetMessage(), error.ToString(), error.GetErrorCode(), error.GetThrown()};
    } catch (const Common::Exception& error) {
        return {error.GetMessage(), error.ToString(), error.GetErrorCode()};
    } catch (const std::exception& error) {
        return {error.what(), error.what()};
    } catch (...) {
        return {"", "Unknown exception."};
    }
}

thread_local OwnedFailure owned;

}  // namespace

const Failure* DescribeFailure() noexcept {
    thread_local Failure failure;
    try {
        owned = Describe();
        failure = {owned.message.c_str(), owned.text.c_str(), owned.code, owned.thrown.get()};
    } catch (...) {
        failure = {"Out of memory", "Out of memory", 0, nullptr};
    }
    return &failure;
}

void KeepForThread(std::shared_ptr<const void> values) {
    thread_local std::shared_ptr<const void> kept;
    kept = std::move(values);
}

template <>
PDF::Font GetView<PDF::Font>(const Ref& ref) {
    SDF::Obj* const dict = GetPointer<SDF::Obj>(ref);  // programs change it, and redactions replace it
    const auto* const handle = static_cast<const PDF::Font*>(ref.parts[1]);
    return handle && PDF::Fnt::RestingFonts::IsResting(*handle) ? *handle : PDF::Font(dict);
}

Ref GiveView(const PDF::Font& font, const Ref& origin) {
    SDF::Obj* const dict = font.GetSDFObj();
    Ref ref = GetObjRef(dict, origin);
    if (dict && dict->IsModified())
        ref.parts[1] = new PDF::Font(font);
    return ref;
}

extern "C" {
/// On any thread, also when the document is gone.
VNX_API void vnx_ReleaseFont(const Ref* ref) { delete static_cast<PDF::Font*>(ref->parts[1]); }

/// C# has taken its own exception back. The thread may end when nobody there can release it any more.
VNX_API void vnx_ForgetThrown() { owned.thrown.reset(); }

/// C# has copied what it was lent.
VNX_API void vnx_EndLoan() {
    Run([] {});
}

VNX_API void vnx_Release(const Ref* ref, bool is_finaliser) {
    Run([&] { Release(*ref, is_finaliser); });
}
}

}  // namespace vnx::DotNet
