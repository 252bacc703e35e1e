#include "bristlon/dynamic/canvas_color.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "bristlon/store/selected_area.h"
#include "bristlon/store/well.h"
#include "riplib/picture_database.h"

namespace bristlon
{

namespace
{

uint32_t on_white(uint32_t pixel)
{
    const OverWhite seen = split_pixel_over_white(pixel);
    return pack_pixel(0, seen.red, seen.green, seen.blue);
}

uint32_t grey(uint32_t value)
{
    return value * 0x010101;
}

const picture_database* edited_mask(const CBrush& brush)
{
    const channel_item* node = brush.node;
    const bool edits = node && node->kind >= ChannelKind::DocumentChannel && node->channel;
    return edits ? &node->channel->database : nullptr;
}

// The pixels' own top bytes are what the brush changes.
bool edits_top_bytes(const CBrush& brush)
{
    return brush.node && brush.node->kind == ChannelKind::LayerTransparency;
}

// A point of the target in its document.
void move_to_document(Fixed& x, Fixed& y)
{
    const Point origin = painted_origin();
    x = fixed_sum(x, origin.h * 65536);
    y = fixed_sum(y, origin.v * 65536);
}

} // namespace

uint32_t seen_on_target(const CBrush& brush, uint32_t pixel, int h, int v)
{
    const BrushStateRec& state = brush_state();
    if (state.pick_up_on_layer && pixel >> 24) {
        uint32_t below = host.get_composited_pixel_below(
            brush.source, brush.target, int16_t(h + brush.target->origin_h), int16_t(v + brush.target->origin_v));
        host.composite_layer_pixel(brush.target, &below, &pixel);
        return below & 0xFFFFFF;
    }
    return state.transparency_mode ? on_white(pixel) : pixel & 0xFFFFFF;
}

uint32_t target_color_at(const CBrush& brush, Fixed x, Fixed y, uint32_t own)
{
    const bool on_layer = brush.target != brush.source;
    CanvasReach(*brush.target, brush.source, painted_origin()).MoveInto(x, y);
    if (const picture_database* mask = edited_mask(brush))
        return grey((*mask)->GetMaskPixel(y >> 16, x >> 16) >> 24);
    if (smears_layer())
        return brush.target->pixels->GetPixel(y >> 16, x >> 16);
    const bool is_water = brush.target->type == CruiserType::WaterColor; // the same everywhere: its paint is no colour
    if (variant().resat != 0 && !is_water && !is_in_reach(x >> 16, y >> 16))
        return own;

    uint32_t pixel;
    if (edits_top_bytes(brush) || !on_layer)
        pixel = host.sample_image_pixel(brush.target, x, y);
    else // clear neighbours have no colour
        host.get_picture_pixel_interpolated(brush.target, kPixelDatabase, &pixel, x, y);
    if (edits_top_bytes(brush))
        return grey(pixel >> 24);
    if (meets_clear_pixels())
        return taken_up(own, pixel);
    const BrushStateRec& state = brush_state();
    if (state.pick_up_on_layer && pixel >> 24) {
        move_to_document(x, y);
        uint32_t below = host.sample_composited_below_bilinear(brush.source, brush.target, x, y);
        host.composite_layer_pixel(brush.target, &below, &pixel);
        return below & 0xFFFFFF;
    }
    return state.transparency_mode ? on_white(pixel) : pixel & 0xFFFFFF;
}

uint32_t paint_at(const CBrush& brush, int h, int v)
{
    constexpr uint32_t full = 0xFF000000;
    const PictureRecord& target = *brush.target;
    if (h < 0 || v < 0 || h >= target.width || v >= target.height)
        return 0;
    if (const picture_database* mask = edited_mask(brush))
        return full | grey((*mask)->GetMaskPixel(v, h) >> 24);
    const uint32_t pixel = target.pixels->GetPixel(v, h);
    if (edits_top_bytes(brush))
        return full | grey(pixel >> 24);
    if (brush_state().pick_up_on_layer)
        return full | seen_on_target(brush, pixel, h, v);
    return brush.target == brush.source ? full | pixel : pixel ^ full;
}

uint32_t pick_up_color(const CBrush& brush, Fixed x, Fixed y, uint32_t own)
{
    if (takes_clone_color())
        return clone_pixel_at({int16_t(y >> 16), int16_t(x >> 16)});
    const float resat = variant().resat;
    if (resat == 1)
        return own;
    const uint32_t under = target_color_at(brush, x, y, own);
    return resat == 0 ? under : blend_pixels_f(under, own, resat);
}

bool takes_clone_color()
{
    return variant().clone_sample && context.clone_source();
}

uint32_t mapped_clone_color(float x, float y)
{
    PictureRecord* source = context.clone_source();
    Fixed here[2] = {to_fixed(x), to_fixed(y)}, there[2];
    move_to_document(here[0], here[1]);
    map_clone_fixed(here, there);
    return source->is_canvas ? host.sample_composited_bilinear(source, there[0], there[1])
                             : host.sample_image_bilinear(source, there[0], there[1]);
}

uint32_t sample_source_frame(float down, float across, float halvings, uint32_t fallback)
{
    const PictureRecord* source = context.clone_source();
    if (!(halvings > 0) || !source || !source->attachment || !source->attachment->HasLevels())
        return sample_source_image(down, across, fallback);
    constexpr Fixed middle = 0x8000; // of a pixel, from where reduced copies count
    return source->attachment->Sample(to_fixed(across * float(source->width)) - middle,
                                      to_fixed(down * float(source->height)) - middle, to_fixed(halvings), 0);
}

uint32_t sample_source_image(float down, float across, uint32_t fallback)
{
    PictureRecord* source = context.clone_source();
    if (!source)
        return fallback;
    const Fixed h = to_fixed(across * float(source->width)), v = to_fixed(down * float(source->height));
    return source->is_canvas ? host.sample_composited_bilinear(source, h, v)
                             : host.sample_picture_bicubic(source, h, v);
}

uint32_t vary_color(uint32_t color)
{
    const ColorVariabilityProc vary = *context.color_variability_proc_saved;
    if (!vary || !vary(BrushCMPMessage::IsActive, nullptr, nullptr))
        return color;
    if (!vary(BrushCMPMessage::WorksInHLS, nullptr, nullptr)) {
        vary(BrushCMPMessage::Vary, nullptr, &color);
        return color;
    }
    uint32_t hls = rgb_to_hls(color);
    vary(BrushCMPMessage::Vary, nullptr, &hls);
    return hls_to_rgb(hls);
}

uint32_t varied_own_color()
{
    uint32_t color = vary_color(*context.main_color);
    host.cmyk_preview_color(&color);
    return color;
}

} // namespace bristlon
