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

// An outline, filled in a few rows at a time.
class OutlineCoverage
{
public:
    OutlineCoverage(const Path& outline, const Rect& area)
        : m_outline(outline), m_area(area), m_band(rect_width(area), band_rows), m_top(area.top - band_rows)
    {
    }

    void Read(int row, int column, int count, uint8_t* coverage)
    {
        if (row >= m_top + band_rows)
            FillBand(row);
        const uint32_t* const pixels = m_band.Row(row - m_top) + (column - m_area.left);
        std::transform(pixels, pixels + count, coverage, [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    }

private:
    void FillBand(int top)
    {
        m_top = top;
        Graphics graphics(m_band);
        graphics.Clear(0);
        graphics.Translate(-float(m_area.left), -float(top));
        graphics.FillPath(m_outline, 0xFFFFFFFF);
    }

    const Path& m_outline;
    const Rect m_area;
    NativeBitmap m_band;
    int m_top;
};

// The mask holds 0 where pixels are selected, 255 where they are protected.
uint32_t combined(uint32_t mask, uint32_t inside, SelectionMode mode)
{
    switch (mode) {
    case SelectionMode::Subtract:
        return std::max(mask, inside);
    case SelectionMode::Intersect:
        return std::max(mask, 255 - inside);
    default:
        return std::min(mask, 255 - inside);
    }
}

void combine_row(canvas& document, int row, const Rect& area, const uint8_t* coverage, SelectionMode mode)
{
    const int width = rect_width(area);
    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    document.pixels->pb_get(row, area.left, width, pixels.data());
    for (int h = 0; h < width; ++h) {
        const uint32_t old = pixels[size_t(h)] >> 24, inside = coverage[h];
        pixels[size_t(h)] = combined(old, inside, mode) << 24;
    }
    document.pixels->pb_put_alpha(row, area.left, width, pixels.data());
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
    if (is_empty_rect(area)) {
        select_covered(document, {}, nullptr, mode);
        return;
    }
    OutlineCoverage coverage(outline, area);
    select_covered(
        document, area, [&](int row, int column, int count, uint8_t* to) { coverage.Read(row, column, count, to); },
        mode);
}

void select_covered(canvas* document, const Rect& area, const CoverageRow& read, SelectionMode mode)
{
    const bool had_selection = picture_has_selection(document);
    if (mode == SelectionMode::Intersect && !had_selection)
        mode = SelectionMode::Replace;
    if (is_empty_rect(area) || (mode == SelectionMode::Subtract && !had_selection)) {
        if (mode == SelectionMode::Replace)
            clear_selection(document);
        return;
    }
    prepare_undo_selection(document, selection_opcode);
    undo_entry_save_selection(document);
    clear_picture_friskets(document);
    const bool starts_anew = mode == SelectionMode::Replace || !had_selection;
    if (starts_anew) {
        Rect whole = {0, 0, document->height, document->width};
        clear_selection_mask_rect(document, whole, false);
    }
    bool fills_area = true;
    std::vector<uint8_t> coverage(size_t(rect_width(area)));
    for (int row = area.top; row < area.bottom; ++row) {
        read(row, area.left, rect_width(area), coverage.data());
        fills_area = fills_area && std::ranges::all_of(coverage, [](uint8_t inside) { return inside == 255; });
        combine_row(*document, row, area, coverage.data(), mode);
    }
    document->selection_is_rect = starts_anew && fills_area;
    if (document->selection_is_rect)
        document->op_rect = area;
    show_new_selection(document);
}

void show_new_selection(canvas* document)
{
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
