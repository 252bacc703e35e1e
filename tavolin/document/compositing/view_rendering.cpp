#include "tavolin/document/compositing/view_rendering.h"

#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/impasto_runs.h"
#include "tavolin/document/compositing/view_overlays.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/upcalls/document_looks.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <vector>

namespace
{

// Two buffers of this size, 8 MB each: the colours of a band, and the tracing that is mixed into them.
constexpr int buffer_pixels = 0x200000;

uint32_t* view_buffer()
{
    static const std::unique_ptr<uint32_t[]> buffer(new (std::nothrow) uint32_t[buffer_pixels]);
    return buffer.get();
}

uint32_t* second_view_buffer()
{
    static const std::unique_ptr<uint32_t[]> buffer(new (std::nothrow) uint32_t[buffer_pixels]);
    return buffer.get();
}

// Cuts a rectangle into bands that fit a buffer, from the top down.
template <class Draw>
void for_each_band(const Rect& area, Draw&& draw)
{
    const int rows = std::min(rect_height(area), buffer_pixels / rect_width(area));
    for (int top = area.top; top < area.bottom; top += rows)
        draw(Rect{int16_t(top), area.left, int16_t(std::min<int>(top + rows, area.bottom)), area.right});
}

// What shows through as tracing paper, or null. Frames of a movie have each other instead.
picture* traced_picture(const canvas& document)
{
    if (document.frame_of || !tracing_paper_shown(&document))
        return nullptr;
    picture* const source = clone_points().clone_source;
    const bool is_source_image = source->flags & cruiser_flag::clone_source; // perhaps another document's
    return document.clone_document && is_source_image ? document.clone_document : source;
}

// A mask that is being edited shows all over the document, wherever its layer ends.
bool edits_larger_mask(const canvas& document)
{
    const cruiser* current = document.current_layer;
    return current && current->layer_mask && current->layer_mask->shown &&
           current_item_is_layer_mask(current, &document) &&
           mask_channel_get_bounds(*current->layer_mask) != current->bounds;
}

void mix_tracing(uint32_t* pixels, const uint32_t* traced, size_t count, float opacity)
{
    const int weight = int(std::lround(opacity * 256));
    const auto mixed = [weight](uint32_t view, uint32_t trace, int shift) {
        const int a = view >> shift & 0xFF, b = trace >> shift & 0xFF;
        return uint32_t((a * (256 - weight) + b * weight + 128) >> 8) << shift;
    };
    if (weight == 128) {
        for (size_t i = 0; i < count; ++i)
            pixels[i] = (pixels[i] >> 1 & 0x7F7F7F7F) + (traced[i] >> 1 & 0x7F7F7F7F);
        return;
    }
    for (size_t i = 0; i < count; ++i)
        pixels[i] = mixed(pixels[i], traced[i], 16) | mixed(pixels[i], traced[i], 8) | mixed(pixels[i], traced[i], 0);
}

void draw_band(canvas& document, const Rect& area, RgnHandle update_region, std::vector<Rect>* coarse_parts)
{
    ViewBand band;
    band.target = {view_buffer(), area};
    band.mapping = &document.view_state.mapping;
    band.zoom = document.view_state.zoom;
    band.update_region = update_region;
    band.coarse_parts = coarse_parts;
    picture* const traced = traced_picture(document);
    const bool is_lit = !traced && !mask_shown_alone(document) && shows_relief(document);
    const std::vector<RaisedLayer> raised = is_lit ? raised_layers(document) : std::vector<RaisedLayer>();
    band.relief = is_lit ? &raised : nullptr;
    composite_color_pass(document, band);

    if (traced) {
        ViewBand tracing = band;
        tracing.target.pixels = second_view_buffer();
        tracing.alone = true;
        composite_color_pass(*traced, tracing);
        mix_tracing(band.target.pixels, tracing.target.pixels, size_t(rect_width(area)) * rect_height(area),
                    get_tracing_paper_opacity());
    }
}

void refresh_before_drawing(canvas& document)
{
    if (tracing_paper_on() && document.clone_document_stale)
        document.BuildCloneDocument();
}

enum class Care { AsTimeAllows, Full };

void show_band(DocumentView& view, const Rect& band, RgnHandle update_region, Care care = Care::AsTimeAllows)
{
    canvas& document = *view.GetPicture();
    std::vector<Rect> coarse;
    draw_band(document, band, update_region, care == Care::Full || !view.RefinesAtRest() ? nullptr : &coarse);
    if (!coarse.empty())
        view.RefineAtRest(coarse);
    translate_for_screen(document, {view_buffer(), size_t(rect_width(band)) * rect_height(band)});
    draw_view_overlays(document, view_buffer(), band);
    view.ShowPixels(band, view_buffer());
}

// Everything that a change touches: pixels around it in part, and relief also lights the pixels to the right and below.
Rect window_area(const canvas& document, const Rect* picture_rect)
{
    const Rect& content = document.view_state.content_rect;
    if (!picture_rect)
        return content;
    Rect changed = *picture_rect;
    if (shows_relief(document)) {
        changed.bottom = to_short(changed.bottom + 1);
        changed.right = to_short(changed.right + 1);
    }
    return common_rect(widened_rect(document.PictureToWindowRect(changed), 1), content);
}

} // namespace

