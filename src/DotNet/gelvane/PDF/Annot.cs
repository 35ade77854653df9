using System;

namespace gelvane.PDF {

/// Four corners, in order.
public class QuadPoint {
    internal readonly double[] m_values = new double[8];

    public QuadPoint() {}
    public QuadPoint(Point p1, Point p2, Point p3, Point p4) {
        this.p1 = p1;
        this.p2 = p2;
        this.p3 = p3;
        this.p4 = p4;
    }

    // Copies.

    public Point p1 { get { return Get(0); } set { Set(0, value); } }
    public Point p2 { get { return Get(1); } set { Set(1, value); } }
    public Point p3 { get { return Get(2); } set { Set(2, value); } }
    public Point p4 { get { return Get(3); } set { Set(3, value); } }

    Point Get(int corner) { return new Point(m_values[2 * corner], m_values[2 * corner + 1]); }
    void Set(int corner, Point value) { NativeObject.Require(value).m_values.CopyTo(m_values, 2 * corner); }
}

/// An annotation of any kind. The classes in `Annots` show more of each; two that show the same annotation are equal.
public partial class Annot {
    public class BorderStyle {
        public enum Style { e_solid, e_dashed, e_beveled, e_inset, e_underline }

        public Style border_style;
        public double width, hr, vr;  // the last two are the radii of the corners
        public double[] dash;         // null for a solid line

        public BorderStyle(Style s, double b_width, double b_hr = 0, double b_vr = 0) {
            border_style = s;
            width = b_width;
            hr = b_hr;
            vr = b_vr;
        }
        public BorderStyle(Style s, double b_width, double b_hr, double b_vr, double[] b_dash) : this(s, b_width, b_hr, b_vr) {
            dash = b_dash;
        }
    }

    public BorderStyle GetBorderStyle() {
        var values = ReadBorder();
        var border = new BorderStyle((BorderStyle.Style)values[0], values[1], values[2], values[3]);
        if (values.Length > 4) {
            border.dash = new double[values.Length - 4];
            Array.Copy(values, 4, border.dash, 0, border.dash.Length);
        }
        return border;
    }

    public void SetBorderStyle(BorderStyle bs) {
        var dash = Require(bs).dash ?? new double[0];
        var values = new double[4 + dash.Length];
        new[] {(double)bs.border_style, bs.width, bs.hr, bs.vr}.CopyTo(values, 0);
        dash.CopyTo(values, 4);
        WriteBorder(values);
    }
}

public partial class Field {
    /// The display texts of a list's options.
    public string[] GetOpts() {
        var texts = JoinOpts().Split('\0');
        Array.Resize(ref texts, texts.Length - 1);
        return texts;
    }

    /// The font, size and colour of the field's text, read anew each time. Changes stay in what this returns.
    public GState GetDefaultAppearance() { return MakeCopy().GetDefaultAppearance(); }
}

}

namespace gelvane.PDF.Annots {

public partial class FreeText {
    /// `p1` is pointed at, `p2` is the knee, `p3` lies at the box.
    public void GetCalloutLinePoints(out Point p1, out Point p2, out Point p3) {
        var numbers = ReadCalloutLine();
        p1 = new Point(numbers[0], numbers[1]);
        p2 = new Point(numbers[2], numbers[3]);
        p3 = new Point(numbers[4], numbers[5]);
    }
}

}
