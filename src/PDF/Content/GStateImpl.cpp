/*
 * Drops a state's shared references when `GStateStack` pops it; other members stay until it is
 * overwritten.
 */
#include "PDF/Content/GStateImpl.h"

namespace vnx::PDF {

void GStateImpl::ReleaseResources() {
    for (Paint& paint : m_paints) {
        paint.color_space = ColorSpace();
        paint.pattern = PatternColor();
        paint.color_space_source.reset();
    }
    m_font = Font();
    mp_dashes.reset();
}

}  // namespace vnx::PDF
