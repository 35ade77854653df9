using System;
using System.Linq;

namespace gelvane.Common {

/// Maps (x, y) to (a x + c y + h, b x + d y + v).
public partial class Matrix2D {
    internal readonly double[] m_values;

    public Matrix2D() : this(1, 0, 0, 1, 0, 0) {}
    public Matrix2D(double a, double b, double c, double d, double h, double v) { m_values = new[] {a, b, c, d, h, v}; }

    public Matrix2D(Matrix2D m) { m_values = (double[])NativeObject.Require(m).m_values.Clone(); }

    public double m_a { get { return m_values[0]; } set { m_values[0] = value; } }
    public double m_b { get { return m_values[1]; } set { m_values[1] = value; } }
    public double m_c { get { return m_values[2]; } set { m_values[2] = value; } }
    public double m_d { get { return m_values[3]; } set { m_values[3] = value; } }
    public double m_h { get { return m_values[4]; } set { m_values[4] = value; } }
    public double m_v { get { return m_values[5]; } set { m_values[5] = value; } }

    public static Matrix2D IdentityMatrix() { return new Matrix2D(); }
    public static Matrix2D ZeroMatrix() { return new Matrix2D(0, 0, 0, 0, 0, 0); }
    /// Turns clockwise where y grows upward. The angle is in radians.
    public static Matrix2D RotationMatrix(double angle) {
        double sine = Math.Sin(angle), cosine = Math.Cos(angle);
        return new Matrix2D(cosine, -sine, sine, cosine, 0, 0);
    }

    public void Set(Matrix2D m) { NativeObject.Require(m).m_values.CopyTo(m_values, 0); }
    public void Set(double a, double b, double c, double d, double h, double v) {
        new[] {a, b, c, d, h, v}.CopyTo(m_values, 0);
    }

    /// The given map is applied first, then the old one.
    public void Concat(double a, double b, double c, double d, double h, double v) {
        Set(m_a * a + m_c * b, m_b * a + m_d * b, m_a * c + m_c * d, m_b * c + m_d * d, m_a * h + m_c * v + m_h,
            m_b * h + m_d * v + m_v);
    }
    public static Matrix2D operator *(Matrix2D second, Matrix2D first) {
        var product = new Matrix2D(second);
        var m = NativeObject.Require(first);
        product.Concat(m.m_a, m.m_b, m.m_c, m.m_d, m.m_h, m.m_v);
        return product;
    }

    public void Mult(ref double x, ref double y) {
        var mapped_x = m_a * x + m_c * y + m_h;
        y = m_b * x + m_d * y + m_v;
        x = mapped_x;
    }

    /// Applied after the matrix, and changes it.
    public Matrix2D Translate(double x, double y) {
        m_h += x;
        m_v += y;
        return this;
    }
    /// Applied before the matrix, and changes it.
    public Matrix2D Scale(double x, double y) {
        Concat(x, 0, 0, y, 0, 0);
        return this;
    }

    /// The identity for a matrix that flattens the plane.
    public Matrix2D Inverse() {
        var determinant = m_a * m_d - m_b * m_c;
        if (determinant == 0)
            return new Matrix2D();
        return new Matrix2D(m_d / determinant, -m_b / determinant, -m_c / determinant, m_a / determinant,
                            (m_c * m_v - m_d * m_h) / determinant, (m_b * m_h - m_a * m_v) / determinant);
    }

    public override bool Equals(object other) {
        return other is Matrix2D && m_values.SequenceEqual(((Matrix2D)other).m_values);
    }
    public override int GetHashCode() { return m_a.GetHashCode() ^ m_h.GetHashCode() ^ m_v.GetHashCode(); }
    public static bool operator ==(Matrix2D left, Matrix2D right) { return NativeObject.Require(left).Equals(right); }
    public static bool operator !=(Matrix2D left, Matrix2D right) { return !(left == right); }
}

}
