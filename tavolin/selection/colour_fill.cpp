#include "tavolin/selection/colour_fill.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/seed_fill.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/layer_mask.h"
#include "tavolin/selection/selection.h"

#include <cstdlib>
#include <vector>

namespace
{

constexpr int16_t fill_opcode = 34;
constexpr uint32_t half_selected = 128;

// The pixels of the target and of the selection's mask, row by row as they are needed.
class FillArea
{
public:
    FillArea(canvas& document, picture& target, Point seed)
        : m_document(document),
          m_target(target),
          m_origin{int16_t(paint_target_origin_v(&target)), int16_t(paint_target_origin_h(&target))},
          m_selected(picture_has_selection(&document)),
          m_rows(size_t(target.height))
    {
        m_seed = Row(seed.v - m_origin.v).pixels[size_t(seed.h - m_origin.h)];
    }

    bool Inside(int x, int y)
    {
        if (x < 0 || y < 0 || x >= m_target.width || y >= m_target.height)
            return false;
        const RowOfPixels& row = Row(y);
        return !row.filled[size_t(x)] && IsAlike(row.pixels[size_t(x)]) && IsSelected(row, x);
    }

    void Fill(int x1, int x2, int y)
    {
        RowOfPixels& row = Row(y);
        std::fill(row.filled.begin() + x1, row.filled.begin() + x2 + 1, true);
        const Rect run = {int16_t(y), int16_t(x1), int16_t(y + 1), int16_t(x2 + 1)};
        m_bounds = is_empty_rect(m_bounds) ? run : united_rects(m_bounds, run);
    }

    void FindFrom(Point seed)
    {
        seed_fill(
            seed.h - m_origin.h, seed.v - m_origin.v, [this](int h, int v) { return Inside(h, v); },
            [this](int h1, int h2, int v) { Fill(h1, h2, v); });
    }

    // Writes the colour; the document's own mask stays in the top byte.
    void Paint(uint32_t colour)
    {
        const bool keeps_mask = &m_target == static_cast<picture*>(&m_document);
        for (int y = m_bounds.top; y < m_bounds.bottom; ++y) {
            RowOfPixels& row = Row(y);
            for (int x = m_bounds.left; x < m_bounds.right; ++x)
                if (row.filled[size_t(x)])
                    row.pixels[size_t(x)] = (keeps_mask ? row.pixels[size_t(x)] & 0xFF000000 : 0) | colour;
            m_target.pixels->pb_put(y, m_bounds.left, rect_width(m_bounds), &row.pixels[size_t(m_bounds.left)]);
        }
    }

    Rect DocumentBounds() const { return moved_rect(m_bounds, m_origin.h, m_origin.v); }
    const Rect& Bounds() const { return m_bounds; }

private:
    struct RowOfPixels {
        std::vector<uint32_t> pixels;
        std::vector<uint32_t> mask;
        std::vector<bool> filled;
    };

    RowOfPixels& Row(int y)
    {
        RowOfPixels& row = m_rows[size_t(y)];
        if (!row.pixels.empty())
            return row;
        const int width = m_target.width;
        row.pixels.resize(size_t(width));
        row.filled.resize(size_t(width));
        m_target.pixels->pb_get(y, 0, width, row.pixels.data());
        if (m_selected) {
            row.mask.resize(size_t(width));
            m_document.pixels->pb_get(y + m_origin.v, m_origin.h, width, row.mask.data());
        }
        return row;
    }

    bool IsAlike(uint32_t pixel) const
    {
        for (const int shift : {0, 8, 16})
            if (std::abs(int(pixel >> shift & 0xFF) - int(m_seed >> shift & 0xFF)) > fill_tolerance())
                return false;
        const bool has_transparency = &m_target != static_cast<const picture*>(&m_document);
        return !has_transparency || std::abs(int(pixel >> 24) - int(m_seed >> 24)) <= fill_tolerance();
    }

    bool IsSelected(const RowOfPixels& row, int x) const
    {
        return !m_selected || row.mask[size_t(x)] >> 24 < half_selected;
    }

    canvas& m_document;
    picture& m_target;
    const Point m_origin;
    const bool m_selected;
    std::vector<RowOfPixels> m_rows;
    uint32_t m_seed = 0;
    Rect m_bounds = {};
};

bool reaches(const picture& target, Point point)
{
    const int x = point.h - paint_target_origin_h(&target), y = point.v - paint_target_origin_v(&target);
    return x >= 0 && y >= 0 && x < target.width && y < target.height;
}

} // namespace

int& fill_tolerance()
{
    static int tolerance = 32;
    return tolerance;
}

void fill_like_colour(canvas* document, Point point)
{
    picture* const target = prepare_paint_target() ? stroke_state().paint_picture : nullptr;
    if (!target || !reaches(*target, point))
        return;
    FillArea area(*document, *target, point);
    area.FindFrom(point);
    if (is_empty_rect(area.Bounds()))
        return;

    const bool on_document = target == document;
    if (on_document)
        prepare_undo(document, false, fill_opcode);
    else
        prepare_undo_layer(document, target, false, fill_opcode);
    undo_entry_alias_rect(area.Bounds());
    area.Paint(current_colors().main.rgb);
    if (!on_document)
        target->bounds =
            is_empty_rect(target->bounds) ? area.DocumentBounds() : united_rects(target->bounds, area.DocumentBounds());
    finish_undo_step();
    mark_document_modified(document, true);
    document->RefreshViewRect(area.DocumentBounds());
}
