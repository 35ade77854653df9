#pragma once

#include <mutex>

#include "Common/CancelFlag.h"
#include "Filters/FilterReader.h"
#include "PDF/Image/Levels/CachedImage.h"

namespace vnx::PDF {

/// Fills the levels of a cached image, slice by slice. One thread at a time reads a slice from the decoder; converting
/// and reducing it goes on beside the others, into rows that are that slice's alone.
class ImagePipeline {
public:
    ImagePipeline(CachedImage& target, const ImageBase& image);

    /// Goes on to the end of the rows that the target has now. False when it was cancelled; it can be run again then.
    bool Run(int threads, const Common::CancelFlag* cancel);

private:
    bool IsCancelled() const { return Common::IsCancelled(mp_cancel); }
    void Work();
    /// Returns the number of rows, 0 when there are no more.
    int ReadSlice(uint8_t* buffer, int& first_row);
    bool ReadRow(uint8_t* row);
    void BuildSlice(ImageSlice samples, int first_row, uint8_t* scratch) const;
    ImageSlice Convert(const ImageSlice& samples, uint8_t* target) const;

    CachedImage& m_target;
    const Common::CancelFlag* mp_cancel = nullptr;
    ImageSamples m_samples;
    Filters::FilterReader m_reader;
    bool m_can_average_samples;
    int m_decoder_level = 0;  ///< The decoder delivers this level; widths and rows below are in its pixels.
    int m_width, m_first_row = 0, m_end_row = 0, m_slice_rows;
    bool m_is_heavy;
    size_t m_row_bytes, m_scratch_stride;

    std::mutex m_input_mutex;
    int m_next_row = 0;
    bool m_has_ended = false;
};

}  // namespace vnx::PDF
