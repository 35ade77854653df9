using System;
using System.Drawing;
using System.Drawing.Imaging;

namespace gelvane.PDF {

public partial class PDFRasterizer {
    void Start() { NativeMemory.Take(100 << 10); }
}

public partial class PDFDraw {
    bool m_page_transparent;

    void Start() { NativeMemory.Take(100 << 10); }

    public void SetPageTransparent(bool is_transp) {
        m_page_transparent = is_transp;
        SetTransparency(is_transp);
    }
    public void SetDefaultPageColor(Color c) { SetPageColor(c.R, c.G, c.B); }

    /// With alpha, premultiplied, if the page is transparent.
    public Bitmap GetBitmap(Page page) {
        int width = 0, height = 0, stride = 0;
        double dpi = 0;
        var pixels = Draw(page, true, ref width, ref height, ref stride, ref dpi);
        var format = m_page_transparent ? PixelFormat.Format32bppPArgb : PixelFormat.Format24bppRgb;
        var bitmap = new Bitmap(width, height, format);
        NativeMemory.Take((long)stride * height);
        if (dpi > 0)
            bitmap.SetResolution((float)dpi, (float)dpi);
        var bits = bitmap.LockBits(new Rectangle(0, 0, width, height), ImageLockMode.WriteOnly,
                                   m_page_transparent ? format : PixelFormat.Format32bppRgb);
        BitmapBridge.CopyRows(pixels.data, stride, bits, height);
        bitmap.UnlockBits(bits);
        GC.KeepAlive(this);  // owns the pixels
        return bitmap;
    }
}

}
