#include "tavolin/painting/colour_pickup.h"

#include "bristlon/host/canvas_reach.h"
#include "bristlon/host/functions.h"
#include "bristlon/store/well.h"
#include "platform/renderer/density_tables.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"

#include <algorithm>

namespace
{

constexpr Fixed smallest_cross = 0x18000;

// Adds paint as densities, as paint mixes. `amount`: from 0 to `full`.
class PaintMean
{
public:
    explicit PaintMean(int full) : m_full(full) {}

    void Add(uint32_t pixel, int amount)
    {
        for (int i = 0; i < 3; ++i)
            m_sums[i] += getAbsorptionTable()[pixel >> (8 * i) & 0xFF] * amount;
        m_amount += amount;
        ++m_count;
    }
    int Count() const { return m_count; }

    // The top byte tells how much is missing.
    uint32_t Get() const
    {
        if (m_amount == 0)
            return 0xFF000000;
        uint32_t pixel = uint32_t(255 - 255 * m_amount / (m_full * m_count)) << 24;
        for (int i = 0; i < 3; ++i) {
            const int density = (m_sums[i] + (m_amount + 1) / 2) / m_amount;
            pixel |= getDensityTable()[std::clamp(density, 0, density_table_size - 1)] << (8 * i);
        }
        return pixel;
    }

private:
    const int m_full;
    int32_t m_sums[3] = {};
    int m_amount = 0, m_count = 0;
};

// What the current stroke paints on, as a brush that takes up paint sees it.
class PaintTargetColours
{
public:
    PaintTargetColours(picture& source, int index)
        : m_source(source),
          m_index(index),
          m_stroke(stroke_state()),
          m_brush(engine_state().brush_state),
          m_is_target(&source == m_stroke.PictureForEngine()),
          m_sees_clear(m_is_target && index == kPixelDatabase && (smears_layer() || meets_clear_pixels())),
          m_origin{paint_target_origin_v(&source), paint_target_origin_h(&source)},
          m_reach(source, m_stroke.stroke_document, m_origin)
    {
    }

    uint32_t At(int x, int y) const
    {
        if (PaintsMask())
            return MaskValue(x, y) * 0x010101;
        if (m_is_target) {
            const Point met = m_reach.Nearest({int16_t(y), int16_t(x)});
            x = met.h;
            y = met.v;
        }
        const uint32_t pixel = picture_get_database_pixel(&m_source, m_index, x, y);
        if (m_index != kPixelDatabase || !m_is_target || m_sees_clear)
            return pixel;
        if (m_brush.pick_up_on_layer)
            return pixel >> 24 ? WithLayersBelow(pixel, x, y) : pixel;
        return m_brush.transparency_mode ? pixel_over_white(pixel) : pixel & 0xFFFFFF;
    }

    void AddTo(PaintMean& mean, int x, int y) const
    {
        const uint32_t pixel = At(x, y);
        mean.Add(pixel, m_sees_clear ? int(255 - (pixel >> 24)) : 1);
    }
    PaintMean NewMean() const { return PaintMean(m_sees_clear ? 255 : 1); }

    // Whether the selection lets the brush reach a pixel.
    bool IsWithinSelection(int x, int y) const
    {
        const canvas* document = m_stroke.stroke_document;
        if (!m_is_target || !document || !document->path_mode)
            return true;
        const bool is_layer = m_stroke.paint_picture != document;
        const uint32_t value =
            picture_get_pixel(document, x + (is_layer ? m_origin.h : 0), y + (is_layer ? m_origin.v : 0));
        return value >> 24 != (document->path_mode_alt ? 0xFFu : 0);
    }

private:
    bool PaintsMask() const
    {
        const channel_item* edited = m_stroke.edit_channel;
        return edited && edited->channel && edited->kind >= ChannelKind::DocumentChannel;
    }

    uint32_t MaskValue(int x, int y) const
    {
        wrap_or_clamp_pixel_position(x, y, m_source);
        return m_stroke.edit_channel->channel->database->GetMaskPixel(y, x) >> 24;
    }

    uint32_t WithLayersBelow(uint32_t pixel, int x, int y) const
    {
        uint32_t below = get_composited_pixel_below(m_stroke.stroke_document, &m_source, x + m_source.origin_h,
                                                    y + m_source.origin_v);
        combine_layer_pixel(&m_source, &below, &pixel);
        return below & 0xFFFFFF;
    }

    picture& m_source;
    const int m_index;
    const StrokeState& m_stroke;
    const BrushStateRec& m_brush;
    const bool m_is_target;
    const bool m_sees_clear; // pixels count by how much paint there is
    const Point m_origin;    // of the source's pixels, or those of its painted mask, in the document
    const bristlon::CanvasReach m_reach;
};

} // namespace

uint32_t sample_paint_target_color(picture* source, int index, int x, int y, Fixed radius)
{
    constexpr uint32_t no_paint = 0xFF000000;
    const PaintTargetColours colours(*source, index);
    const bool reached = colours.IsWithinSelection(x, y);
    // A brush without any paint of its own would come back empty, and wet paint has no top byte to tell it.
    const bool takes_any = smears_layer() || index != kPixelDatabase;
    if (radius < smallest_cross)
        return reached || takes_any ? colours.At(x, y) : no_paint;
    const int arm = (radius / 2 + 0x8000) >> 16;
    PaintMean mean = colours.NewMean();
    for (const auto& [h, v] : {std::pair(x - arm, y), {x + arm, y}, {x, y - arm}, {x, y + arm}})
        if (colours.IsWithinSelection(h, v))
            colours.AddTo(mean, h, v);
    if (reached || (mean.Count() == 0 && takes_any))
        colours.AddTo(mean, x, y);
    return mean.Get();
}
