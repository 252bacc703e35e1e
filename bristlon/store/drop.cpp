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
    DropDab(const DabMask& mask, const Rect& dab, const Rect& inside, picture_record* target,
            const BrushStateRec& state, PictureDatabaseType plane)
        : mask_(mask),
          dab_(dab),
          inside_(inside),
          target_(target),
          state_(state),
          plane_(plane),
          by_grain_(weighs_by_grain(variant().pen_type)),
          whole_pixels_(takes_whole_pixels(variant().pen_type)),
          keeps_clear_(keeps_clear_pixels()),
          largest_weight_(LargestWeight()),
          reach_(*target, context.stroke_document(), painted_origin())
    {
        const Fixed direction = *context.stroke_direction;
        const Fixed reach = FixMul(state.grain.value, *context.current_dab_size);
        pull_x_ = FixDiv(FixMul(reach, FracCos(direction) >> 14), largest_weight_);
        pull_y_ = FixDiv(FixMul(reach, FracSin(direction) >> 14), largest_weight_);
    }

    // The picture stays as it is until all of it has been read.
    void Run()
    {
        const int width = inside_.right - inside_.left;
        fork_rows(inside_.top, inside_.bottom, int64_t(mask_.rows) * mask_.columns, [this](int v) { PullRow(v); });
        for (int v = inside_.top; v < inside_.bottom; ++v)
            host.put_picture_row(target_, plane_, inside_.left, int16_t(v), int16_t(width), Row(v));
    }

private:
    int32_t LargestWeight() const
    {
        const bool everywhere = state_.selection_kind == SelectionKind::None;
        return by_grain_ ? (everywhere ? 65025 : 64770) : (everywhere ? 65280 : 65025);
    }

    uint32_t* Row(int v) const
    {
        return &buffers.pixels[size_t(v - inside_.top) * size_t(inside_.right - inside_.left)];
    }

    void PullRow(int v) const
    {
        const int count = inside_.right - inside_.left;
        uint32_t* row = Row(v);
        host.get_picture_row(target_, plane_, inside_.left, int16_t(v), int16_t(count), row);
        for (int first = 0; first < count; first += longest_run)
            PullRun(v, inside_.left + first, std::min(count - first, longest_run), row + first);
    }

    void PullRun(int v, int h, int count, uint32_t* pixels) const
    {
        uint8_t grain[longest_run];
        uint32_t selection[longest_run], weights[longest_run];
        StoreRowRec run;
        run.selection = state_.selection_kind;
        run.count = int16_t(count);
        run.mask = mask_.row(v - dab_.top) + (h - dab_.left);
        run.grain = by_grain_ ? paper_run(h, v, count, grain) : nullptr;
        run.under = pixels;
        if (state_.selection_kind != SelectionKind::None && (state_.sample_composite || plane_ == kDepthDatabase)) {
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, int16_t(h), int16_t(v), int16_t(count),
                                 selection);
            run.under = selection;
        }
        const auto paper = [&](int i) { return by_grain_ ? run.grain[i] : 256u; };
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
        const Fixed centre = whole_pixels_ ? 0 : 0x8000;
        Fixed x = h * 65536 + centre - fixed_mul_round(weight, pull_x_);
        Fixed y = v * 65536 + centre - fixed_mul_round(weight, pull_y_);
        uint32_t pixel = 0;
        if (whole_pixels_) {
            const Point at = reach_.Nearest({int16_t(fixed_round(y)), int16_t(fixed_round(x))});
            host.get_picture_pixel_by_type(target_, plane_, &pixel, at.h, at.v);
        } else {
            reach_.MoveInto(x, y);
            if (keeps_clear_ && plane_ == kPixelDatabase)
                return PaintBetween(x - 0x8000, y - 0x8000);
            host.get_picture_pixel_interpolated(target_, plane_, &pixel, x, y);
        }
        return pixel;
    }

    uint32_t Pulled(uint32_t pixel, int h, int v, int32_t weight, uint8_t mask) const
    {
        uint32_t sample = Sample(h, v, weight);
        if (plane_ == kDepthDatabase)
            return sample;
        if (keeps_clear_)
            sample = PaintFrom(sample, pixel);
        const uint32_t strength = uint32_t(by_grain_ ? state_.opacity.x258 : state_.opacity.x257);
        if (strength) {
            const uint32_t amount = by_grain_ ? strength * uint32_t(weight) / 256 : strength * mask;
            sample =
                blend_pixels(sample, state_.current_color, uint16_t(std::min(amount, 0xFFFFu))) | (sample & 0xFF000000);
        }
        const uint32_t kept = state_.transparency_mode ? 0 : 0xFF000000;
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
                const Point at = reach_.Nearest({int16_t(first.v + down), int16_t(first.h + across)});
                const uint32_t pixel = target_->pixels->GetPixel(at.v, at.h);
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

    const DabMask& mask_;
    const Rect dab_, inside_;
    picture_record* const target_;
    const BrushStateRec& state_;
    const PictureDatabaseType plane_;
    const bool by_grain_, whole_pixels_, keeps_clear_;
    const int32_t largest_weight_;
    const CanvasReach reach_;
    Fixed pull_x_, pull_y_; // for a weight of 1
};

void drop(const DabMask* mask, Point where, picture_record* target, BrushStateRec* state, PictureDatabaseType plane)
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

void store_dab_drop(const DabMask* mask, Point where, const Fixed*, picture_record* target, BrushStateRec* state)
{
    drop(mask, where, target, state, kPixelDatabase);
}

void store_level_drop(const DabMask* mask, Point where, const Fixed*, picture_record* target, BrushStateRec* state)
{
    drop(mask, where, target, state, kDepthDatabase);
}

} // namespace bristlon
