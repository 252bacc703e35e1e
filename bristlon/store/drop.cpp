#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/buffers.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/fork_rows.h"
#include "bristlon/store/store_entries.h"
#include "bristlon/store/weights.h"
#include "bristlon/store/well.h"
#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"

// The drop methods lay no colour of their own: they pull what is there along the stroke.

namespace bristlon
{

namespace
{

bool weighs_by_grain(PaintMethod method)
{
    return method == PaintMethod::GrainDrop || method == PaintMethod::HardGrainDrop;
}

bool takes_whole_pixels(PaintMethod method)
{
    return method == PaintMethod::HardDrop || method == PaintMethod::HardGrainDrop;
}

// One dab of a drop method on the pixels or on the depth.
class DropDab
{
public:
    DropDab(const DabMask& mask, const Rect& dab, const Rect& inside, PictureRecord* target, const BrushStateRec& state,
            PictureDatabaseType plane)
        : m_mask(mask),
          m_dab(dab),
          m_inside(inside),
          m_target(target),
          m_state(state),
          m_plane(plane),
          m_by_grain(weighs_by_grain(variant().pen_type)),
          m_whole_pixels(takes_whole_pixels(variant().pen_type)),
          m_keeps_clear(keeps_clear_pixels()),
          m_largest_weight(LargestWeight()),
          m_reach(*target, context.stroke_document(), painted_origin())
    {
        const Fixed direction = *context.stroke_direction;
        const Fixed reach = FixMul(state.grain.value, *context.current_dab_size);
        m_pull_x = FixDiv(FixMul(reach, FracCos(direction) >> 14), m_largest_weight);
        m_pull_y = FixDiv(FixMul(reach, FracSin(direction) >> 14), m_largest_weight);
    }

    // The picture stays as it is until all of it has been read.
    void Run()
    {
        const int width = m_inside.right - m_inside.left;
        fork_rows(m_inside.top, m_inside.bottom, int64_t(m_mask.rows) * m_mask.columns, [this](int v) { PullRow(v); });
        for (int v = m_inside.top; v < m_inside.bottom; ++v)
            host.put_picture_row(m_target, m_plane, m_inside.left, int16_t(v), int16_t(width), Row(v));
    }

private:
    int32_t LargestWeight() const
    {
        const bool everywhere = m_state.selection_kind == SelectionKind::None;
        return m_by_grain ? (everywhere ? 65025 : 64770) : (everywhere ? 65280 : 65025);
    }

    uint32_t* Row(int v) const
    {
        return &buffers.pixels[size_t(v - m_inside.top) * size_t(m_inside.right - m_inside.left)];
    }

    void PullRow(int v) const
    {
        const int count = m_inside.right - m_inside.left;
        uint32_t* row = Row(v);
        host.get_picture_row(m_target, m_plane, m_inside.left, int16_t(v), int16_t(count), row);
        for (int first = 0; first < count; first += longest_run)
            PullRun(v, m_inside.left + first, std::min(count - first, longest_run), row + first);
    }

    void PullRun(int v, int h, int count, uint32_t* pixels) const
    {
        uint8_t grain[longest_run];
        uint32_t selection[longest_run], weights[longest_run];
        StoreRowRec run;
        run.selection = m_state.selection_kind;
        run.count = int16_t(count);
        run.mask = m_mask.row(v - m_dab.top) + (h - m_dab.left);
        run.grain = m_by_grain ? paper_run(h, v, count, grain) : nullptr;
        run.under = pixels;
        if (m_state.selection_kind != SelectionKind::None && (m_state.sample_composite || m_plane == kDepthDatabase)) {
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, int16_t(h), int16_t(v), int16_t(count),
                                 selection);
            run.under = selection;
        }
        const auto paper = [&](int i) { return m_by_grain ? run.grain[i] : 256u; };
        const bool any = weigh_run<uint32_t>(
            run, weights, 0, [&](int i) { return run.mask[i] * paper(i); },
            [&](int i, uint32_t m) { return m * run.mask[i] * paper(i) >> 8; });
        for (int i = 0; any && i < count; ++i)
            if (weights[i])
                pixels[i] = Pulled(pixels[i], h + i, v, int32_t(weights[i]), run.mask[i]);
    }

