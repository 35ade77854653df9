using System;
using System.Text;
using System.Windows.Controls;
using System.Windows.Media;
using gelvane.SDF;

namespace gelvane.PDF {

// What is passed on to the engine.
public partial class PDFViewWPF {
    TextSelectionMode m_selection_mode;

    // ---- The same as methods. Call `Update` after the last change of how pages are drawn.

    public void SetPageBorderVisibility(bool visible) { IsPageBorderVisible = visible; }
    public void SetAntiAliasing(bool enabled) { UseAntiAliasing = enabled; }
    public void SetCaching(bool enabled) { UseCaching = enabled; }
    public void SetDrawAnnotations(bool enabled) { DrawAnnotations = enabled; }
    public void SetImageSmoothing(bool enabled) { UseImageSmoothing = enabled; }
    public void SetPageTransparencyGrid(bool visible) { UsePageTransperencyGrid = visible; }
    public void SetPathHinting(bool enabled) { UsePathHinting = enabled; }
    public void SetProgressiveRendering(bool enabled) { UseProgressiveRendering = enabled; }
    public void SetProgressiveRenderingInterval(int milliseconds) { ProgressiveRenderingInterval = milliseconds; }
    public void SetRightToLeftLanguage(bool enabled) { UseRightToLeftLanguage = enabled; }
    public void SetUrlExtraction(bool enabled) { UseURLExtraction = enabled; }
    public void SetGamma(double exponent) { GammaFactorExponent = exponent; }
    public void SetDefaultPageColor(Color color) { DefaultPageColor = color; }
    public void SetThinLineAdjustment(bool pixel_grid_fit, bool stroke_adjust) {
        FitThinLinesToPixelGrid = pixel_grid_fit;
        StrokeAdjustThinLines = stroke_adjust;
    }
    /// Around the pages.
    public void SetBackgroundColor(Color color) { Background = new SolidColorBrush(color); }
    public void SetRasterizerType(PDFRasterizer.Type type) { m_engine.SetRasterizerType(type); }
    public void SetOverprint(OverprintPreviewMode mode) { m_engine.SetOverprint((PDFRasterizer.OverprintPreviewMode)mode); }
    public void SetColorPostProcessMode(PDFRasterizer.ColorPostProcessMode mode) { m_engine.SetColorPostProcessMode(mode); }
    public PDFRasterizer.ColorPostProcessMode GetColorPostProcessMode() { return m_engine.GetColorPostProcessMode(); }
    /// Null shows all layers.
    public void SetOCGContext(OCG.Context ctx) { m_engine.SetOCGContext(ctx); }
    /// The layers on display, or null. Call `Update` after a change.
    public OCG.Context GetOCGContext() { return m_engine.FindLayers(); }

    // ---- What is on view

    /// Lies over the pages, and scrolls with them: add to it what the program draws. Its first point is the view's where
    /// `GetHScrollPos` and `GetVScrollPos` are 0.
    public Canvas GetCanvas() { return m_overlay; }
    /// Of the pages, without what surrounds them in a larger view. In pixels.
    public double GetCanvasWidth() { return m_engine.GetCanvasWidth(); }
    public double GetCanvasHeight() { return m_engine.GetCanvasHeight(); }
    public double GetExtendedCanvasWidth() {
        return Math.Max(m_group == null ? 0 : m_group.scroller.ViewportWidth, GetCanvasWidth());
    }
    public double GetExtendedCanvasHeight() {
        return Math.Max(m_group == null ? 0 : m_group.scroller.ViewportHeight, GetCanvasHeight());
    }
    public int GetViewWidth() { return m_engine.GetBufferWidth(); }
    public int GetViewHeight() { return m_engine.GetBufferHeight(); }
    public int GetCurrentPage() { return m_engine.GetCurrentPage(); }
    public int GetPageCount() { return m_engine.GetPageCount(); }
    /// Null without a document.
    public int[] GetVisiblePages() {
        return m_doc == null ? null : Array.ConvertAll(Settled.GetVisiblePages(), page_num => (int)page_num);
    }

