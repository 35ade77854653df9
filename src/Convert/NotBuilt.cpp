// The conversions that this system doesn't have yet.

#include "Common/Exception.h"
#include "Convert/Convert.h"

namespace vnx::PDF {
namespace {

[[noreturn]] void ThrowNotBuilt(const char* what) { VNX_THROW(std::string(what) + " isn't built yet."); }

}  // namespace

void Convert::FromEmf(PDFDoc&, const UString&) { ThrowNotBuilt("Conversion from metafiles"); }

}  // namespace vnx::PDF
