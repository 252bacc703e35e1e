#include "tavolin/effects/focus/zoom_blur.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/vectors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/picture_wrap.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/focus/colour_sum.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr SettingsCommand record = {"zoom_blur", 258};
constexpr int16_t interface_texts = 400, progress_title = 5;
constexpr Fixed one = 0x10000;

std::vector<ScriptSetting> settings_of(ZoomBlur& zoom)
{
    return {double_setting("amount", zoom.amount, {0, 1}), short_setting("in", zoom.inwards, {0, 1}),
            fixed_setting("cen_x", zoom.centre_h, {}, "%1.4f"), fixed_setting("cen_y", zoom.centre_v, {}, "%1.4f")};
}

void use_middle(ZoomBlur& zoom, const Rect& whole, Point origin)
{
    if (zoom.centre_h != ZoomBlur::not_set || zoom.centre_v != ZoomBlur::not_set)
        return;
    zoom.centre_h = (rect_width(whole) / 2 + origin.h) * one;
    zoom.centre_v = (rect_height(whole) / 2 + origin.v) * one;
}

// Around what a layer shows, its pixels have a margin, and end with whole tiles.
void use_middle_of_paint(ZoomBlur& zoom, const EffectTarget& target)
{
    const picture& pixels = target.Pixels();
    if (target.HasColours() && &pixels != &target.Document())
        use_middle(zoom, pixels.bounds, {pixels.bounds.top, pixels.bounds.left});
    else
        use_middle(zoom, target.Whole(), target.Origin());
}

struct Place {
    float v, h;
};

// Colours come from a stretch of the line that leads through the centre and the pixel: from `near` to `far` times the
// pixel's distance.
struct Rays {
    Place centre; // in the changed picture
    float near = 1, far = 1;

    Rays(ZoomBlur zoom, const Rect& whole, Point origin)
    {
        use_middle(zoom, whole, origin);
        centre = {float(zoom.centre_v) / one - float(origin.v), float(zoom.centre_h) / one - float(origin.h)};
        const auto rest = float(1 - std::clamp(zoom.amount, 0.0, 1.0));
        if (zoom.inwards)
            near = rest;
        else
            far = rest < 0.1f ? 10 : 1 / rest;
    }

    Place At(float v, float h, float factor) const
    {
        return {centre.v + (v - centre.v) * factor, centre.h + (h - centre.h) * factor};
    }

    // Of an area after a change of its size, and of the area itself.
    Rect Scaled(const Rect& area, float factor) const
    {
        const auto first = [](float place) {
            return to_short(int(std::floor(std::clamp(place, -32000.0f, 32000.0f))));
        };
        const auto end = [](float place) { return to_short(int(std::ceil(std::clamp(place, -32000.0f, 32000.0f)))); };
        const Place corner = At(area.top, area.left, factor), opposite = At(area.bottom, area.right, factor);
        return united_rects(area, {first(corner.v), first(corner.h), end(opposite.v), end(opposite.h)});
    }
};

// A copy of pixels, for colours between them; beyond its edge they repeat.
struct Source {
    explicit Source(const EffectCopy& copy)
        : pixels(copy.Row(copy.Bounds().top)),
          top(float(copy.Bounds().top) + 0.5f),
          left(float(copy.Bounds().left) + 0.5f),
          last_v(float(rect_height(copy.Bounds()) - 1)),
          last_h(float(copy.Width() - 1)),
          stride(copy.Width())
    {
    }

    const uint32_t* const pixels;
    const float top, left, last_v, last_h;
    const int stride;
};

// The mean of `count` places on a line, whose first one lies at `start`.
ColourSum sum_of_line(const Source& source, const Place& start, const Place& step, int count)
{
    float blue = 0, green = 0, red = 0, opacity = 0;
    const uint32_t* const pixels = source.pixels;
    const float first_v = start.v - source.top, first_h = start.h - source.left;
    const float last_v = source.last_v, last_h = source.last_h;
    const int stride = source.stride;
#pragma omp simd reduction(+ : blue, green, red, opacity)
    for (int i = 0; i < count; ++i) {
        const float v = std::min(std::max(first_v + float(i) * step.v, 0.0f), last_v);
        const float h = std::min(std::max(first_h + float(i) * step.h, 0.0f), last_h);
        const int row = int(v), column = int(h), place = row * stride + column;
        const float below = v - float(row), right = h - float(column);
        const int next_row = below > 0 ? place + stride : place;
        const auto add = [&](int at, float part) {
            const auto pixel = int32_t(pixels[at]);
            const float weight = part * float(255 - (pixel >> 24 & 0xFF));
            blue += weight * float(pixel & 0xFF);
            green += weight * float(pixel >> 8 & 0xFF);
            red += weight * float(pixel >> 16 & 0xFF);
            opacity += weight;
        };
        add(place, (1 - below) * (1 - right));
        add(place + 1, (1 - below) * right);
        add(next_row, below * (1 - right));
        add(next_row + 1, below * right);
    }
    return {blue, green, red, opacity};
}

