#pragma once

struct hb_font_t;

namespace vnx {
namespace FT {
class FreeTypeFace;
}

/// A face as HarfBuzz sees it, at the size that it had when this was made.
class ShaperFont {
public:
    explicit ShaperFont(FT::FreeTypeFace& face);
    ShaperFont(const ShaperFont&) = delete;
    ShaperFont& operator=(const ShaperFont&) = delete;
    ~ShaperFont();

    hb_font_t* GetHandle() const { return m_font; }
    FT::FreeTypeFace& GetFace() const { return m_face; }

private:
    hb_font_t* m_font;
    FT::FreeTypeFace& m_face;
};

}  // namespace vnx