bool render_window_rects(DocumentView* view, std::span<const Rect> areas)
{
    canvas& document = *view->GetPicture();
    if (!view_buffer() || !second_view_buffer())
        return true;
    refresh_before_drawing(document);
    refresh_plugin_layers(&document, document.Whole());
    for (const Rect& wanted : areas) {
        const Rect area = common_rect(wanted, document.view_state.content_rect);
        if (!is_empty_rect(area))
            for_each_band(area, [&](const Rect& band) { show_band(*view, band, nullptr); });
    }
    view->DrawMarks();
    return false;
}

bool render_view_rect(DocumentView* view, const Rect* picture_rect, RgnHandle update_region)
{
    canvas& document = *view->GetPicture();
    if (!view_buffer() || !second_view_buffer())
        return false;
    refresh_before_drawing(document);

    const Rect whole = document.Whole();
    if (picture_rect && edits_larger_mask(document))
        picture_rect = &whole;
    refresh_plugin_layers(&document, picture_rect ? *picture_rect : whole);

    const Rect area = window_area(document, picture_rect);
    if (!is_empty_rect(area))
        for_each_band(area, [&](const Rect& band) { show_band(*view, band, update_region); });
    view->DrawMarks();
    return false;
}

void refine_view(DocumentView& view, const Rect& picture_rect)
{
    canvas& document = *view.GetPicture();
    const Rect area = window_area(document, &picture_rect);
    if (is_empty_rect(area) || !view_buffer() || !second_view_buffer())
        return;
    refresh_before_drawing(document);
    refresh_plugin_layers(&document, picture_rect);
    for_each_band(area, [&](const Rect& band) { show_band(view, band, nullptr, Care::Full); });
    view.DrawMarks();
}

bool canvas_render_rect(canvas* document, const Rect* picture_rect, RgnHandle update_region)
{
    return document && document->view && render_view_rect(document->view, picture_rect, update_region);
}

void invalidate_picture_rect(PictureRecord* target, const Rect* rect)
{
    auto& document = static_cast<canvas&>(*target);
    const Rect area = rect ? *rect : document.Whole();
    update_plugin_layers_rect(&document, nullptr, &area, false, true);
    invalidate_in_view(document, area);
}

void invalidate_in_view(canvas& document, const Rect& area)
{
    constexpr int marks_around = 4; // pixels of the window
    if (document.view)
        document.view->InvalidateWindowRect(widened_rect(document.PictureToWindowRect(area), marks_around));
}
