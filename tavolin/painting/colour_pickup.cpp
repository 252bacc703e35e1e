#include "tavolin/document/compositing/composited_pixels.h"

#include "bristlon/host/canvas_reach.h"
#include "bristlon/host/functions.h"
#include "bristlon/store/well.h"
#include "platform/renderer/density_tables.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/stroke_state.h"

#include <algorithm>

namespace
{

constexpr Fixed smallest_cross = 0x18000;

// Adds paint as densities, as paint mixes. `amount`: from 0 to `full`.
class PaintMean
{
public:
    explicit PaintMean(int full) : full_(full) {}

    void Add(uint32_t pixel, int amount)
    {
        for (int i = 0; i < 3; ++i)
            sums_[i] += getAbsorptionTable()[pixel >> (8 * i) & 0xFF] * amount;
        amount_ += amount;
        ++count_;
    }
    int Count() const { return count_; }

    // The top byte tells how much is missing.
    uint32_t Get() const
    {
        if (amount_ == 0)
            return 0xFF000000;
        uint32_t pixel = uint32_t(255 - 255 * amount_ / (full_ * count_)) << 24;
        for (int i = 0; i < 3; ++i) {
            const int density = (sums_[i] + (amount_ + 1) / 2) / amount_;
            pixel |= getDensityTable()[std::clamp(density, 0, density_table_size - 1)] << (8 * i);
        }
        return pixel;
    }

private:
    const int full_;
    int32_t sums_[3] = {};
    int amount_ = 0, count_ = 0;
};

// What the current stroke paints on, as a brush that takes up paint sees it.
class PaintTargetColours
{
public:
    PaintTargetColours(picture& source, int index)
        : source_(source),
          index_(index),
          stroke_(stroke_state()),
          brush_(engine_state().brush_state),
          is_target_(&source == stroke_.PictureForEngine()),
          sees_clear_(is_target_ && index == kPixelDatabase && (smears_layer() || meets_clear_pixels())),
          origin_{paint_target_origin_v(&source), paint_target_origin_h(&source)},
          reach_(source, stroke_.stroke_document, origin_)
    {
    }

    uint32_t At(int x, int y) const
    {
        if (PaintsMask())
            return MaskValue(x, y) * 0x010101;
        if (is_target_) {
            const Point met = reach_.Nearest({int16_t(y), int16_t(x)});
            x = met.h;
            y = met.v;
        }
        const uint32_t pixel = picture_get_database_pixel(&source_, index_, x, y);
        if (index_ != kPixelDatabase || !is_target_ || sees_clear_)
            return pixel;
        if (brush_.pick_up_on_layer)
            return pixel >> 24 ? WithLayersBelow(pixel, x, y) : pixel;
        return brush_.transparency_mode ? pixel_over_white(pixel) : pixel;
    }

    void AddTo(PaintMean& mean, int x, int y) const
    {
        const uint32_t pixel = At(x, y);
        mean.Add(pixel, sees_clear_ ? int(255 - (pixel >> 24)) : 1);
    }
    PaintMean NewMean() const { return PaintMean(sees_clear_ ? 255 : 1); }

    // Whether the selection lets the brush reach a pixel.
    bool IsWithinSelection(int x, int y) const
    {
        const canvas* document = stroke_.stroke_document;
        if (!is_target_ || !document || !document->path_mode)
            return true;
        const bool is_layer = stroke_.paint_picture != document;
        const uint32_t value =
            picture_get_pixel(document, x + (is_layer ? origin_.h : 0), y + (is_layer ? origin_.v : 0));
        return value >> 24 != (document->path_mode_alt ? 0xFFu : 0);
    }

private:
    bool PaintsMask() const
    {
        const channel_item* edited = stroke_.edit_channel;
        return edited && edited->channel && edited->kind >= ChannelKind::DocumentChannel;
    }

    uint32_t MaskValue(int x, int y) const
    {
        wrap_or_clamp_pixel_position(x, y, source_);
        return stroke_.edit_channel->channel->database->GetMaskPixel(y, x) >> 24;
    }

    uint32_t WithLayersBelow(uint32_t pixel, int x, int y) const
    {
        uint32_t below =
            get_composited_pixel_below(stroke_.stroke_document, &source_, x + source_.origin_h, y + source_.origin_v);
        combine_layer_pixel(&source_, &below, &pixel);
        return below;
    }

    picture& source_;
    const int index_;
    const StrokeState& stroke_;
    const BrushStateRec& brush_;
    const bool is_target_;
    const bool sees_clear_; // pixels count by how much paint there is
    const Point origin_;    // of the source's pixels, or those of its painted mask, in the document
    const bristlon::CanvasReach reach_;
};

} // namespace

uint32_t pixel_over_white(uint32_t pixel)
{
    const uint32_t opacity = 0xFFFF - (pixel >> 24) * 257;
    const auto channel = [&](int shift) {
        return (255 - (((255 - (pixel >> shift & 0xFF)) * opacity + 0x8000) >> 16)) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

uint32_t sample_paint_target_color(picture* source, int index, int x, int y, Fixed radius)
{
    const PaintTargetColours colours(*source, index);
    if (radius < smallest_cross)
        return colours.At(x, y);
    const int arm = (radius / 2 + 0x8000) >> 16;
    PaintMean mean = colours.NewMean();
    for (const auto& [h, v] : {std::pair(x - arm, y), {x + arm, y}, {x, y - arm}, {x, y + arm}})
        if (colours.IsWithinSelection(h, v))
            colours.AddTo(mean, h, v);
    if (mean.Count() == 0 || colours.IsWithinSelection(x, y))
        colours.AddTo(mean, x, y);
    return mean.Get();
}
