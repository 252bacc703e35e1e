#include "tavolin/brushes/dab_preview.h"

#include "bristlon/dabs/preview.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <algorithm>
#include <numbers>

namespace
{

constexpr uint32_t white = 0xFFFFFF;

enum class DabPreviewMode { Dab, Sizes, Squeeze };
DabPreviewMode mode = DabPreviewMode::Dab;

Fixed current_zoom()
{
    const canvas* const document = current_document();
    return document && document->view ? document->view_state.zoom : 0x10000;
}

// Dabs are drawn on white, which a palette shows as a light grey.
uint32_t shaded(uint32_t pixel)
{
    constexpr uint32_t kept = 65536 - 8960;
    const auto channel = [pixel](int shift) { return ((pixel >> shift & 0xFF) * kept >> 16) << shift; };
    return channel(16) | channel(8) | channel(0);
}

// The engine draws the brush that it paints with. A tool's own is that one only while it paints.
class DrawnBrush
{
public:
    DrawnBrush() : m_before(current_variant())
    {
        current_variant() = brush_in_hand();
        update_transform();
    }
    ~DrawnBrush()
    {
        current_variant() = m_before;
        update_transform();
    }
    DrawnBrush(const DrawnBrush&) = delete;

private:
    const BrushVariant m_before;
};

} // namespace

void cycle_dab_preview_mode()
{
    mode = mode == DabPreviewMode::Dab     ? DabPreviewMode::Sizes
           : mode == DabPreviewMode::Sizes ? DabPreviewMode::Squeeze
                                           : DabPreviewMode::Dab;
    RedrawObjects(objects::brush_dab_preview, true);
}

void draw_dab_preview(uint32_t* pixels, int16_t height, int16_t width)
{
    const Fixed zoom = current_zoom();
    std::fill_n(pixels, size_t(height) * size_t(width), white);
    const int16_t row_bytes = int16_t(width * 4);
    const DrawnBrush drawn;
    const BrushVariant& variant = current_variant();
    if (mode == DabPreviewMode::Dab || variant.dab_type == DabType::SinglePixel) {
        display_brush_dab(captured_dab_in_use(), FixMul(to_fixed(variant.radius), zoom), to_fixed(variant.base_angle),
                          reinterpret_cast<uint8_t*>(pixels), height, width, row_bytes);
    } else if (mode == DabPreviewMode::Squeeze) {
        display_brush_squeeze(pixels, height, width, row_bytes, zoom);
    } else {
        brush_fpu(pixels, height, width, row_bytes, zoom);
    }
    std::transform(pixels, pixels + size_t(height) * size_t(width), pixels, shaded);
}

void refresh_dab_preview(bool redraw_now)
{
    invalidate_brush_ghost();
    note_brush_outline();
    RedrawObjects(objects::brush_dab_preview, redraw_now);
}

std::string format_brush_angle(Fixed angle)
{
    return std::to_string(std::lround(angle / 65536.0 * 180 / std::numbers::pi));
}
