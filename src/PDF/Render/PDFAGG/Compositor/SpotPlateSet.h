#pragma once

#include <vector>

#include "PDF/Render/PDFAGG/Compositor/BlendFunctions.h"
#include "PDF/Render/PDFAGG/Compositor/SpotPlate.h"

namespace vnx::PDF {

/// Simulates a press for one buffer: each spot colour gets a plate, process colorants land on the channels of a CMYK
/// buffer, a paint that overprints leaves the other inks in place and one that doesn't removes them.
/// In the end the plates are folded into the pixels.
class SpotPlateSet {
public:
    /// One pixel of the buffer as it is about to be painted.
    struct Site {
        uint8_t* pixel;
        size_t index;
        CompOp op;
        bool overprints;
    };

    /// For a buffer of BGRA or CMYK-plus-alpha pixels.
    explicit SpotPlateSet(const PixelBuffer& buffer) : m_buffer(buffer) {}

    bool IsEmpty() const { return m_plates.empty(); }

    /// Whether the colorants of a Separation or DeviceN space can all be simulated here.
    bool CanHold(const ColorSpace& space) const;
    /// Finds or makes the plates for the paint that follows.
    void SetupSpotPlates(const ColorSpace& space);

    /// Paints the premultiplied whitenesses of that paint's colorants, which `source` holds before its alpha.
    void BlendColorants(const Site& site, const uint8_t* source) const;
    /// What a paint of process colours does to the spot inks under it. The pixel still has its old alpha.
    void BlendWhite(const Site& site, int alpha) const;

    /// Prepares `CompositePixel` for 3 (RGB) or 4 (CMYK) channels.
    void SetMode(int channels);
    /// What the plates show at a pixel: factors for red, green and blue, or straight inks to add. False: nothing.
    bool CompositePixel(size_t index, int alpha, SpotPlate::Appearance& out) const;
    /// Puts that on a premultiplied pixel of as many channels.
    void ApplyToPixel(uint8_t* pixel, const SpotPlate::Appearance& shown) const;

    /// Folds the plates into the buffer, or another one like it.
    void ApplyToBuffer(const PixelBuffer& target);

private:
    bool IsCmyk() const { return m_buffer.components == 5; }
    int FindPlate(const std::string& name) const;
    void BlendProcessChannels(const Site& site, const uint8_t* source) const;

    PixelBuffer m_buffer;
    std::vector<SpotPlate> m_plates;
    int m_mode = 3;

    // The present paint: which of its colorants goes on each plate and channel; -1 for none.
    int m_colorant_count = 0;
    std::vector<int> m_plate_colorants;
    std::array<int, 4> m_channel_colorants{};
};

}  // namespace vnx::PDF
