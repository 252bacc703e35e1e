#include "tavolin/effects/esoterica/blobs.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/geometry/plane_point.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/pixels/resampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/pixel_sampler.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/copies_in_scripts.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace
{

constexpr SettingsCommand record = {"blobs", 60};
constexpr int16_t progress_title = 216;
constexpr double smallest = 0.1, largest = 1000;
constexpr int16_t most = 30000;

enum Filling : int16_t { kClipboard = 1, kCurrentColour = 2, kCloneSource = 3 }; // of menu 2

struct Settings {
    int16_t count = 40;
    float least_size = 50, most_size = 70; // diameters in pixels
    int16_t samples = 4;                   // across and down, of pixels at edges
    int16_t filling = kCurrentColour;
    int32_t seed = 0; // 0: another one each time
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {short_setting("n", settings.count, {1, most}),
            single_setting("min_size", settings.least_size, {0.0999, largest}, "%10.5f"),
            single_setting("max_size", settings.most_size, {0.0999, largest}, "%10.5f"),
            short_setting("subsample", settings.samples, {1, most}),
            short_setting("method", settings.filling, {1, 3}).MayBeMissing(),
            long_setting("seed", settings.seed).MayBeMissing()};
}

struct Diameters {
    double least, greatest;
};

// Scripts may hold any sizes.
Diameters diameters_of(const Settings& settings)
{
    const double least = std::clamp<double>(settings.least_size, smallest, largest);
    return {least, std::max(least, std::clamp<double>(settings.most_size, smallest, largest))};
}

// --- What blobs show

// A document as it looks.
class PictureToShow : public EffectSurface
{
public:
    PictureToShow(picture& shown, const Rect& area) : EffectSurface(nullptr, area, area, {0, 0}), m_shown(shown) {}

    void Read(int v, int h, std::span<uint32_t> pixels) const override
    {
        if (!m_shown.is_canvas)
            return read_layer_row(&m_shown, v, h, int(pixels.size()), pixels.data());
        composite_row(static_cast<canvas*>(&m_shown), v, h, int(pixels.size()), pixels.data());
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return pixel & 0xFFFFFF; });
    }
    void Write(int, int, std::span<uint32_t>) override {}
    bool Progress(float) override { return true; }
    bool IsPreview() const override { return false; }

private:
    picture& m_shown;
};

// No larger than a blob of that size shows it, or thin lines would lie between the places that are looked at.
EffectCopy reduced_copy(const PictureToShow& shown, double size)
{
    const Rect& area = shown.Area();
    const int height = rect_height(area), width = rect_width(area), most = int(std::ceil(size));
    const int rows = std::min(height, most), columns = std::min(width, most);
    EffectCopy copy(shown, {area.top, area.left, int16_t(area.top + rows), int16_t(area.left + columns)});
    int from = area.top, to = area.top;
    const auto read = [&](uint32_t* row) { shown.Read(from++, area.left, std::span(row, size_t(width))); };
    const auto write = [&](const uint32_t* row) {
        std::copy_n(row, columns, copy.Row(to++));
        return true;
    };
    resample_rows({height, width, rows, columns, RowFormat::Paint}, read, write);
    return copy;
}

std::optional<EffectCopy> picture_in_blobs(const Settings& settings)
{
    const int16_t filling = settings.filling;
    const double size = diameters_of(settings).greatest;
    if (filling == kClipboard) {
        auto* const copied = get_clipboard_contents().item;
        if (!copied || !is_plain_image(*copied))
            return {};
        const OwnedCruiser<layer> shown = unmasked_copy(static_cast<layer&>(*copied));
        const Rect area =
            shown ? common_rect(moved_rect(shown->bounds, -shown->origin_h, -shown->origin_v), shown->Whole()) : Rect{};
        if (!is_empty_rect(area))
            return reduced_copy(PictureToShow(*shown, area), size);
    }
    if (picture* const source = clone_points().clone_source; filling == kCloneSource && source)
        return reduced_copy(PictureToShow(*source, source->Whole()), size);
    return {};
}

// --- Where they are. Places are those of the surface; a pixel covers the places up to the next one.

struct Blob {
    double x, y, radius;
};

std::vector<Blob> scatter_blobs(const Settings& settings, const Rect& area)
{
    const Diameters diameters = diameters_of(settings);
    const RepeatableRandomNumbers repeatable;
    random_seed(settings.seed);
    std::vector<Blob> blobs(size_t(std::clamp(settings.count, int16_t(1), most)));
    for (Blob& blob : blobs) {
        blob.x = area.left + rect_width(area) * random_real();
        blob.y = area.top + rect_height(area) * random_real();
        blob.radius = (diameters.least + (diameters.greatest - diameters.least) * random_real()) / 2;
    }
    return blobs;
}

