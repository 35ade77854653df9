#pragma once

#include <map>

#include "Filters/JBIG2/Segment.h"

namespace vnx::Filters::JBIG2 {

/// Puts one page together from segments, as PDF embeds them.
class PageDecoder {
public:
    /// The size that the page is expected to have, and that of all segments that will be read.
    PageDecoder(uint32_t width, uint32_t height, size_t data_size);

    /// First the global segments, if there are any, then the page's. A damaged segment is passed over.
    void Read(std::span<const uint8_t> segments);

    /// Empty until a segment has described the page.
    const Bitmap& GetPage() const { return m_page; }
    bool IsDamaged() const { return m_is_damaged; }

private:
    struct Header;

    Header ReadHeader(BitInput& input) const;
    void ReadSegment(const Header& header, std::span<const uint8_t> data);
    void ReadPageInformation(BitInput& input);
    void ReadRegion(const Header& header, Segment& segment);

    uint32_t m_expected_height;
    Budget m_budget;
    std::map<uint32_t, Result> m_results;
    Bitmap m_page;
    bool m_is_damaged = false;
};

}  // namespace vnx::Filters::JBIG2
