#include "PDF/Render/PDFAGG/RenderOutput.h"

#include <thread>

#include "Common/Fractions.h"
#include "PDF/Render/PDFAGG/RenderPage.h"

namespace vnx::PDF {
namespace {

/// Replaces each colour byte in `area` by `change(byte, alpha)`.
template <class Change>
void ChangeColors(const PixelBuffer& buffer, const PixelBox& area, Change change) {
    const int channels = buffer.components - 1;
    for (int y = area.y1; y < area.y2; ++y) {
        uint8_t* pixel = buffer.At(area.x1, y);
        for (int x = area.x1; x < area.x2; ++x, pixel += channels + 1)
            for (int i = 0; i < channels; ++i)
                pixel[i] = change(pixel[i], pixel[channels]);
    }
}

// Transparent pixels keep whatever colour the caller gave them.
constexpr auto complement = [](int value, int) { return 255 - value; };
constexpr auto premultiply = [](int value, int alpha) { return alpha == 0 ? value : Mul255(value, alpha); };
constexpr auto unpremultiply = [](int value, int alpha) {
    return alpha == 0 || alpha == 255 ? value : std::min(255, (value * 255 + alpha / 2) / alpha);
};

}  // namespace

RenderOutput::DirectAccess::DirectAccess(RenderOutput& output, const PixelBuffer& target, const PixelBox& area,
                                         bool straight_alpha)
    : m_output(output), m_target(target), m_area(area.Intersection(target.box)), m_straight_alpha(straight_alpha) {
    const std::lock_guard lock(m_output);
    if (m_target.components == 5)
        ChangeColors(m_target, m_area, complement);
    if (m_straight_alpha)
        ChangeColors(m_target, m_area, premultiply);
}

RenderOutput::DirectAccess::~DirectAccess() {
    const std::lock_guard lock(m_output);
    if (m_straight_alpha)
        ChangeColors(m_target, m_area, unpremultiply);
    if (m_target.components == 5)
        ChangeColors(m_target, m_area, complement);
}

void RenderOutput::lock() {
    ++m_lock_requests;
    m_mutex.lock();
    --m_lock_requests;
}

PixelBuffer RenderOutput::BeginDrawing(const RenderJob& job, const RenderOptions& options) {
    Release();
    const PixelBuffer& target = job.target;
    if (job.target_is_blank && job.render_components == target.components && !options.overprint_simulation &&
        !target.box.IsEmpty())
        return BorrowTarget(target);
    PixelStore own(target.box, job.render_components);

    const std::lock_guard lock(*this);
    m_target = target;
    m_own = std::move(own);
    if (options.overprint_simulation)
        m_plates.emplace(m_own.View());
    m_background = options.background;
    m_is_drawing = true;
    return m_own.View();
}

PixelBuffer RenderOutput::BorrowTarget(const PixelBuffer& target) {
    const PixelBox& box = target.box;
    m_target = target;
    m_blank_row.assign(target.first_row, target.At(box.x2, box.y1));
    for (int y = box.y1; y < box.y2; ++y)
        std::fill_n(target.At(box.x1, y), m_blank_row.size(), 0);
    return target;
}

void RenderOutput::RestoreBlankRows(int from, int to) {
    for (int y = from; y < to; ++y)
        std::ranges::copy(m_blank_row, m_target.At(m_target.box.x1, y));
}

/// Lifts the drawing out of the target and composes it back in, a band at a time.
void RenderOutput::PublishInPlace(const Composition& how) {
    constexpr int e_band_height = 8;
    const PixelBox& box = m_target.box;
    const size_t row_size = m_blank_row.size();
    std::vector<uint8_t> drawn(e_band_height * row_size);
    for (int top = box.y1; top < box.y2; top += e_band_height) {
        const PixelBox band = box.Intersection({box.x1, top, box.x2, top + e_band_height});
        for (int y = band.y1; y < band.y2; ++y)
            std::copy_n(m_target.At(box.x1, y), row_size, &drawn[(y - top) * row_size]);
        RestoreBlankRows(band.y1, band.y2);
        ComposeRows(m_target, {drawn.data(), static_cast<ptrdiff_t>(row_size), band, m_target.components}, how, top);
    }
    m_blank_row = {};
}

void RenderOutput::PublishProgress(bool straight_alpha) {
    const std::lock_guard lock(*this);
    if (!m_is_drawing)
        return;

    if (m_target_alpha.empty()) {
        m_target_alpha.reserve(m_target.box.Area());
        for (int y = m_target.box.y1; y < m_target.box.y2; ++y)
            for (int x = m_target.box.x1; x < m_target.box.x2; ++x)
                m_target_alpha.push_back(m_target.At(x, y)[m_target.components - 1]);
    }
    ComposeBuffers(m_target, m_own.View(),
                   {.straight_alpha = straight_alpha,
                    .background = m_background,
                    .output_alpha = m_target_alpha.data(),
                    .lock_requests = &m_lock_requests});
}

void RenderOutput::EndDrawing(const Composition& how) {
    if (!m_blank_row.empty())
        return PublishInPlace(how);
    {
        const std::lock_guard lock(*this);
        m_is_drawing = false;
    }
    m_is_complete = !Common::IsCancelled(how.cancel);
    if (m_is_complete)
        Publish(how);
    m_target_alpha = std::vector<uint8_t>();
}

void RenderOutput::Publish(Composition how) {
    how.plates = GetPlates();
    how.output_alpha = m_target_alpha.empty() ? nullptr : m_target_alpha.data();
    how.lock_requests = &m_lock_requests;

    for (int row = m_target.box.y1; row < m_target.box.y2 && !Common::IsCancelled(how.cancel);) {
        if (m_lock_requests > 0)
            std::this_thread::yield();
        const std::lock_guard lock(*this);
        row = ComposeRows(m_target, m_own.View(), how, row);
    }
}

void RenderOutput::Release() {
    const std::lock_guard lock(*this);
    if (!m_blank_row.empty())
        RestoreBlankRows(m_target.box.y1, m_target.box.y2);
    m_blank_row = {};
    m_is_drawing = m_is_complete = false;
    m_plates.reset();
    m_own = {};
    m_target_alpha = std::vector<uint8_t>();
}

}  // namespace vnx::PDF
