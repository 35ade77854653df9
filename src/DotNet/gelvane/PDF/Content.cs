using gelvane.Common;

namespace gelvane.PDF {

public class PathData {
    public enum PathSegmentType { e_moveto = 1, e_lineto, e_cubicto, e_conicto, e_rect, e_closepath }

    public PathData() { defined = true; }
    public PathData(bool defined, byte[] operators, double[] points) {
        this.defined = defined;
        this.operators = operators;
        this.points = points;
    }

    public bool defined { get; private set; }
    public byte[] operators { get; set; }
    public double[] points { get; set; }
}

/// Reads a page's content, one element after the other. An element is good until the next one.
public partial class ElementReader {
    void Start() { NativeMemory.Take(100 << 10); }
}

/// Makes one element after the other; each is good until the next.
public partial class ElementBuilder {
    void Start() { NativeMemory.Take(100 << 10); }
}

public partial class ElementWriter {
    void Start() { NativeMemory.Take(100 << 10); }
}

public partial class Element {
    public bool GetBBox(Rect bbox) {
        if (bbox == null)
            throw new CorvixException("The bbox rectangle is not passed by reference");
        double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
        if (!FindBBox(ref x1, ref y1, ref x2, ref y2))
            return false;
        bbox.Set(x1, y1, x2, y2);
        return true;
    }

    public PathData GetPathData() { return new PathData(true, GetPathTypes(), GetPathPoints()); }
}

}