[[FOR_WIDE_VECTORS]] void blur_row(const EffectRow& row, const Source& source, const Rays& rays)
{
    constexpr int least_samples = 2, most_samples = 120;
    for (size_t i = 0; i < row.pixels.size(); ++i) {
        const auto v = float(row.v), h = float(row.h + int(i));
        const Place start = rays.At(v, h, rays.near), end = rays.At(v, h, rays.far);
        const Place way = {end.v - start.v, end.h - start.h};
        const float length = std::sqrt(way.v * way.v + way.h * way.h);
        const int count = std::clamp(int(length + 0.5f), least_samples, most_samples);
        const Place step = {way.v / float(count), way.h / float(count)};
        row.pixels[i] = sum_of_line(source, start, step, count).Mean(255 * float(count));
    }
}

bool blur(EffectSurface& surface, const Rays& rays)
{
    const Rect& area = surface.Area();
    const EffectCopy copy(surface,
                          with_margin(united_rects(rays.Scaled(area, rays.near), rays.Scaled(area, rays.far)), 1));
    const Source source(copy);
    return make_rows(surface, [&](const EffectRow& row) { blur_row(row, source, rays); });
}

// A centre stays with what it was placed on. A picture may come to lie where an ended one was, but hardly with the
// same size and position.
struct PlaceOfTarget {
    const canvas* document;
    const picture* pixels;
    Rect whole;
    Point origin;

    explicit PlaceOfTarget(const EffectTarget& target)
        : document(&target.Document()), pixels(&target.Pixels()), whole(target.Whole()), origin(target.Origin())
    {
    }
    friend bool operator==(const PlaceOfTarget&, const PlaceOfTarget&) = default;
};

// Every pixel that can receive colour, in a pattern also from the other tiles.
Rect spread_of(const ZoomBlur& zoom, const EffectTarget& target)
{
    const Rays rays(zoom, target.Whole(), target.Origin());
    if (rays.near < 0.001f || repeats_as_pattern(target.Document()))
        return target.Whole();
    return united_rects(rays.Scaled(target.Area(), 1 / rays.near), rays.Scaled(target.Area(), 1 / rays.far));
}

void run_zoom_blur(ZoomBlur zoom)
{
    zoom.inwards = zoom.inwards != 0;
    if (run_effect({record.opcode, progress_title, interface_texts}, blur_by_zoom(zoom),
                   [&zoom](const EffectTarget& target) { return spread_of(zoom, target); }))
        record_settings(record, settings_of(zoom));
}

bool zoom_blur_script(const ScriptCall& call)
{
    ZoomBlur zoom;
    return run_settings_command(call, record, zoom_blur_script, settings_of(zoom), [&] {
        if (zoom.centre_h != ZoomBlur::not_set || zoom.centre_v != ZoomBlur::not_set) {
            TNxPoint centre = {zoom.centre_h, zoom.centre_v};
            rect_mapping_map_fixed_point(playback_mapping(call), centre);
            zoom.centre_h = centre.x;
            zoom.centre_v = centre.y;
        }
        run_zoom_blur(zoom);
    });
}

const ScriptCommands commands = {zoom_blur_script};

} // namespace

EffectWork blur_by_zoom(const ZoomBlur& zoom)
{
    return [&zoom](EffectSurface& surface) {
        const Rays rays(zoom, surface.Whole(), surface.Origin());
        return with_surroundings([&rays](EffectSurface& seen) { return blur(seen, rays); })(surface);
    };
}

void zoom_blur_command()
{
    constexpr int16_t dialog_id = 401, amount_title = 4, placing_cursor = 2;
    constexpr int seen_spread = 100;
    enum Item : int16_t { kPreview = 3, kAmount = 4, kInwards = 5 };

    static ZoomBlur last;
    static std::optional<PlaceOfTarget> last_place;
    ZoomBlur zoom = last;
    Fixed amount = to_fixed(zoom.amount);
    EffectDialog dialog(dialog_id, blur_by_zoom(zoom));
    if (!dialog.IsReady())
        return;
    const PlaceOfTarget place(*dialog.Target());
    if (last_place != place)
        zoom.centre_h = zoom.centre_v = ZoomBlur::not_set;
    use_middle_of_paint(zoom, *dialog.Target());
    dialog.AddPreview(kPreview, seen_spread);
    dialog.AddSlider(kAmount, {0, one, one / 100}, amount, slider_text_percent, amount_title, interface_texts);
    dialog.AddCheckBox(kInwards, zoom.inwards);
    dialog.AddPicturePlaces(placing_cursor, [&zoom](Point place) {
        zoom.centre_h = place.h * one;
        zoom.centre_v = place.v * one;
    });
    dialog.changed = [&] { zoom.amount = double(amount) / one; };
    if (!dialog.Run())
        return;
    last = zoom;
    last_place = place;
    run_zoom_blur(zoom);
}
