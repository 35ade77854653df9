#pragma once

#include <cstring>
#include <span>
#include <vector>

#include "SDF/Obj.h"

/// The widths of the composite fonts that we make for a text, of which a save keeps only what was written. In a
/// document that keeps all that is removed from it, the descendant font has them in a string until then: /W has an
/// object for each, 370 KB for 5,000 characters.
namespace vnx::PDF::Fnt {

struct NewWidth {
    uint16_t first_cid, last_cid;
    float width;
};

inline std::vector<NewWidth> ReadNewWidths(const SDF::Obj& descendant) {
    const SDF::Obj* const packed = descendant.FindString("_Widths");
    std::vector<NewWidth> widths(packed ? packed->Size() / sizeof(NewWidth) : 0);
    if (!widths.empty())
        std::memcpy(widths.data(), packed->GetBuffer(), widths.size() * sizeof(NewWidth));
    return widths;
}

/// `widths` has one for each CID. Those that are `default_width` are left out.
inline void WriteNewWidths(SDF::Obj& descendant, std::span<const double> widths, double default_width) {
    std::vector<NewWidth> packed;
    for (size_t cid = 0; cid < widths.size(); ++cid) {
        if (widths[cid] == default_width)
            continue;
        if (packed.empty() || packed.back().last_cid + 1u != cid || widths[cid] != widths[cid - 1])
            packed.push_back({static_cast<uint16_t>(cid), 0, static_cast<float>(widths[cid])});
        packed.back().last_cid = static_cast<uint16_t>(cid);
    }
    descendant.PutString("_Widths", reinterpret_cast<const uint8_t*>(packed.data()), packed.size() * sizeof(NewWidth));
}

}  // namespace vnx::PDF::Fnt
