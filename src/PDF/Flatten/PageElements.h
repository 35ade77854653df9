#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "Common/Exception.h"
#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"

namespace vnx::PDF::Flatten {

/// What becomes of an element. Text that joins the picture has a negative mark, which says why: one of these, or one of
/// the drawing's own (`OverlapAnalysis::State`).
enum Mark : int8_t {
    e_in_picture = 0,
    e_kept_text = OverlapAnalysis::e_tracked,
    e_left_out = 2,  ///< paints nothing on the page
    e_clipped_text = OverlapAnalysis::e_clipped,
    e_specially_painted_text = OverlapAnalysis::e_special_paint,
    e_type3_text = OverlapAnalysis::e_type3_text,
    e_text_outside_page = -8,
};

/// The elements of a page, by which all who read it agree on what becomes of each. They are numbered in reading order:
/// those of a form follow the form, while a transparency group counts as one element.
struct PageElements {
    struct Form {
        uint32_t element_count = 0;  ///< inside it
        bool has_text = false;       ///< also in transparency groups
    };

    uint32_t Add() {
        VNX_CHECK(marks.size() < OverlapAnalysis::MaxZElements(), "Document has too many elements for flattener");
        marks.push_back(e_in_picture);
        return static_cast<uint32_t>(marks.size() - 1);
    }
    Form GetForm(uint32_t number) const {
        const auto found = forms.find(number);
        return found != forms.end() ? found->second : Form();
    }

    std::vector<int8_t> marks;
    std::vector<bool> is_idle;                 ///< without influence on text that is judged by drawing
    std::unordered_map<uint32_t, Form> forms;  ///< by the form's own number
};

}  // namespace vnx::PDF::Flatten
