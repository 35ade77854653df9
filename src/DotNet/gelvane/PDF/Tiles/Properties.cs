using System;
using System.Windows;
using System.Windows.Controls;
using System.Windows.Media;

namespace gelvane.PDF {

// The properties.
public partial class PDFViewWPF {
    /// Smaller ones are told once they add up to this.
    const double MIN_ZOOM_CHANGE = 0.0001;

    ScrollBarVisibility m_horizontal_bar = ScrollBarVisibility.Auto, m_vertical_bar = ScrollBarVisibility.Auto;
    double m_bar_width = ScrollViewer.BAR_WIDTH;
    bool m_is_progressive;
    bool m_is_publishing;  // the properties follow the view, and not the other way round

    static DependencyProperty Register<T>(string name, T default_value, Action<PDFViewWPF, T> apply) {
        return DependencyProperty.Register(name, typeof(T), default_value, (target, change) => {
            var viewer = (PDFViewWPF)target;
            if (viewer.m_is_publishing)
                return;
            apply(viewer, (T)change.NewValue);
            viewer.Publish();  // it may have become another value
        });
    }

    // Callers rely on the names of these properties, also on "Visibile" and "Transperency": never mend them.
    public static readonly DependencyProperty
        CurrentPageNumberProperty = Register("CurrentPageNumber", 0, (viewer, page_num) => viewer.SetCurrentPage(page_num)),
        IsPageBorderVisibileProperty = Register("IsPageBorderVisible", false,
                                                (viewer, on) => viewer.m_engine.SetPageBorderVisibility(on)),
        CurrentDocumentProperty = Register("CurrentDocument", (PDFDoc)null, (viewer, doc) => viewer.ShowOrClose(doc)),
        UseAntiAliasingProperty = Register("UseAntiAliasing", true, (viewer, on) => viewer.m_engine.SetAntiAliasing(on)),
        UseCachingProperty = Register("UseCaching", true, (viewer, on) => viewer.m_engine.SetCaching(on)),
        DrawAnnotationsProperty = Register("DrawAnnotations", true, (viewer, on) => viewer.m_engine.SetDrawAnnotations(on)),
        UseImageSmoothingProperty = Register("UseImageSmoothing", true, (viewer, on) => viewer.m_engine.SetImageSmoothing(on)),
        UsePageTransperencyGridProperty = Register("UsePageTransperencyGrid", false,
                                                   (viewer, on) => viewer.m_engine.SetPageTransparencyGrid(on)),
        UsePathHintingProperty = Register("UsePathHinting", false, (viewer, on) => viewer.m_engine.SetPathHinting(on)),
        UseProgressiveRenderingProperty = Register("UseProgressiveRendering", false, (viewer, on) => {
            viewer.m_is_progressive = on;
            viewer.RestartProgress();
        }),
        ProgressiveRenderingIntervalProperty = Register("ProgressiveRenderingInterval", 750, (viewer, milliseconds) => {
            viewer.m_progress_timer.Interval = Math.Max(1, milliseconds);
            viewer.RestartProgress();
        }),
        UseRightToLeftLanguageProperty = Register("UseRightToLeftLanguage", false, (viewer, on) => {
            viewer.LayOut(() => viewer.m_engine.SetRightToLeftLanguage(on));
        }),
        FitThinLinesToPixelGridProperty = Register("FitThinLinesToPixelGrid", false, (viewer, on) => viewer.AdjustThinLines()),
        StrokeAdjustThinLinesProperty = Register("StrokeAdjustThinLines", false, (viewer, on) => viewer.AdjustThinLines()),
        UseURLExtractionProperty = Register("UseURLExtraction", false, (viewer, on) => viewer.m_engine.SetUrlExtraction(on)),
        GammaFactorExponentProperty = Register("GammaFactorExponent", 0.0,
                                               (viewer, exponent) => viewer.m_engine.SetGamma(exponent)),
        DefaultPageColorProperty = Register("DefaultPageColor", Colors.White, (viewer, color) => viewer.ApplyPageColor(color)),
        HorizontalScrollPositionProperty = Register("HorizontalScrollPosition", 0.0,
                                                    (viewer, position) => viewer.SetHScrollPos(position)),
        VerticalScrollPositionProperty = Register("VerticalScrollPosition", 0.0,
                                                  (viewer, position) => viewer.SetVScrollPos(position)),
        ZoomProperty = Register("Zoom", 0.0, (viewer, zoom) => viewer.SetZoom(zoom)),
        CurrentPagePresentationModeProperty = Register("CurrentPagePresentationMode", PagePresentationMode.e_single_continuous,
                                                       (viewer, mode) => viewer.SetPagePresentationMode(mode)),
        CurrentPageViewModeProperty = Register("CurrentPageViewMode", PageViewMode.e_fit_page,
                                               (viewer, mode) => viewer.SetPageViewMode(mode)),
        HorizontalScrollBarVisibilityProperty = Register("HorizontalScrollBarVisibility", ScrollBarVisibility.Auto,
                                                         (viewer, visibility) => {
            viewer.m_horizontal_bar = visibility;
            viewer.FollowEngine();
        }),
        VerticalScrollBarVisibilityProperty = Register("VerticalScrollBarVisibility", ScrollBarVisibility.Auto,
                                                       (viewer, visibility) => {
            viewer.m_vertical_bar = visibility;
            viewer.FollowEngine();
        }),
        VisualScrollBarWidthProperty = Register("VisualScrollBarWidth", (double)ScrollViewer.BAR_WIDTH, (viewer, width) => {
            viewer.m_bar_width = width;
            viewer.LayOut(viewer.ApplySize);
        });

