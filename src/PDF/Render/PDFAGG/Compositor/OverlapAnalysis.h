#pragma once

#include <map>
#include <set>
#include <span>
#include <vector>

#include "PDF/Geometry/PixelBox.h"
#include "PDF/Render/PDFAGG/RenderOptions.h"

namespace vnx::PDF {

/// Finds out, for the flattener, which elements of a page look as they do because of what lies below or above them.
/// The elements are numbered in the order of the content; text is tracked, and marked when it can't stand alone.
class OverlapAnalysis {
public:
    /// The flattener reads these values.
    enum State : int8_t {
        e_tracked = 1,
        e_untracked = 0,
        e_covered = -1,        ///< a later element hides too much of it
        e_clipped = -2,        ///< it clips, or is clipped too much
        e_blended = -3,        ///< it blends with or overprints what is below
        e_masked = -4,         ///< it is seen through a soft mask
        e_special_paint = -5,  ///< text that is stroked or painted with a pattern
        e_type3_text = -6,
        e_below_marked = -7,
    };

    static constexpr uint32_t e_no_element = 0xFFFFFFFF;
    static constexpr uint32_t MaxZElements() { return 0xA00000; }

    /// What the compositor tells about a pixel that it has painted.
    struct PaintedPixel {
        int alpha, cover, mask;
        bool blends;      ///< over something, by another mode than Normal
        bool overprints;  ///< over something, with its own inks
    };

    OverlapAnalysis(const PixelBox& box, const AnalysisSettings& settings);

    /// Gives the next element its id. Throws when there are too many.
    void IncrementZId();
    bool IsFull() const { return m_z_id != e_no_element && m_z_id >= MaxZElements(); }

    /// Of the present element.
    bool IsTracked() const { return HasElement() && m_states[m_z_id] == e_tracked; }
    void SetState(State state);
    /// Unless it is marked already; all tracked elements below it are marked too.
    void MarkElement(State reason);

    void NotePixel(int x, int y, const PaintedPixel& paint);

    uint32_t GetElementId(int x, int y) const;
    std::span<int8_t> GetStates() { return m_states; }

private:
    struct Counts {
        uint32_t painted = 0, covered = 0;
    };

    /// An element for each pixel. Most pages have few enough for 16 bits, which halves what is most of the memory.
    class Owners {
    public:
        explicit Owners(size_t count) : m_short(count, e_none) {}

        void MakeRoomFor(uint32_t id);
        uint32_t Get(size_t pixel) const { return m_wide.empty() ? Widen(m_short[pixel]) : m_wide[pixel]; }
        void Set(size_t pixel, uint32_t id) {
            if (m_wide.empty())
                m_short[pixel] = static_cast<uint16_t>(id);
            else
                m_wide[pixel] = id;
        }

    private:
        static constexpr uint16_t e_none = 0xFFFF;
        static uint32_t Widen(uint16_t id) { return id == e_none ? e_no_element : id; }

        std::vector<uint16_t> m_short;
        std::vector<uint32_t> m_wide;
    };

    bool HasElement() const { return m_z_id < m_states.size(); }
    bool IsTracked(uint32_t id) const { return id < m_states.size() && m_states[id] == e_tracked; }
    void Mark(uint32_t id, State reason);
    void NoteTrackedPixel(uint32_t below, State reason);
    void NoteCovered(uint32_t id, State reason);

    PixelBox m_box;
    AnalysisSettings m_settings;
    uint32_t m_z_id = e_no_element;
    Owners m_owners;
    std::vector<int8_t> m_states;
    std::vector<Counts> m_counts;
    std::map<uint32_t, std::set<uint32_t>> m_tracked_below;
    uint32_t m_last_below = e_no_element;
};

}  // namespace vnx::PDF
