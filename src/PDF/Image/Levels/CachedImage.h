#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "Common/AlignedBuffer.h"
#include "Common/CancelFlag.h"
#include "Common/Matrix2D.h"
#include "PDF/Image/Levels/ImageSlice.h"
#include "PDF/Image/SampleConverters.h"

namespace vnx::PDF {

class ImagePipeline;

/// What the pixels of a cached image are made for.
struct CachedImageFormat {
    int base_channels = 3;    ///< Of the output: 4 for CMYK. Otherwise colours are kept as BGR.
    bool keep_spots = false;  ///< The image's own colorants in place of colours.
    bool is_mask = false;     ///< The /SMask or /Mask of another image. Stencils are masks by themselves.

    bool operator==(const CachedImageFormat&) const = default;
};

/// The finest and the coarsest of some mip levels.
struct MipLevelRange {
    int first = 0, last = 0;

    bool operator==(const MipLevelRange&) const = default;
};

/// The decoded pixels of an image or a mask, as a pyramid of mip levels. It holds on to nothing of the document,
/// unless it was told to keep its progress.
/// Whoever works with it holds its mutex: see `LockedCachedImage`.
///
/// A pixel has the channels of `GetLayout()`, with colour keys as premultiplied alpha. An image with a ramp has one
/// channel in their place, so that a scan is converted after it has been reduced: the ramp tells what each value means.
class CachedImage {
public:
    /// Reads the description only. The image has no levels but its own, and no buffer.
    CachedImage(const ImageBase& image, const CachedImageFormat& format);
    ~CachedImage();
    /// One black pixel, complete.
    static std::shared_ptr<CachedImage> CreatePlaceholder();

    const CachedImageFormat& GetFormat() const { return m_format; }
    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    /// `e_gray` for masks, whose value is the opacity.
    PixelLayout GetLayout() const { return m_layout; }
    int GetLayoutChannels() const { return m_layout_channels; }
    bool HasAlpha() const { return m_has_alpha; }
    /// 256 pixels of the layout, or none.
    std::span<const uint8_t> GetRamp() const { return m_ramp; }
    /// All its colorants are None.
    bool PaintsNothing() const { return m_paints_nothing; }

    /// The levels worth keeping: down to about 1 KB, from the first that fits into 100 MiB.
    MipLevelRange ComputeMipLevels() const;
    MipLevelRange GetMipLevels() const { return m_levels; }
    /// Chooses what is kept: these levels of the rows from `first_row` up to `end_row`, or a few more. Drops the
    /// pixels.
    void SetMipLevels(MipLevelRange levels, int first_row = 0, int end_row = INT32_MAX);
    bool HasAllRows() const { return m_first_row == 0 && m_end_row == m_height; }
    uint64_t GetMipLevelSize(int level) const;
    /// The levels lie one after another; that of the level after the last is the size of the buffer.
    uint64_t GetMipLevelOffset(int level) const;
    uint64_t GetBufferSize() const { return GetMipLevelOffset(m_levels.last + 1); }
    /// Memory of the caller's for the pixels, or the place to which it has moved them. Without, `Decode` allocates.
    void SetBuffer(uint8_t* buffer) { mp_buffer = buffer; }

    /// After a cancel, `Decode` goes on from the rows that are done. Meanwhile the decoder holds on to the document,
    /// and so the owner must let go of the image before that changes.
    void KeepProgress() { m_keeps_progress = true; }
    /// Fills the levels from the image that this was made of. After a cancel or an exception the next call starts over.
    /// Damaged data only ends the image early, and leaves an error message.
    void Decode(const ImageBase& image, int threads, const Common::CancelFlag* cancel);
    /// Instead, for one level that need not lie in memory at once: goes on to other rows, none of them above those of
    /// the last call. `pipeline` was made for this image while it stood for all rows that will be asked for.
    void DecodeBand(ImagePipeline& pipeline, int first_row, int end_row, int threads, const Common::CancelFlag* cancel);
    bool IsComplete() const { return m_is_complete; }
    const std::string& GetErrorMessage() const { return m_error_message; }
    /// How much of the image's height the data reached, from 0 to 1. What lies below is not drawn.
    double GetValidFraction() const;

    /// The rows of a level that hold pixels.
    ImageSlice GetSlice(int level) const;
    /// From the pixels of that slice to where `image_mtx` puts them.
    Common::Matrix2D GetSliceMatrix(int level, const Common::Matrix2D& image_mtx) const;
    /// Device pixels for each pixel of the image, along the side that is magnified more.
    double ComputeScale(const Common::Matrix2D& image_mtx) const;

private:
    friend class ImagePipeline;
    friend class LockedCachedImage;

    /// What the samples become before they are reduced.
    enum Storage { e_converted, e_bits, e_bytes };

    CachedImage();
    void DescribeMask(const ImageBase& image);
    void DescribeColors(const ImageBase& image);
    void MakeColorRamp(const ImageBase& image, const ColorSpace& space);
    int GetChannels() const { return m_ramp.empty() ? m_layout_channels : 1; }
    size_t GetStride(int level) const;
    void SetRows(int first_row, int end_row);
    void AllocateBuffer();

    CachedImageFormat m_format;
    int m_width = 1, m_height = 1;
    PixelLayout m_layout = PixelLayout::e_gray;
    int m_layout_channels = 1;
    Storage m_storage = e_converted;
    bool m_has_alpha = false, m_paints_nothing = false;
    std::vector<uint8_t> m_ramp;

    MipLevelRange m_levels;
    int m_first_row = 0, m_end_row = 1, m_valid_end_row = 0;
    uint8_t* mp_buffer = nullptr;
    Common::AlignedBuffer m_own_buffer;
    bool m_is_complete = false, m_keeps_progress = false;
    std::unique_ptr<ImagePipeline> mp_paused;
    std::string m_error_message;
    std::mutex m_mutex;
};

/// From the pixels of an image, counted from its top left corner, to where `image_mtx` puts its unit square.
Common::Matrix2D GetImagePixelMatrix(int width, int height, const Common::Matrix2D& image_mtx);

}  // namespace vnx::PDF
