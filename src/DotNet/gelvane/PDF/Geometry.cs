using System;

namespace gelvane.PDF {

public class Point {
    internal readonly double[] m_values;

    public Point() : this(0, 0) {}
    public Point(double x, double y) { m_values = new[] {x, y}; }

    public double x { get { return m_values[0]; } set { m_values[0] = value; } }
    public double y { get { return m_values[1]; } set { m_values[1] = value; } }
}

/// Not necessarily normalised: (x1, y1) may be any corner.
public class Rect {
    internal readonly double[] m_values;

    public Rect() : this(0, 0, 0, 0) {}
    public Rect(double x1, double y1, double x2, double y2) { m_values = new[] {x1, y1, x2, y2}; }

    public double x1 { get { return m_values[0]; } set { m_values[0] = value; } }
    public double y1 { get { return m_values[1]; } set { m_values[1] = value; } }
    public double x2 { get { return m_values[2]; } set { m_values[2] = value; } }
    public double y2 { get { return m_values[3]; } set { m_values[3] = value; } }

    public void Set(Rect other) { Set(other.x1, other.y1, other.x2, other.y2); }
    public void Set(double left, double bottom, double right, double top) {
        x1 = left;
        y1 = bottom;
        x2 = right;
        y2 = top;
    }
    public void Get(ref double left, ref double bottom, ref double right, ref double top) {
        left = x1;
        bottom = y1;
        right = x2;
        top = y2;
    }

    public double Width() { return Math.Abs(x2 - x1); }
    public double Height() { return Math.Abs(y2 - y1); }
    public void Normalize() {
        Set(Math.Min(x1, x2), Math.Min(y1, y2), Math.Max(x1, x2), Math.Max(y1, y2));
    }
}

/// Up to four colour components.
public class ColorPt {
    internal readonly double[] m_values;

    public ColorPt() : this(0) {}
    public ColorPt(double x, double y = 0, double z = 0, double w = 0) { m_values = new[] {x, y, z, w}; }

    public void Set(double x, double y = 0, double z = 0, double w = 0) {
        m_values[0] = x;
        m_values[1] = y;
        m_values[2] = z;
        m_values[3] = w;
    }
    public void Set(int colorant_index, double colorant_value) { m_values[colorant_index] = colorant_value; }
    public double Get(int colorant_index) { return m_values[colorant_index]; }
}

}
