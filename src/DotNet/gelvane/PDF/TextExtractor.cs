using System.Drawing;

namespace gelvane.PDF {

/// Its lines, words and styles are good until the next `Begin`. Lines are read from the left, as they are painted, so that
/// Hebrew and Arabic words come with their last letter first; `Convert.ToHtml` with `SetReflow(true)` gives them as they are
/// read.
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
