using System;
using gelvane.SDF;

namespace gelvane.PDF {

public partial class ColorSpace {
    /// Null for null.
    public static ColorSpace Create(Obj color_space) { return color_space == null ? null : new ColorSpace(color_space); }

    /// The colour that holds before one is chosen.
    public void InitColor(ColorPt out_colorants) { Require(out_colorants).Set(GetInitColor()); }
    /// Fills arrays of `GetComponentNum` numbers, and leaves others as they are.
    public void InitComponentRanges(double[] out_decode_low, double[] out_decode_range) {
        var ranges = GetRanges();
        var count = ranges.Length / 2;
        if (out_decode_low != null && out_decode_low.Length == count)
            Array.Copy(ranges, out_decode_low, count);
        if (out_decode_range != null && out_decode_range.Length == count)
            Array.Copy(ranges, count, out_decode_range, 0, count);
    }
    public void Convert2Gray(ColorPt in_color, ColorPt out_color) { Require(out_color).Set(ToGray(in_color)); }
    public void Convert2RGB(ColorPt in_color, ColorPt out_color) { Require(out_color).Set(ToRGB(in_color)); }
    public void Convert2CMYK(ColorPt in_color, ColorPt out_color) { Require(out_color).Set(ToCMYK(in_color)); }
    /// It belongs to the colour space.
    public IntPtr GetLookupTable() { return new IntPtr(GetTable()); }
}

public partial class Function {
    public static Function Create(Obj funct_dict) { return new Function(funct_dict); }

    /// Copies as many results as `out_values` takes. Nothing happens when one of them is null.
    public void Eval(double[] in_values, double[] out_values) {
        if (in_values == null || out_values == null)
            return;
        var results = Evaluate(in_values);
        Array.Copy(results, out_values, Math.Min(results.Length, out_values.Length));
    }
}

public partial class Shading {
    public static Shading Create(Obj shading_dict) { return new Shading(shading_dict); }
}

/// Reads the pixels of an image as three bytes each, without padding.
public class Image2RGB : Filters.Filter {
    public Image2RGB(Image image) : base(Require(image).ReadRGB()) {}
    public Image2RGB(Obj image_xobject) : this(new Image(image_xobject)) {}
    public Image2RGB(Element image_element) : this(new Image(Require(image_element).GetXObject())) {}
}

}
