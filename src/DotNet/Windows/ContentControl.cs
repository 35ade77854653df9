using System.Drawing;
using System.Windows.Forms;
using System.Windows.Media;

namespace System.Windows {

/// Has work done by the loop of a thread's windows.
class Dispatcher {
    [ThreadStatic] static Dispatcher s_current;

    readonly Control m_target = new Control();

    Dispatcher() { GC.KeepAlive(m_target.Handle); }  // from now on it takes messages

    internal static Dispatcher Current { get { return s_current = s_current ?? new Dispatcher(); } }

    internal bool CheckAccess() { return !m_target.InvokeRequired; }
    /// In the order of the calls, from any thread.
    internal void BeginInvoke(System.Action work) { m_target.BeginInvoke(work); }
}

}

namespace System.Windows.Controls {

/// A Windows Forms control that shows a tree of drawings, with scroll bars.
public class ContentControl : Control {
    const int LINE = 16, WHEEL_LINES = 3;

    readonly HScrollBar m_horizontal = new HScrollBar { Visible = false, TabStop = false, SmallChange = LINE };
    readonly VScrollBar m_vertical = new VScrollBar { Visible = false, TabStop = false, SmallChange = LINE };
    DependencyProperty.Values m_values;
    ScrollViewer m_content;
    SolidColorBrush m_background;
    bool m_is_placing;

    public ContentControl() {
        SetStyle(ControlStyles.UserPaint | ControlStyles.AllPaintingInWmPaint | ControlStyles.OptimizedDoubleBuffer |
                     ControlStyles.Selectable,
                 true);
        Controls.Add(m_horizontal);
        Controls.Add(m_vertical);
        m_horizontal.ValueChanged += (sender, arguments) => {
            if (!m_is_placing)
                m_content.ScrollToHorizontalOffset(m_horizontal.Value * GetStep(m_content.ScrollableWidth));
        };
        m_vertical.ValueChanged += (sender, arguments) => {
            if (!m_is_placing)
                m_content.ScrollToVerticalOffset(m_vertical.Value * GetStep(m_content.ScrollableHeight));
        };
    }

    public object GetValue(DependencyProperty property) { return m_values.Get(property); }
    public void SetValue(DependencyProperty property, object value) { m_values.Set(this, property, value); }

    public double ActualWidth { get { return Width; } }
    public double ActualHeight { get { return Height; } }

    public ScrollViewer Content {
        get { return m_content; }
        protected set {
            if (m_content != null)
                m_content.m_parent = null;
            m_content = value;
            if (value != null)
                value.m_parent = this;
            PlaceBars();
            Invalidate();
        }
    }
    public SolidColorBrush Background {
        get { return m_background; }
        set {
            m_background = value;
            Invalidate();
        }
    }

    /// Reports the scrolling that has been done so far.
    public void UpdateLayout() {
        if (m_content != null)
            m_content.UpdateLayout();
    }

    internal void PlaceBars() {
        m_is_placing = true;
        var has_horizontal = m_content != null && m_content.HasHorizontalBar;
        var has_vertical = m_content != null && m_content.HasVerticalBar;
        const int WIDTH = ScrollViewer.BAR_WIDTH;
        m_horizontal.SetBounds(0, Height - WIDTH, Math.Max(0, Width - (has_vertical ? WIDTH : 0)), WIDTH);
        m_vertical.SetBounds(Width - WIDTH, 0, WIDTH, Math.Max(0, Height - (has_horizontal ? WIDTH : 0)));
        if (has_horizontal)
            Place(m_horizontal, m_content.HorizontalOffset, m_content.ViewportWidth, m_content.ScrollableWidth);
        if (has_vertical)
            Place(m_vertical, m_content.VerticalOffset, m_content.ViewportHeight, m_content.ScrollableHeight);
        m_horizontal.Visible = has_horizontal;
        m_vertical.Visible = has_vertical;
        m_is_placing = false;
    }

    /// Bars count in whole numbers, and canvases can be longer than these reach.
    static double GetStep(double scrollable) { return Math.Max(1, scrollable / 1e9); }

    static void Place(ScrollBar bar, double offset, double viewport, double scrollable) {
        var step = GetStep(scrollable);
        var page = Math.Max(1, (int)(viewport / step));
        bar.Maximum = (int)(scrollable / step) + page - 1;  // bars don't take a page that is longer than this
        bar.LargeChange = page;
        bar.Value = Math.Min((int)(offset / step), (int)(scrollable / step));
    }

    protected override void OnMouseDown(MouseEventArgs e) {
        Focus();
        base.OnMouseDown(e);
    }
    protected override void OnMouseWheel(MouseEventArgs e) {
        base.OnMouseWheel(e);
        if (m_content != null)
            m_content.ScrollToVerticalOffset(m_content.VerticalOffset - e.Delta / 120.0 * LINE * WHEEL_LINES);
    }

    protected override void OnPaint(PaintEventArgs e) {
        if (m_background != null)
            e.Graphics.Clear(m_background.Color.ForDrawing());
        if (m_content != null)
            m_content.Render(e.Graphics, new RectangleF(0, 0, Width, Height));
        if (m_horizontal.Visible && m_vertical.Visible)  // the corner between them
            e.Graphics.FillRectangle(SystemBrushes.Control, m_vertical.Left, m_horizontal.Top, m_vertical.Width,
                                     m_horizontal.Height);
        base.OnPaint(e);
    }
}

}
