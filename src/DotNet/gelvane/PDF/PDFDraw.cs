using System;
using System.Drawing;
using System.Drawing.Imaging;
using gelvane.Common;

namespace gelvane.PDF {

/// The layers that a renderer shows. It follows changes of the context until that is disposed of.
struct Layers {
    OCG.Context m_context;

    internal void Set(OCG.Context context) { m_context = context; }
    internal OCG.Context Find() { return m_context == null || m_context.m_ref.IsGone ? null : m_context; }
}

public partial class PDFRasterizer {
    Layers m_layers;

    void Start() { NativeMemory.Take(100 << 10); }

    /// Null shows all layers.
    public void SetOCGContext(OCG.Context ctx) {
        m_layers.Set(ctx);
        SetLayers(ctx);
    }

    /// Without a clip, all of the page is drawn. A negative stride begins with the lowest row.
    public void Rasterize(Page page, byte[] out_image_buffer, int width, int height, int stride, int num_comps, bool demult,
                          Matrix2D device_mtx = null, Rect clip = null) {
        var layers = m_layers.Find();
        if (layers != null)
            SetLayers(layers);
        Draw(page, out_image_buffer, width, height, stride, num_comps, demult, device_mtx, clip);
    }
    public byte[] Rasterize(Page page, int width, int height, int stride, int num_comps, bool demult, Matrix2D device_mtx,
                            Rect clip = null) {
        var size = (double)width * height * num_comps;
        if (!(size > 0 && size <= int.MaxValue))
            throw new CorvixException("Bad size or number of components");
        var buffer = new byte[(int)size];
        Rasterize(page, buffer, width, height, stride, num_comps, demult, device_mtx, clip);
        return buffer;
    }
}

public partial class PDFDraw {
    bool m_page_transparent;
    Layers m_layers;

    void Start() { NativeMemory.Take(100 << 10); }

    public void SetPageTransparent(bool is_transp) {
        m_page_transparent = is_transp;
        SetTransparency(is_transp);
    }
    public void SetDefaultPageColor(Color c) { SetPageColor(c.R, c.G, c.B); }

    /// Null shows all layers.
    public void SetOCGContext(OCG.Context ctx) {
        m_layers.Set(ctx);
        SetLayers(ctx);
    }

    public void Export(Page page, string filename, string format = "PNG", SDF.Obj encoder_hints = null) {
        ShowLayers();
        Write(page, filename, format, encoder_hints);
    }

    /// Draws the page as a bitmap into a rectangle of the graphics, in its present resolution.
    public void DrawInRect(Page page, Graphics gr, Rect rect) {
        Require(rect).Normalize();
        using (var bitmap = GetBitmap(page))
            Require(gr).DrawImage(bitmap, (float)rect.x1, (float)rect.y1, (float)rect.Width(), (float)rect.Height());
    }
    /// There are no device contexts here: it throws.
    public void DrawInRect(Page page, IntPtr dc, Rect rect) {
        throw new CorvixException("Pages are drawn into a Graphics, since this system has no device contexts");
    }

    void ShowLayers() {
        var layers = m_layers.Find();
        if (layers != null)
            SetLayers(layers);
    }

    /// With alpha, premultiplied, if the page is transparent.
    public Bitmap GetBitmap(Page page) {
        lock (this)  // the pixels are good until it draws again
            return DrawBitmap(page);
    }
    Bitmap DrawBitmap(Page page) {
        ShowLayers();
        int width = 0, height = 0, stride = 0;
        double dpi = 0;
        var pixels = Draw(page, true, ref width, ref height, ref stride, ref dpi);
        var format = m_page_transparent ? PixelFormat.Format32bppPArgb : PixelFormat.Format24bppRgb;
        Bitmap bitmap;
        // Both formats have four bytes for each pixel in memory. Locking such a bitmap would convert it.
        using (var shown = new Bitmap(width, height, stride, format, pixels.data))
            bitmap = (Bitmap)shown.Clone();
        Data.vnx_EndLoan();
        NativeMemory.Take((long)stride * height);
        if (dpi > 0)
            bitmap.SetResolution((float)dpi, (float)dpi);
        return bitmap;
    }
}

}