    // What lies behind, as seen from the stroke's end.
    uint32_t Sample(int h, int v, int32_t weight) const
    {
        const Fixed centre = m_whole_pixels ? 0 : 0x8000;
        Fixed x = h * 65536 + centre - fixed_mul_round(weight, m_pull_x);
        Fixed y = v * 65536 + centre - fixed_mul_round(weight, m_pull_y);
        uint32_t pixel = 0;
        if (m_whole_pixels) {
            const Point at = m_reach.Nearest({int16_t(fixed_round(y)), int16_t(fixed_round(x))});
            host.get_picture_pixel_by_type(m_target, m_plane, &pixel, at.h, at.v);
        } else {
            m_reach.MoveInto(x, y);
            if (m_keeps_clear && m_plane == kPixelDatabase)
                return PaintBetween(x - 0x8000, y - 0x8000);
            host.get_picture_pixel_interpolated(m_target, m_plane, &pixel, x, y);
        }
        return pixel;
    }

    uint32_t Pulled(uint32_t pixel, int h, int v, int32_t weight, uint8_t mask) const
    {
        uint32_t sample = Sample(h, v, weight);
        if (m_plane == kDepthDatabase)
            return sample;
        if (m_keeps_clear)
            sample = PaintFrom(sample, pixel);
        const uint32_t strength = uint32_t(m_by_grain ? m_state.opacity.x258 : m_state.opacity.x257);
        if (strength) {
            const uint32_t amount = m_by_grain ? strength * uint32_t(weight) / 256 : strength * mask;
            sample = blend_pixels(sample, m_state.current_color, uint16_t(std::min(amount, 0xFFFFu))) |
                     (sample & 0xFF000000);
        }
        const uint32_t kept = m_state.transparency_mode ? 0 : 0xFF000000;
        return (sample & ~kept) | (pixel & kept);
    }

    // The mean of four pixels, of which each counts as much as it has paint: what is nearly clear is nearly black, too.
    uint32_t PaintBetween(Fixed x, Fixed y) const
    {
        const Point first = {int16_t(y >> 16), int16_t(x >> 16)};
        const uint64_t right = x & 0xFFFF, below = y & 0xFFFF;
        uint64_t all = 0, paint = 0, red = 0, green = 0, blue = 0;
        for (int16_t down : {0, 1})
            for (int16_t across : {0, 1}) {
                const Point at = m_reach.Nearest({int16_t(first.v + down), int16_t(first.h + across)});
                const uint32_t pixel = m_target->pixels->GetPixel(at.v, at.h);
                const uint64_t near = (across ? right : 0x10000 - right) * (down ? below : 0x10000 - below) >> 8;
                const uint64_t weight = near * (255 - (pixel >> 24));
                all += near;
                paint += weight;
                red += weight * uint32_t(red_of(pixel));
                green += weight * uint32_t(green_of(pixel));
                blue += weight * uint32_t(blue_of(pixel));
            }
        if (paint == 0)
            return 0xFF000000;
        const auto mean = [=](uint64_t sum) { return int32_t((sum + (paint - 1) / 2) / paint); };
        return pack_pixel(255 - int32_t(paint / all), mean(red), mean(green), mean(blue));
    }

    // Where less paint lies than here, little comes from there: the fainter it is, the less exact is its colour.
    static uint32_t PaintFrom(uint32_t sample, uint32_t pixel)
    {
        const uint32_t offered = 255 - (sample >> 24), own = 255 - (pixel >> 24);
        return offered < own ? blend_pixels(pixel, sample, uint16_t(0xFFFF * offered / own * offered / own)) : sample;
    }

    const DabMask& m_mask;
    const Rect m_dab, m_inside;
    PictureRecord* const m_target;
    const BrushStateRec& m_state;
    const PictureDatabaseType m_plane;
    const bool m_by_grain, m_whole_pixels, m_keeps_clear;
    const int32_t m_largest_weight;
    const CanvasReach m_reach;
    Fixed m_pull_x, m_pull_y; // for a weight of 1
};

void drop(const DabMask* mask, Point where, PictureRecord* target, BrushStateRec* state, PictureDatabaseType plane)
{
    if (*context.stroke_direction == no_stroke_direction)
        return;
    update_clone_offsets(where, false);
    update_paper_offset();
    const Rect dab = mask->RectAt(where), whole = target->Whole();
    Rect inside;
    if (!SectRect(&dab, &whole, &inside) || buffers.pixels.size() < size_t(mask->rows) * size_t(mask->columns))
        return;
    if (state->clone_sample)
        host.track_clone_source(where);
    host.mark_target_modified();
    host.prepare_rect_for_undo(&inside, target, plane);
    DropDab(*mask, dab, inside, target, *state, plane).Run();
}

} // namespace

void store_dab_drop(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    drop(mask, where, target, state, kPixelDatabase);
}

void store_level_drop(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    drop(mask, where, target, state, kDepthDatabase);
}

} // namespace bristlon