    /// Draws anew what the view shows of a field, of an annotation, of a rectangle of it, or all.
    public void Update(Field field) {
        m_engine.Update(field);
        RestartProgress();
    }
    public void Update(Annot annot, int pageNum) {
        m_engine.Update(annot, pageNum);
        RestartProgress();
    }
    public void Update(Rect updateRect) {
        double x1 = NativeObject.Require(updateRect).x1, y1 = updateRect.y1, x2 = updateRect.x2, y2 = updateRect.y2;
        ToEngine(ref x1, ref y1);
        ToEngine(ref x2, ref y2);
        m_engine.Update(new Rect(x1, y1, x2, y2));
        RestartProgress();
    }
    public void Update(bool all = false) {
        m_engine.Update();
        RestartProgress();
    }

    public void SetupThumbnails(bool use_embedded_thumbs, bool generate_thumbs_at_runtime, bool use_disk_cache,
                                int thumb_max_side_length, int max_abs_cache_size, double max_perc_cache_size) {
        m_engine.CancelRendering();
        m_engine.SetupThumbnails(use_embedded_thumbs, generate_thumbs_at_runtime, use_disk_cache, thumb_max_side_length,
                                 max_abs_cache_size, max_perc_cache_size);
        RequestRendering();
    }
    public void ClearThumbCache() { m_engine.ClearThumbCache(); }
    /// For all viewers: how much of a document's pages they keep ready.
    public static void SetViewerCache(SDFDoc document, uint max_cache_size, bool on_disk) {
        NativeObject.Require(document).KeepViewerCache(max_cache_size, on_disk);
    }

    /// Null where there is none.
    public Obj GetAnnotationAt(double x, double y) {
        ToEngine(ref x, ref y);
        return m_engine.GetAnnotationAt((int)x, (int)y);
    }
    /// Null where there is no web address.
    public LinkInfo GetLinkAt(int x, int y) {
        double engine_x = x, engine_y = y, x1 = 0, y1 = 0, x2 = 0, y2 = 0;
        ToEngine(ref engine_x, ref engine_y);
        var url = m_engine.FindLink((int)engine_x, (int)engine_y, ref x1, ref y1, ref x2, ref y2);
        return url.Length == 0 ? null : new LinkInfo(url, new Rect(x1, y1, x2, y2));
    }

    // ---- Selected text. The program shows it: see `GetCanvas`. `Select` returns whether there is any.

    public void SetTextSelectionMode(TextSelectionMode tm) {
        m_selection_mode = tm;
        m_engine.SetTextSelectionMode(tm);
    }
    public bool Select(Selection selection) { return Go(m_engine.Select(selection)); }
    public bool Select(Highlights highlights) { return Go(m_engine.Select(highlights)); }
    /// Between two points of the view.
    public bool Select(double x1, double y1, double x2, double y2) {
        ToEngine(ref x1, ref y1);
        ToEngine(ref x2, ref y2);
        return m_engine.Select(x1, y1, x2, y2);
    }
    /// Between two points of pages.
    public bool Select(double x1, double y1, int page1, double x2, double y2, int page2) {
        return m_engine.SelectText(x1, y1, page1, x2, y2, page2);
    }
    public bool Select(bool select_all, bool select_one_line, TextSelectionMode tm, double x1, double y1, double x2,
                       double y2) {
        if (select_all)
            return SelectAll();
        if (select_one_line) {
            ToEngine(ref x1, ref y1);
            return m_engine.SelectLine(x1, y1);
        }
        m_engine.SetTextSelectionMode(tm);
        try {
            return Select(x1, y1, x2, y2);
        } finally {
            m_engine.SetTextSelectionMode(m_selection_mode);
        }
    }
    public bool SelectAll() { return m_engine.SelectAll(); }
    public void ClearSelection() { m_engine.ClearSelection(); }
    public bool HasSelection() { return m_engine.HasSelection(); }
    public bool HasSelectionOnPage(int page) { return m_engine.HasSelectionOnPage(page); }
    /// -1 when nothing is selected.
    public int GetSelectionBeginPage() { return m_engine.GetSelectionBeginPage(); }
    public int GetSelectionEndPage() { return m_engine.GetSelectionEndPage(); }
    public Selection GetSelection(int page) { return m_engine.GetSelection(page); }

    public void CopySelectedTextToClipboardAsUnicode() {
        if (!HasSelection())
            return;
        var text = new StringBuilder();
        for (var page_num = GetSelectionBeginPage(); page_num <= GetSelectionEndPage(); ++page_num)
            text.Append(GetSelection(page_num).GetAsUnicode());
        if (text.Length > 0)
            System.Windows.Forms.Clipboard.SetText(text.ToString(), System.Windows.Forms.TextDataFormat.UnicodeText);
    }
}

}
