#pragma once

#include <memory>

#include "EMF2PDF/EMF_DCState.h"
#include "PDF/ElementWriter.h"

namespace vnx::PDF::EMF {

/// Combines areas to clips, and puts the clip of a state in force. Small files can ask for large ones again and again:
/// at some time it throws. Areas are in points, and filled even-odd.
class EMF_Clipper {
public:
    EMF_Clipper(ElementWriter& writer, size_t file_size);

    Common::Outlines Combine(Common::PolygonOperation operation, const Common::Outlines& a, const Common::Outlines& b,
                             Common::PolygonFill fill = Common::PolygonFill::e_even_odd);
    Common::Outlines Move(const Common::Outlines& area, Point offset);

    /// False when nothing can show.
    bool Open(const EMF_DCState& dc);
    void Close();
    /// Narrows the clip that is in force. For use within a group of the writer's.
    void EmitClipPath(const Common::Outlines& area);

private:
    void SpendPoints(size_t count);

    ElementWriter& m_writer;
    size_t m_point_budget;
    bool m_is_open = false;
    std::shared_ptr<const Common::Outlines> mp_open_clip, mp_open_meta;
};

}  // namespace vnx::PDF::EMF
