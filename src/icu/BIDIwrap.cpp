#include "icu/BIDIwrap.h"

#include <unicode/ubidi.h>

#include <memory>

#include "Common/Exception.h"

namespace vnx::ICU {

UString TransformInverseBidi(const UString& visual) {
    if (visual.Empty())
        return {};
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> bidi(ubidi_open(), &ubidi_close);
    VNX_CHECK(bidi != nullptr, "ubidi_open failed");
    ubidi_setReorderingMode(bidi.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);

    const auto length = static_cast<int32_t>(visual.GetLength());
    std::u16string logical(length, u'\0');
    UErrorCode ec = U_ZERO_ERROR;
    ubidi_setPara(bidi.get(), visual.GetBuffer(), length, UBIDI_DEFAULT_LTR, nullptr, &ec);
    const int32_t written = ubidi_writeReordered(bidi.get(), logical.data(), length, 0, &ec);
    VNX_CHECK(!U_FAILURE(ec), u_errorName(ec));
    logical.resize(written);
    return logical;
}

}  // namespace vnx::ICU
