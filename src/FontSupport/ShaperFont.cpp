#include "FontSupport/ShaperFont.h"

#include <hb-ft.h>

#include "Common/Exception.h"
#include "FontSupport/FreeTypeFace.h"

namespace vnx {

ShaperFont::ShaperFont(FT::FreeTypeFace& face) : m_font(hb_ft_font_create(face.GetFace(), nullptr)), m_face(face) {
    VNX_CHECK(m_font && m_font != hb_font_get_empty(), "Failed to Create hb_font object");
}

ShaperFont::~ShaperFont() { hb_font_destroy(m_font); }

}  // namespace vnx
