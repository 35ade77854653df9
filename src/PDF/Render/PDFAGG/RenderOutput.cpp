#include "PDF/Render/PDFAGG/RenderOutput.h"

#include <thread>

#include "PDF/Render/PDFAGG/Compositor/SpanColor.h"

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

PixelBuffer RenderOutput::BeginDrawing(const PixelBuffer& target, int components, const RenderOptions& options) {
    Release();
    PixelStore own(target.box, components);

    const std::lock_guard lock(*this);
    m_target = target;
    m_own = std::move(own);
    if (options.overprint_simulation)
        m_plates.emplace(m_own.View());
    m_background = options.background;
    m_is_drawing = true;
    return m_own.View();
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
    {
        const std::lock_guard lock(*this);
        m_is_drawing = false;
    }
    m_is_complete = !(how.abort && *how.abort);
    if (m_is_complete)
        Publish(how);
    m_target_alpha = {};
}

void RenderOutput::Publish(Composition how) {
    how.plates = GetPlates();
    how.output_alpha = m_target_alpha.empty() ? nullptr : m_target_alpha.data();
    how.lock_requests = &m_lock_requests;

    for (int row = m_target.box.y1; row < m_target.box.y2 && !(how.abort && *how.abort);) {
        if (m_lock_requests > 0)
            std::this_thread::yield();
        const std::lock_guard lock(*this);
        row = ComposeRows(m_target, m_own.View(), how, row);
    }
}

void RenderOutput::Release() {
    const std::lock_guard lock(*this);
    m_is_drawing = m_is_complete = false;
    m_plates.reset();
    m_own = {};
    m_target_alpha = {};
}

}  // namespace vnx::PDF