struct Found {
    int blob;         // -1: the picture
    PlanePoint place; // of the picture, or within the blob from 0 to 1
};

// Places go their ways side by side, since each step of one waits for the step before.
struct PlacesAtOnce {
    static constexpr int count = 16;
    double x[count] = {}, y[count] = {};
    double blob[count]; // where it ended, or -1

    // Later blobs push aside what earlier ones did.
    void Push(const std::vector<Blob>& blobs)
    {
        std::ranges::fill(blob, -1.0);
        for (size_t i = 0; i < blobs.size(); ++i) {
            PushBy(blobs[i], double(i));
            if (i % 16 == 0 && std::ranges::all_of(blob, [](double ended) { return ended >= 0; }))
                return;
        }
    }

private:
    void PushBy(const Blob& pushing, double number)
    {
        const double inside = pushing.radius * pushing.radius;
        for (int k = 0; k < count; ++k) {
            const double across = x[k] - pushing.x, down = y[k] - pushing.y;
            const double squared = across * across + down * down;
            const double part = (squared - inside) / squared, nearer = squared > 0 ? part : 0;
            const bool ended = blob[k] >= 0, ends = squared < inside;
            x[k] = ended | ends ? x[k] : pushing.x + across * nearer;
            y[k] = ended | ends ? y[k] : pushing.y + down * nearer;
            blob[k] = ends & !ended ? number : blob[k];
        }
    }
};

std::vector<Found> blob_map(const std::vector<Blob>& blobs, std::span<const PlanePoint> places)
{
    std::vector<Found> found;
    for (size_t first = 0; first < places.size(); first += PlacesAtOnce::count) {
        const auto some = places.subspan(first, std::min<size_t>(PlacesAtOnce::count, places.size() - first));
        PlacesAtOnce moving;
        std::ranges::transform(some, moving.x, &PlanePoint::x);
        std::ranges::transform(some, moving.y, &PlanePoint::y);
        moving.Push(blobs);
        for (size_t k = 0; k < some.size(); ++k) {
            const PlanePoint place = {moving.x[k], moving.y[k]};
            if (moving.blob[k] < 0) {
                found.push_back({-1, place});
                continue;
            }
            const Blob& blob = blobs[size_t(moving.blob[k])];
            found.push_back(
                {int(moving.blob[k]),
                 {0.5 + (place.x - blob.x) / (2 * blob.radius), 0.5 + (place.y - blob.y) / (2 * blob.radius)}});
        }
    }
    return found;
}

class BlobPainter
{
public:
    BlobPainter(const EffectSurface& surface, const Settings& settings)
        : m_area(surface.Area()),
          m_blobs(scatter_blobs(settings, m_area)),
          m_copy(surface, 0),
          m_shown(picture_in_blobs(settings)),
          m_colour(current_colors().main.rgb & 0xFFFFFF),
          m_samples(std::clamp<int>(settings.samples, 1, enough_samples))
    {
    }

    void Paint(EffectSurface& surface, const Rect& tile) const
    {
        const int width = rect_width(tile);
        std::vector<Found> above = FoundInRow(tile.top - 1, tile), here;
        std::vector<uint32_t> pixels(static_cast<size_t>(width));
        for (int v = tile.top; v < tile.bottom; ++v) {
            here = FoundInRow(v, tile);
            for (int i = 0; i < width; ++i) {
                const size_t at = size_t(i) + 1; // a column stands before the tile, and one behind it
                const int blob = here[at].blob;
                const bool at_edge = blob != here[at - 1].blob || blob != above[at].blob || blob != above[at + 1].blob;
                const uint32_t before = m_copy.At(v, tile.left + i);
                const uint32_t made = at_edge && m_samples > 1 ? Mean(v, tile.left + i) : ColourOf(here[at], true);
                const bool has_colour = made >> 24 != 0xFF;
                pixels[size_t(i)] = has_colour ? (before & 0xFF000000) | (made & 0xFFFFFF) : before;
            }
            surface.Write(v, tile.left, pixels);
            above.swap(here);
        }
    }

private:
    static constexpr int enough_samples = 32; // more of them change no pixel

    // Beyond the area there is no edge to be seen.
    std::vector<Found> FoundInRow(int v, const Rect& tile) const
    {
        std::vector<PlanePoint> places;
        for (int h = tile.left - 1; h <= tile.right; ++h)
            places.push_back(
                {std::clamp<int>(h, m_area.left, m_area.right - 1) + 0.5, std::max<int>(v, m_area.top) + 0.5});
        return blob_map(m_blobs, places);
    }