    public int CurrentPageNumber {
        get { return Get<int>(CurrentPageNumberProperty); }
        set { SetValue(CurrentPageNumberProperty, value); }
    }
    public bool IsPageBorderVisible {
        get { return Get<bool>(IsPageBorderVisibileProperty); }
        set { SetValue(IsPageBorderVisibileProperty, value); }
    }
    /// Null when none is open.
    public PDFDoc CurrentDocument {
        get { return Get<PDFDoc>(CurrentDocumentProperty); }
        set { SetValue(CurrentDocumentProperty, value); }
    }
    public bool UseAntiAliasing {
        get { return Get<bool>(UseAntiAliasingProperty); }
        set { SetValue(UseAntiAliasingProperty, value); }
    }
    public bool UseCaching {
        get { return Get<bool>(UseCachingProperty); }
        set { SetValue(UseCachingProperty, value); }
    }
    public bool DrawAnnotations {
        get { return Get<bool>(DrawAnnotationsProperty); }
        set { SetValue(DrawAnnotationsProperty, value); }
    }
    public bool UseImageSmoothing {
        get { return Get<bool>(UseImageSmoothingProperty); }
        set { SetValue(UseImageSmoothingProperty, value); }
    }
    public bool UsePageTransperencyGrid {
        get { return Get<bool>(UsePageTransperencyGridProperty); }
        set { SetValue(UsePageTransperencyGridProperty, value); }
    }
    public bool UsePathHinting {
        get { return Get<bool>(UsePathHintingProperty); }
        set { SetValue(UsePathHintingProperty, value); }
    }
    /// Shows pages that take long while they are being drawn.
    public bool UseProgressiveRendering {
        get { return Get<bool>(UseProgressiveRenderingProperty); }
        set { SetValue(UseProgressiveRenderingProperty, value); }
    }
    /// In milliseconds.
    public int ProgressiveRenderingInterval {
        get { return Get<int>(ProgressiveRenderingIntervalProperty); }
        set { SetValue(ProgressiveRenderingIntervalProperty, value); }
    }
    public bool UseRightToLeftLanguage {
        get { return Get<bool>(UseRightToLeftLanguageProperty); }
        set { SetValue(UseRightToLeftLanguageProperty, value); }
    }
    public bool FitThinLinesToPixelGrid {
        get { return Get<bool>(FitThinLinesToPixelGridProperty); }
        set { SetValue(FitThinLinesToPixelGridProperty, value); }
    }
    public bool StrokeAdjustThinLines {
        get { return Get<bool>(StrokeAdjustThinLinesProperty); }
        set { SetValue(StrokeAdjustThinLinesProperty, value); }
    }
    public bool UseURLExtraction {
        get { return Get<bool>(UseURLExtractionProperty); }
        set { SetValue(UseURLExtractionProperty, value); }
    }
    public double GammaFactorExponent {
        get { return Get<double>(GammaFactorExponentProperty); }
        set { SetValue(GammaFactorExponentProperty, value); }
    }
    /// Its alpha doesn't count.
    public Color DefaultPageColor {
        get { return Get<Color>(DefaultPageColorProperty); }
        set { SetValue(DefaultPageColorProperty, value); }
    }
    public double HorizontalScrollPosition {
        get { return Get<double>(HorizontalScrollPositionProperty); }
        set { SetValue(HorizontalScrollPositionProperty, value); }
    }
    public double VerticalScrollPosition {
        get { return Get<double>(VerticalScrollPositionProperty); }
        set { SetValue(VerticalScrollPositionProperty, value); }
    }
    /// About the middle of the view.
    public double Zoom {
        get { return Get<double>(ZoomProperty); }
        set { SetValue(ZoomProperty, value); }
    }
    public PagePresentationMode CurrentPagePresentationMode {
        get { return Get<PagePresentationMode>(CurrentPagePresentationModeProperty); }
        set { SetValue(CurrentPagePresentationModeProperty, value); }
    }
    public PageViewMode CurrentPageViewMode {
        get { return Get<PageViewMode>(CurrentPageViewModeProperty); }
        set { SetValue(CurrentPageViewModeProperty, value); }
    }
    public ScrollBarVisibility HorizontalScrollBarVisibility {
        get { return Get<ScrollBarVisibility>(HorizontalScrollBarVisibilityProperty); }
        set { SetValue(HorizontalScrollBarVisibilityProperty, value); }
    }
    public ScrollBarVisibility VerticalScrollBarVisibility {
        get { return Get<ScrollBarVisibility>(VerticalScrollBarVisibilityProperty); }
        set { SetValue(VerticalScrollBarVisibilityProperty, value); }
    }
    /// How much of the control's width pages leave to the vertical bar.
    public double VisualScrollBarWidth {
        get { return Get<double>(VisualScrollBarWidthProperty); }
        set { SetValue(VisualScrollBarWidthProperty, value); }
    }

