/*
 * Turns the text of a common name into a small number while the program is compiled. The sorted
 * array is the one source for both: GetNameId searches it by halves and hands out the position it
 * finds, and that position leads back to the text. The order is therefore part of the meaning. A
 * new name has to go in at its sorted place, which raises the number of each name behind it by
 * one, so a number kept outside the program wouldn't survive the change.
 */
#pragma once

#include <algorithm>
#include <string_view>

#include "SDF/DictKey.h"

namespace vnx::SDF {

/// The names that are common enough to be shared by all documents, in byte order. A `NameId` is an index into it.
/// "RelativeColormetric" stays as it is, too: never mend it.
// clang-format off
inline constexpr std::string_view PredefinedNameTable[] = {
    ".notdef", "1.4", "A", "A85", "AA", "AC", "AESV2", "AESV3", "AHx", "AIS", "AP", "AS", "ASCII85Decode",
    "ASCIIHexDecode", "AbsoluteColorimetric", "AcroForm", "Action", "ActualText", "All", "AllOff", "AllOn", "Alpha",
    "Alt", "Alternate", "AlternatePresentations", "Alternates", "Angle", "Annot", "Annots", "AntiAlias", "AnyOff",
    "AnyOn", "ArtBox", "Ascent", "AuthEvent", "Author", "AvgWidth", "B", "BBox", "BC", "BE", "BEI", "BG", "BG2",
    "BM", "BPC", "BS", "Background", "BaseEncoding", "BaseFont", "BaseState", "Before", "BitsPerComponent",
    "BitsPerCoordinate", "BitsPerFlag", "BitsPerSample", "BlackIs1", "BlackPoint", "BleedBox", "BlockAlign",
    "Border", "Bounds", "BoxColorInfo", "Btn", "ByteRange", "C", "C0", "C1", "CA", "CCF", "CCITTFaxDecode", "CF",
    "CFM", "CIDFontType0", "CIDFontType0C", "CIDFontType2", "CIDSet", "CIDSystemInfo", "CIDToGIDMap", "CL", "CMYK",
    "CMap", "CMapName", "CO", "CP", "CS", "Cap", "CapHeight", "Caret", "Catalog", "Category", "Center", "Centered",
    "Ch", "CharProcs", "CharSet", "Circle", "ClassMap", "Cloudy", "ColSpan", "ColorSpace", "ColorTransform",
    "Colorants", "Colors", "Columns", "Components", "Computer", "Contents", "Coords", "Count", "Courier",
    "Courier-Bold", "Courier-BoldOblique", "Courier-Oblique", "CreationDate", "Creator", "CropBox", "CropRect",
    "Crypt", "D", "DA", "DCT", "DCTDecode", "DP", "DR", "DS", "DV", "DW", "DW2", "DamagedRowsBeforeError", "Decode",
    "DecodeParms", "Default", "DefaultCMYK", "DefaultForPrinting", "DefaultGray", "DefaultRGB", "Desc",
    "DescendantFonts", "Descent", "Dest", "DestOutputProfile", "DestOutputProfileRef", "Dests", "DeviceCMYK",
    "DeviceGray", "DeviceN", "DeviceRGB", "Differences", "DigestLocation", "DigestMethod", "DigestValue", "Dither",
    "DocMDP", "DocOpen", "Domain", "Dur", "E", "EF", "EFOpen", "EarlyChange", "EmbeddedFiles", "Encode",
    "EncodedByteAlign", "Encoding", "Encrypt", "EncryptMetadata", "End", "EndIndent", "EndOfBlock", "EndOfLine",
    "Event", "ExtGState", "Extend", "Extends", "F", "FB", "FDF", "FDecodeParms", "FFilter", "FG", "FRM", "FS", "FT",
    "Ff", "Fields", "Figure", "FileAttachment", "FileSpec", "Filespec", "Filter", "Filters", "First", "FirstChar",
    "Fit", "FitB", "FitBH", "FitBV", "FitH", "FitR", "FitV", "Fl", "Flags", "FlateDecode", "Font", "FontBBox",
    "FontDescriptor", "FontFamily", "FontFile", "FontFile2", "FontFile3", "FontMatrix", "FontName", "FontSize",
    "FontStretch", "FontWeight", "Form", "FormType", "FreeText", "Frequency", "FullScreen", "Function",
    "FunctionType", "Functions", "G", "GELVANE", "GTS_PDFA1", "Gamma", "GelvaneDummy", "Generic", "GoBack", "GoTo",
    "GoToR", "Group", "H", "HRes", "HT", "HT2", "HTP", "Halftone", "HalftoneName", "HalftoneType", "Height", "Helv",
    "Helvetica", "Helvetica-Bold", "Helvetica-BoldOblique", "Helvetica-Oblique", "Hide", "Highlight", "I", "IC",
    "ICCBased", "ID", "IDS", "IDTree", "IF", "IM", "IT", "IX", "Identity", "Identity-H", "Image", "ImageB",
    "ImageC", "ImageI", "ImageMask", "ImportData", "Index", "Indexed", "Info", "Ink", "InkList", "Inline", "Intent",
    "Interpolate", "ItalicAngle", "JBIG2Decode", "JBIG2Globals", "JPXDecode", "JS", "JavaScript", "Justify", "K",
    "Kids", "L", "LBody", "LE", "LI", "LL", "LLE", "LLO", "LZW", "LZWDecode", "Lab", "Lang", "Last", "LastChar",
    "LastModified", "Launch", "Layout", "Leading", "Left-justified", "Legal", "Length", "Length1", "Length2",
    "Length3", "Limits", "Line", "LineArrow", "LineColor", "LineDimension", "Linearized", "Link", "Locked",
    "Luminosity", "M", "MCID", "MCR", "MK", "MacExpertEncoding", "MacRomanEncoding", "MarkInfo", "Marked", "Mask",
    "Matrix", "MaxLen", "MaxWidth", "MediaBox", "Metadata", "Mic", "MissingWidth", "ModDate", "Movie", "Mtx", "N",
    "NM", "Name", "Named", "Names", "NeedAppearances", "NeedsRendering", "NewWindow", "Next", "None", "Normal",
    "Nums", "O", "OBJR", "OC", "OCG", "OCGs", "OCMD", "OCProperties", "OE", "OFF", "ON", "OP", "OPI", "OPM", "Obj",
    "ObjStm", "Off", "OneColumn", "Open", "OpenAction", "OpenType", "Opt", "Order", "Ordering", "Outlines",
    "OutputConditionIdentifier", "OutputIntent", "OutputIntents", "OverlayText", "P", "PA", "PDF", "PS", "PZ",
    "Page", "Page Element", "PageLabels", "PageLayout", "PageMode", "Pages", "PaintType", "Params", "Parent",
    "ParentTree", "ParentTreeNextKey", "Pattern", "PatternType", "Perceptual", "Perm", "Perms", "Pg", "PieceInfo",
    "Placement", "PolyLineDimension", "Polygon", "PolygonCloud", "PolygonDimension", "Polyline", "Popup",
    "Predictor", "Prev", "Print", "PrintState", "PrinterMark", "Private", "ProcSet", "Process", "Producer",
    "Properties", "Q", "QuadPoints", "Quality", "R", "RBGroups", "RC", "RD", "RF", "RGB", "RI", "RL", "RO", "RV",
    "Range", "Recipients", "Rect", "Ref", "Reference", "Registry", "RelativeColorimetric", "RelativeColormetric",
    "Rendition", "Renditions", "Repeat", "Requirements", "ResetForm", "Resources", "Right-justified", "Rights",
    "RoleMap", "Root", "Rotate", "Round", "RowSpan", "Rows", "RunLengthDecode", "S", "SA", "SM", "SMask",
    "SMaskInData", "SW", "Saturation", "Screen", "Separation", "SeparationInfo", "SetOCGState", "Shading",
    "ShadingType", "Sig", "SigFlags", "SinglePage", "Size", "Sound", "SpaceAfter", "SpaceBefore", "Span", "Speaker",
    "SpiderInfo", "SpotFunction", "Square", "Squiggly", "St", "Stamp", "Standard", "StartIndent", "State",
    "StateModel", "StemH", "StemV", "Stm", "StmF", "StmOwn", "StrF", "StrikeOut", "StructElem", "StructParent",
    "StructParents", "StructTreeRoot", "Style", "SubFilter", "Subj", "SubmitForm", "Subtype", "Subtype2",
    "Supplement", "Sy", "Symbol", "T", "TD", "TK", "TM", "TP", "TR", "TR2", "TS", "TU", "Table", "Tabs",
    "Templates", "Text", "TextAlign", "TextColor", "TextDecorationType", "TextIndent", "Thread", "Threads", "Thumb",
    "TilingType", "Times-Bold", "Times-BoldItalic", "Times-Italic", "Times-Roman", "Title", "ToUnicode", "Top",
    "Trans", "Transparency", "TrapNet", "TrimBox", "TrueType", "TwoColumnLeft", "TwoColumnRight", "Tx", "Type",
    "Type0", "Type1", "Type1C", "Type3", "U", "UCR", "UCR2", "UE", "UF", "UR3", "URI", "URL", "URLS", "Underline",
    "Unknown", "Usage", "UseCMap", "UseNone", "UseOC", "UseOutlines", "UseThumbs", "UserUnit", "V", "VE", "VNX",
    "VRes", "Version", "VerticesPerRow", "View", "ViewState", "ViewerPreferences", "W", "W2", "WMode", "Watermark",
    "WhitePoint", "Widget", "Width", "Widths", "WinAnsiEncoding", "X", "XFA", "XHeight", "XML", "XObject", "XRef",
    "XRefStm", "XStep", "XYZ", "YStep", "ZapfDingbats", "_CharSet", "_Q", "_Subst", "_corvix_default_AP", "_q",
    "_qQ", "bullet", "ca", "colon", "comma", "data_cache_size_in_bytes", "doc_guid", "doc_page_lookup", "eight",
    "emdash", "five", "four", "hyphen", "nine", "one", "op", "page_id", "period", "quotedblleft", "quoteright",
    "removed", "seven", "six", "size_in_bytes", "slash", "slot_num", "space", "three", "thumbnail_size_in_bytes",
};
// clang-format on

/// The constant for a predefined name; any other text doesn't compile.
consteval NameId GetNameId(std::string_view text) {
    // The search needs the order in which string_view compares: byte by byte, with a prefix before
    // the longer text. Capitals thus come before the underscore, and that before small letters.
    // "ASCII85Decode" stands before "AbsoluteColorimetric" since S is less than b, and "Page
    // Element" before "PageLabels" since a space is less than L. An entry at the wrong place can
    // send the search into the wrong half, and then a name that is listed fails to compile. Of a
    // name listed twice, only the first position would be returned.
    const auto* entry = std::ranges::lower_bound(PredefinedNameTable, text);
    // The search gives the first entry that isn't less than the text, which needn't be the text
    // itself. For "AB" it passes "AA" and stops at "AC", and only this comparison tells them
    // apart. Text that sorts behind the last entry, such as "zero", gives the end of the array.
    // Reading there isn't allowed in a constant expression, so compilation stops here without a
    // separate check. The throw stops it likewise, and since a consteval function isn't called at
    // run time, no exception reaches the running program. Case counts: "page" isn't "Page".
    if (*entry != text)
        throw "not a predefined name";
    // The difference of the two pointers counts entries, not bytes: ".notdef" gives 0, "1.4" gives
    // 1, "A" gives 2 and "AESV2" gives 6. As 0 belongs to a real name, it can't also stand for the
    // lack of one. NameId must be able to hold the last position, which matters when the array
    // grows.
    return static_cast<NameId>(entry - PredefinedNameTable);
}

}  // namespace vnx::SDF