    uint32_t ColourOf(const Found& found, bool smooth) const
    {
        if (found.blob >= 0 && !m_shown)
            return m_colour;
        const EffectCopy& from = found.blob < 0 ? m_copy : *m_shown;
        const Rect& whole = from.Bounds();
        const double h = found.blob < 0 ? found.place.x : whole.left + found.place.x * rect_width(whole);
        const double v = found.blob < 0 ? found.place.y : whole.top + found.place.y * rect_height(whole);
        return smooth ? PixelSampler(from).Between(h, v) : PixelSampler(from).Nearest(h, v);
    }

    uint32_t Mean(int v, int h) const
    {
        std::vector<PlanePoint> places;
        for (int j = 0; j < m_samples; ++j)
            for (int i = 0; i < m_samples; ++i)
                places.push_back({h + (i + 0.5) / m_samples, v + (j + 0.5) / m_samples});
        PixelMean mean;
        for (const Found& found : blob_map(m_blobs, places))
            mean.Add(ColourOf(found, false));
        return mean.Colour();
    }

    const Rect m_area;
    const std::vector<Blob> m_blobs;
    const EffectCopy m_copy;
    const std::optional<EffectCopy> m_shown; // nothing: the colour
    const uint32_t m_colour;
    const int m_samples;
};

EffectWork drop_blobs(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const BlobPainter painter(surface, settings);
        return change_tiles(surface, [&](const Rect& tile) { painter.Paint(surface, tile); });
    };
}

int32_t new_seed()
{
    random_real();
    return random_state();
}

Settings& last_settings()
{
    static Settings last;
    return last;
}

void run_blobs(Settings settings)
{
    if (settings.seed == 0)
        settings.seed = new_seed();
    if (!picture_in_blobs(settings))
        settings.filling = kCurrentColour;
    last_settings() = settings;
    if (!run_effect({record.opcode, progress_title}, drop_blobs(settings)))
        return;
    if (settings.filling == kClipboard)
        carry_copy(current_document());
    record_settings(record, settings_of(settings));
}

bool blobs_script(const ScriptCall& call)
{
    Settings settings;
    settings.filling = kClipboard; // as older records mean it
    return run_settings_command(call, record, blobs_script, settings_of(settings), [&] { run_blobs(settings); });
}

const ScriptCommands commands = {blobs_script};

// --- The dialog

enum Item : int16_t { kCount = 3, kLeastSize = 4, kMostSize = 5, kSamples = 6, kFilling = 17, kSeed = 18 };

constexpr int16_t whole_text = 32767;

Handle edit_item(DialogPtr dialog, int16_t item)
{
    Handle text = nullptr;
    GetDialogItem(dialog, item, nullptr, &text, nullptr);
    return text;
}

bool read_size(DialogPtr dialog, int16_t item, float& size)
{
    double typed = 0;
    if (!get_item_real_checked(edit_item(dialog, item), typed, smallest, largest, true)) {
        SelectDialogItemText(dialog, item, 0, whole_text);
        return false;
    }
    size = float(typed);
    return true;
}

bool read_settings(DialogPtr dialog, Settings& settings)
{
    constexpr int16_t out_of_range = 13;
    if (!read_size(dialog, kLeastSize, settings.least_size) || !read_size(dialog, kMostSize, settings.most_size))
        return false;
    if (settings.most_size < settings.least_size) {
        show_alert_message(out_of_range);
        SelectDialogItemText(dialog, kMostSize, 0, whole_text);
        return false;
    }
    if (!get_item_long(edit_item(dialog, kSeed), &settings.seed, 0, INT32_MAX)) {
        SelectDialogItemText(dialog, kSeed, 0, whole_text);
        return false;
    }
    constexpr int32_t usual_seed = 0x1234567;
    if (settings.seed == 0)
        settings.seed = usual_seed;
    return true;
}

std::string size_text(float size)
{
    char text[40];
    std::snprintf(text, sizeof text, "%.1f", double(size));
    return text;
}

bool blobs_dialog(Settings& settings)
{
    constexpr int16_t dialog_id = 86, menu = 2;
    EffectDialog dialog(dialog_id, nullptr);
    if (!dialog.IsReady())
        return false;
    dialog.AddNumber(kCount, settings.count, 1, most);
    dialog.AddNumber(kSamples, settings.samples, 1, most);
    dialog.AddPopup(kFilling, menu, settings.filling);
    dialog.SetItemText(kLeastSize, PascalName(size_text(settings.least_size)).text);
    dialog.SetItemText(kMostSize, PascalName(size_text(settings.most_size)).text);
    dialog.SetItemText(kSeed, PascalName(std::to_string(settings.seed)).text);
    dialog.accepting = [&] { return read_settings(dialog.Dialog(), settings); };
    SelectDialogItemText(dialog.Dialog(), kCount, 0, whole_text);
    return dialog.Run();
}

} // namespace

void blobs_command()
{
    Settings settings = last_settings();
    settings.seed = new_seed();
    if (blobs_dialog(settings))
        run_blobs(settings);
}