    T Get<T>(DependencyProperty property) { return (T)GetValue(property); }

    /// Pixels that the engine draws for each unit of the viewer.
    public double PixelsPerUnitWidth {
        get { return m_scale; }
        set {
            if (!(value > 0) || value == m_scale)
                return;
            RegroupPages(() => {
                m_scale = value;
                ApplySize();
                ApplySpacing();
            });
        }
    }

    /// Brings the properties up to date, and tells the program what has changed.
    void Publish() {
        if (IsGone)
            return;
        int page_num = m_engine.GetCurrentPage(), page_count = m_engine.GetPageCount();
        var zoom = GetZoom();
        m_is_publishing = true;
        CurrentDocument = m_doc;
        CurrentPageNumber = page_num;
        Zoom = zoom;
        CurrentPagePresentationMode = GetPagePresentationMode();
        CurrentPageViewMode = GetPageViewMode();
        HorizontalScrollPosition = GetHScrollPos();
        VerticalScrollPosition = GetVScrollPos();
        m_is_publishing = false;
        if (m_doc == null)
            return;

        var has_new_page = page_num != m_last_page;
        var has_new_zoom = Math.Abs(zoom - m_last_zoom) > MIN_ZOOM_CHANGE;
        m_last_page = page_num;
        if (has_new_zoom)
            m_last_zoom = zoom;
        if (has_new_page && CurrentPageNumberChanged != null)
            CurrentPageNumberChanged(this, page_num, page_count);
        if (has_new_zoom && CurrentZoomChanged != null)
            CurrentZoomChanged(this);
    }

    void ShowOrClose(PDFDoc doc) {
        if (doc == null)
            CloseDoc();
        else
            SetDoc(doc);
    }
    void AdjustThinLines() { m_engine.SetThinLineAdjustment(FitThinLinesToPixelGrid, StrokeAdjustThinLines); }
    void ApplyPageColor(Color color) {
        m_engine.SetDefaultPageColor(color.R, color.G, color.B, 255);
        m_page_color = new SolidColorBrush(Color.FromRgb(color.R, color.G, color.B));
        FollowEngine();
    }
}

}
