#pragma once

#include "Image/Image.h"

namespace vnx::Img {

class TIFFReader;

/// One page of a TIFF file, with 1, 2, 4, 8 or 16 bits a sample and at most one sample of alpha.
class TIFFImage : public Image {
public:
    /// The first page. A missing photometric interpretation is guessed.
    explicit TIFFImage(Filters::Filter& file);
    /// The page at which the reader stands, which must have a photometric interpretation.
    explicit TIFFImage(TIFFReader& reader);

private:
    void ReadPage(TIFFReader& reader, bool may_guess);
    void ApplyPalette(const TIFFReader& reader, SampleLayout& layout);
};

}  // namespace vnx::Img
