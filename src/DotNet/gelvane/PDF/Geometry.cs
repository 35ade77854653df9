using System;
using System.Linq;
using gelvane.Common;
using gelvane.SDF;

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
    Obj m_array;

    public Rect() : this(0, 0, 0, 0) {}
    public Rect(double x1, double y1, double x2, double y2) { m_values = new[] {x1, y1, x2, y2}; }
    public Rect(Obj rect) : this() { Attach(rect); }

    /// Reads the array, and writes to it with `Update`.
    public void Attach(Obj rect) {
        m_array = NativeObject.Require(rect);
        for (var i = 0; i < 4; ++i)
            m_values[i] = i < rect.Size() ? rect.GetAt(i).GetNumber() : 0;
    }
    /// False unless there is an array of four numbers.
    public bool Update(Obj rect = null) {
        m_array = rect ?? m_array;
        if (ReferenceEquals(m_array, null) || !m_array.IsArray() || m_array.Size() != 4)
            return false;
        for (var i = 0; i < 4; ++i)
            m_array.GetAt(i).SetNumber(m_values[i]);
        return true;
    }

    public double x1 { get { return m_values[0]; } set { m_values[0] = value; } }
    public double y1 { get { return m_values[1]; } set { m_values[1] = value; } }
    public double x2 { get { return m_values[2]; } set { m_values[2] = value; } }
    public double y2 { get { return m_values[3]; } set { m_values[3] = value; } }

    public void Set(Rect other) { Set(NativeObject.Require(other).x1, other.y1, other.x2, other.y2); }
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
    /// Edges count as inside.
    public bool Contains(double x, double y) {
        return Math.Min(x1, x2) <= x && x <= Math.Max(x1, x2) && Math.Min(y1, y2) <= y && y <= Math.Max(y1, y2);
    }
    /// Becomes what the two have in common. When that has no area, becomes (0, 0, 0, 0) and returns false.
    public bool IntersectRect(Rect rect1, Rect rect2) {
        var a = Normalized(rect1);
        var b = Normalized(rect2);
        double left = Math.Max(a.x1, b.x1), bottom = Math.Max(a.y1, b.y1);
        double right = Math.Min(a.x2, b.x2), top = Math.Min(a.y2, b.y2);
        var has_area = left < right && bottom < top;
        if (has_area)
            Set(left, bottom, right, top);
        else
            Set(0, 0, 0, 0);
        return has_area;
    }
    public void Inflate(double amount) { Inflate(amount, amount); }
    public void Inflate(double x, double y) {
        Normalize();
        Set(x1 - x, y1 - y, x2 + x, y2 + y);
    }
    static Rect Normalized(Rect rect) {
        var copy = new Rect();
        copy.Set(NativeObject.Require(rect));
        copy.Normalize();
        return copy;
    }
    public void Normalize() {
        Set(Math.Min(x1, x2), Math.Min(y1, y2), Math.Max(x1, x2), Math.Max(y1, y2));
    }
}

/// The components of a colour, 32 at most.
public class ColorPt {
    internal readonly double[] m_values = new double[32];

    public ColorPt() {}
    public ColorPt(double x, double y = 0, double z = 0, double w = 0) { Set(x, y, z, w); }

    public void Set(double x, double y = 0, double z = 0, double w = 0) {
        m_values[0] = x;
        m_values[1] = y;
        m_values[2] = z;
        m_values[3] = w;
    }
    public void Set(int colorant_index, double colorant_value) { m_values[Check(colorant_index)] = colorant_value; }
    public void Set(ColorPt other) { NativeObject.Require(other).m_values.CopyTo(m_values, 0); }
    public double Get(int colorant_index) { return m_values[Check(colorant_index)]; }
    int Check(int colorant_index) {
        if (colorant_index < 0 || colorant_index >= m_values.Length)
            throw new CorvixException("A colour has no more than 32 components");
        return colorant_index;
    }
    /// There is always room for all of them.
    public void SetColorantNum(int num) {}

    public static bool operator ==(ColorPt a, ColorPt b) {
        return ReferenceEquals(a, null) ? ReferenceEquals(b, null) : a.Equals(b);
    }
    public static bool operator !=(ColorPt a, ColorPt b) { return !(a == b); }
    public override bool Equals(object other) {
        var color = other as ColorPt;
        return !ReferenceEquals(color, null) && Enumerable.SequenceEqual(m_values, color.m_values);
    }
    public override int GetHashCode() { return m_values[0].GetHashCode() ^ m_values[1].GetHashCode(); }
}

}
