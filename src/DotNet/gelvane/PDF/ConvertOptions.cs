namespace gelvane.PDF {

public partial class Convert {
    public enum FlattenFlag { e_off, e_simple, e_fast }
    public enum FlattenThresholdFlag { e_very_strict, e_strict, e_default, e_keep_most, e_keep_all }

    public class XPSOutputCommonOptions : OptionRecord {
        public enum OverprintPreviewMode { e_op_off, e_op_on, e_op_pdfx_on }

        internal XPSOutputCommonOptions() {}

        public void SetPrintMode(bool value) { Put("PRINTMODE", value); }
        public void SetDPI(uint value) { Put("DPI", value); }
        public void SetRenderPages(bool value) { Put("RENDER", value); }
        public void SetThickenLines(bool value) { Put("THICKENLINES", value); }
        public void GenerateURLLinks(bool value) { Put("URL_LINKS", value); }
        public void SetOverprint(OverprintPreviewMode mode) {
            PutChoice("OVERPRINT_MODE", (int)mode, "OFF", "ON", "PDFX");
        }
    }

    public class XPSOutputOptions : XPSOutputCommonOptions {
        public void SetOpenXps(bool value) { Put("OPENXPS", value); }
    }

    public class ZBVOutputOptions : XPSOutputCommonOptions {
        public enum AnnotationOutputFlag { e_internal_xfdf, e_external_xfdf, e_flatten }

        public void SetOutputThumbnails(bool value) { Put("NOTHUMBS", !value); }
        public void SetThumbnailSize(uint value) { Put("THUMB_SIZE", value); }
        public void SetElementLimit(uint value) { Put("ELEMENTLIMIT", value); }
        public void SetOpacityMaskWorkaround(bool value) { Put("MASKRENDER", value); }
        public void SetMaximumImagePixels(uint value) { Put("MAX_IMAGE_PIXELS", value); }
        public void SetFlattenContent(FlattenFlag flatten) {
            PutChoice("FLATTEN_CONTENT", (int)flatten, "OFF", "SIMPLE", "FAST");
        }
        public void SetFlattenThreshold(FlattenThresholdFlag threshold) {
            PutChoice("FLATTEN_THRESHOLD", (int)threshold, "VERY_STRICT", "STRICT", "DEFAULT", "KEEP_MOST", "KEEP_ALL");
        }
        public void SetPreferJPG(bool value) { Put("PREFER_JPEG", value); }
        public void SetJPGQuality(uint value) { Put("JPEG_QUALITY", value); }
        public void SetSilverlightTextWorkaround(bool value) { Put("REMOVE_ROTATED_TEXT", value); }
        public void SetAnnotationOutput(AnnotationOutputFlag annots) {
            PutChoice("ANNOTATION_OUTPUT", (int)annots, "INTERNAL", "EXTERNAL", "FLATTEN");
        }
        public void SetExternalParts(bool value) { Put("EXTERNAL_PARTS", value); }
        /// The password keeps honest people out, and nobody else: it is no encryption.
        public void SetEncryptPassword(string value) { Put("ENCRYPT_PASSWORD", value); }
    }

    public class SVGOutputOptions : OptionRecord {
        public void SetEmbedImages(bool value) { Put("EMBEDIMAGES", value); }
        public void SetNoFonts(bool value) { Put("NOFONTS", value); }
        public void SetSvgFonts(bool value) { Put("SVGFONTS", value); }
        public void SetEmbedFonts(bool value) { Put("EMBEDFONTS", value); }
        public void SetNoUnicode(bool value) { Put("NOUNICODE", value); }
        public void SetIndividualCharPlacement(bool value) { Put("INDIVIDUALCHARPLACEMENT", value); }
        public void SetRemoveCharPlacement(bool value) { Put("REMOVECHARPLACEMENT", value); }
        public void SetFlattenContent(FlattenFlag flatten) {
            PutChoice("FLATTEN_CONTENT", (int)flatten, "OFF", "SIMPLE", "FAST");
        }
        public void SetFlattenThreshold(FlattenThresholdFlag threshold) {
            PutChoice("FLATTEN_THRESHOLD", (int)threshold, "VERY_STRICT", "STRICT", "DEFAULT", "KEEP_MOST", "KEEP_ALL");
        }
        public void SetFlattenDPI(uint value) { Put("DPI", value); }
        public void SetFlattenMaximumImagePixels(uint value) { Put("MAX_IMAGE_PIXELS", value); }
        public void SetCompress(bool value) { Put("SVGZ", value); }
        public void SetOutputThumbnails(bool value) { Put("NOTHUMBS", !value); }
        public void SetThumbnailSize(uint value) { Put("THUMB_SIZE", value); }
        public void SetCreateXmlWrapper(bool value) { Put("NOXMLDOC", !value); }
        public void SetDtd(bool value) { Put("OMITDTD", !value); }
        public void SetAnnots(bool value) { Put("NOANNOTS", !value); }
    }

    public class HTMLOutputOptions : OptionRecord {
        public void SetPreferJPG(bool value) { Put("PREFER_JPEG", value); }
        public void SetJPGQuality(uint value) { Put("JPEG_QUALITY", value); }
        public void SetDPI(uint value) { Put("DPI", value); }
        public void SetMaximumImagePixels(uint value) { Put("MAX_IMAGE_PIXELS", value); }
        public void SetReflow(bool value) { Put("REFLOW", value); }
        public void SetScale(double value) { Put("SCALE", value); }
        public void SetExternalLinks(bool value) { Put("EXTERNAL_LINKS", value); }
        public void SetInternalLinks(bool value) { Put("INTERNAL_LINKS", value); }
        public void SetSimplifyText(bool value) { Put("SIMPLIFY_TEXT", value); }
    }

    public class EPUBOutputOptions : OptionRecord {
        public void SetExpanded(bool value) { Put("EPUB_EXPANDED", value); }
        public void SetReuseCover(bool value) { Put("EPUB_REUSE_COVER", value); }
    }

    public class TiffOutputOptions : OptionRecord {
        public void SetBox(Page.Box type) { PutChoice("BOX", (int)type, "media", "crop", "bleed", "trim", "art"); }
        public void SetRotate(Page.Rotate rotation) { PutChoice("ROTATE", (int)rotation, "0", "90", "180", "270"); }
        public void SetClip(double x1, double y1, double x2, double y2) {
            Put("CLIP_X1", x1);
            Put("CLIP_Y1", y1);
            Put("CLIP_X2", x2);
            Put("CLIP_Y2", y2);
        }
        public void SetPages(string page_desc) { Put("PAGES", page_desc); }
        public void SetOverprint(PDFRasterizer.OverprintPreviewMode mode) {
            PutChoice("OVERPRINT", (int)mode, "off", "on", "pdfx");
        }
        public void SetCMYK(bool value) { Put("CMYK", value); }
        public void SetDither(bool value) { Put("DITHER", value); }
        public void SetGray(bool value) { Put("GRAY", value); }
        public void SetMono(bool value) { Put("MONO", value); }
        public void SetAnnots(bool value) { Put("ANNOTS", value); }
        public void SetSmooth(bool value) { Put("SMOOTH", value); }
        public void SetPrintmode(bool value) { Put("PRINTMODE", value); }
        public void SetTransparentPage(bool value) { Put("TRANSPARENT_PAGE", value); }
        public void SetPalettized(bool value) { Put("PALETTIZED", value); }
        public void SetDPI(double value) { Put("DPI", value); }
        public void SetGamma(double value) { Put("GAMMA", value); }
        public void SetHRes(int value) { Put("HRES", value); }
        public void SetVRes(int value) { Put("VRES", value); }
    }
}

}
