namespace gelvane.Common {

/// Maps (x, y) to (a x + c y + h, b x + d y + v).
public partial class Matrix2D {
    internal readonly double[] m_values;

    public Matrix2D() : this(1, 0, 0, 1, 0, 0) {}
    public Matrix2D(double a, double b, double c, double d, double h, double v) { m_values = new[] {a, b, c, d, h, v}; }

    public double m_a { get { return m_values[0]; } set { m_values[0] = value; } }
    public double m_b { get { return m_values[1]; } set { m_values[1] = value; } }
    public double m_c { get { return m_values[2]; } set { m_values[2] = value; } }
    public double m_d { get { return m_values[3]; } set { m_values[3] = value; } }
    public double m_h { get { return m_values[4]; } set { m_values[4] = value; } }
    public double m_v { get { return m_values[5]; } set { m_values[5] = value; } }
}

}
