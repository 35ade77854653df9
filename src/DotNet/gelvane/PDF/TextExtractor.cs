using System.Drawing;

namespace gelvane.PDF {

/// Its lines, words and styles are good until the next `Begin`.
public partial class TextExtractor {
    void Start() { NativeMemory.Take(100 << 10); }

    public partial class Line {
        public Line() {}
    }
    public partial class Word {
        public Word() {}
    }
    public partial class Style {
        public Style() {}
        public Color GetColor() { return Color.FromArgb(255, Color.FromArgb(GetRGB())); }
    }
}

}
