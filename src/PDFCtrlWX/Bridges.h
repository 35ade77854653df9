#pragma once

#include <wx/colour.h>
#include <wx/font.h>
#include <wx/image.h>
#include <wx/string.h>

#include <vector>

#include "Common/ColorPt.h"
#include "Common/UString.h"

namespace vnx::PDF {

class Font;
class PDFView;
namespace Annots {
class Widget;
}

// Between the toolkit's types and ours.

UString ToUString(const wxString& text);
wxString UStringToWxString(const UString& text);
/// From UTF-8.
wxString AsciiToWxString(const char* text);
std::vector<wxString> UStringsToWxStrings(const std::vector<UString>& texts);

/// Colours of a document are RGB here, with components from 0 to 1.
ColorPt WxColourToColorPt(const wxColour& color);
wxColour ColorPtToWxColour(const ColorPt& color);
/// Of an annotation, which tells the colour space by the number of components. Unset for 0.
wxColour AnnotColorToWxColour(const ColorPt& color, int comp_num);

/// From rows of blue, green, red and alpha. A null buffer gives a blank image.
wxImage BufferToImage(const uint8_t* buffer, int width, int height, bool with_alpha);
wxImage ViewBufferToImage(PDFView& view, bool with_alpha);
wxImage ViewBufferToGreyImage(PDFView& view);

/// An installed font that looks similar, and the colour as the toolkit has it. Size 0 is the usual size.
wxFont PDFFontToWxFont(const Font& font, const ColorPt& color, int size, wxColour& out_color);
/// The font for an editor over the field. A field without a font gives Arial, and leaves the colour alone.
wxFont MakeFieldFont(const Annots::Widget& widget, wxColour& out_color);

}  // namespace vnx::PDF
