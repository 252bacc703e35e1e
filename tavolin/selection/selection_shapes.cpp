#include "tavolin/selection/selection_shapes.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/undo_recorders.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/marquee.h"
#include "tavolin/selection/selection.h"
#include "tavolin/shapes/frisket.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

constexpr int16_t selection_opcode = 30;
constexpr int band_rows = 64;

Rect pixels_of(const Path& outline, const canvas& document)
{
    const FRect bounds = outline.Bounds();
    const auto edge = [](double value) { return int16_t(std::clamp(value, 0.0, 32767.0)); };
    return common_rect({edge(std::floor(bounds.y)), edge(std::floor(bounds.x)),
                        edge(std::ceil(bounds.y + bounds.height)), edge(std::ceil(bounds.x + bounds.width))},
                       {0, 0, document.height, document.width});
}

// The mask holds 0 where pixels are selected, 255 where they are protected.
void combine_band(canvas& document, const Rect& band, const Path& outline, SelectionMode mode)
{
    const int width = rect_width(band), height = rect_height(band);
    NativeBitmap covered(width, height);
    {
        Graphics graphics(covered);
        graphics.Translate(-float(band.left), -float(band.top));
        graphics.FillPath(outline, 0xFFFFFFFF);
    }
    std::vector<uint32_t> row(width);
    for (int v = 0; v < height; ++v) {
        document.pixels->pb_get(band.top + v, band.left, width, row.data());
        const uint32_t* const cover = covered.Row(v);
        for (int h = 0; h < width; ++h) {
            const uint32_t old = row[h] >> 24, inside = cover[h] >> 24;
            const uint32_t mask = mode == SelectionMode::Subtract ? std::max(old, inside) : std::min(old, 255 - inside);
            row[h] = mask << 24;
        }
        document.pixels->pb_put_alpha(band.top + v, band.left, width, row.data());
    }
}

} // namespace

SelectionMode& usual_selection_mode()
{
    static SelectionMode mode = SelectionMode::Replace;
    return mode;
}

void select_shape(canvas* document, const Path& outline, SelectionMode mode)
{
    const Rect area = pixels_of(outline, *document);
    const bool had_selection = picture_has_selection(document);
    if (is_empty_rect(area) || (mode == SelectionMode::Subtract && !had_selection)) {
        if (mode == SelectionMode::Replace)
            clear_selection(document);
        return;
    }
    prepare_undo_selection(document, selection_opcode);
    undo_entry_save_selection(document);
    clear_picture_friskets(document);
    if (mode == SelectionMode::Replace || !had_selection) {
        Rect whole = {0, 0, document->height, document->width};
        clear_selection_mask_rect(document, whole, false);
    }
    for (int top = area.top; top < area.bottom; top += band_rows)
        combine_band(*document,
                     {int16_t(top), area.left, int16_t(std::min<int>(top + band_rows, area.bottom)), area.right},
                     outline, mode);

    document->selection_is_rect = false;
    document->selection_active = true;
    recompute_selection_marquee(nullptr);
    document->selection_active = document->selection_is_mask;
    set_frisket_draw_mode(document->selection_is_mask ? 2 : 0);
    if (document->view) {
        document->view->Invalidate();
        set_marquee_visible(document->view, document->selection_active);
    }
    finish_undo_step();
    update_selection_origin_readout(true);
}
