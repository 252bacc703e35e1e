#include "tavolin/effects/mosaic/mosaic_rendering.h"

#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/undo/document_change.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace
{

constexpr int16_t messages = 1;

int coverage_of(uint16_t samples) // 0 to 255
{
    return std::min(samples * 256 / samples_of_pixel, 255);
}

uint32_t tile_over_grout(uint32_t tile, uint32_t grout, int coverage)
{
    return change_colors(grout, tile,
                         [coverage](int32_t under, int32_t over) { return under + (over - under) * coverage / 255; });
}

void fill_with_grout(canvas& document, const Rect& area)
{
    const std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)), grout_colour_of(document));
    for (int v = area.top; v < area.bottom; ++v)
        document.pixels->pb_put_nomask(v, area.left, int(row.size()), row.data());
}

void mosaic_render_tile(canvas& document, const MosaicTile& tile, const Rect& area)
{
    const uint32_t grout = grout_colour_of(document);
    std::vector<uint32_t> row;
    cover_pixels(tile.shape.Points(), common_rect(area, pixels_around(tile.shape.Bounds())),
                 [&](int v, int left, std::span<const uint16_t> samples) {
                     row.resize(samples.size());
                     document.pixels->pb_get(v, left, int(row.size()), row.data());
                     for (size_t i = 0; i < row.size(); ++i)
                         if (samples[i])
                             row[i] = tile_over_grout(tile.colour, grout, coverage_of(samples[i]));
                     document.pixels->pb_put_nomask(v, left, int(row.size()), row.data());
                 });
}

template <class Use>
void use_tiles_in(const Mosaic& mosaic, const Rect& area, const Use& use)
{
    const TNxRect bounds = {area.left * 65536, area.top * 65536, area.right * 65536, area.bottom * 65536};
    for (const OwnedTile& tile : mosaic.Tiles())
        if (!tile->is_edge && bounds_meet(tile->shape.Bounds(), bounds))
            use(*tile);
}

class TileProgress
{
public:
    TileProgress(int16_t title, const Mosaic& mosaic)
        : m_progress(indexed_text(messages, title)), m_steps(mosaic.Tiles().size())
    {
    }

    void Step() { progress_update(float(++m_done) / float(m_steps), false); }

private:
    const BusyCursor m_busy;
    const ProgressScope m_progress;
    const size_t m_steps;
    size_t m_done = 0;
};

// How many samples of each pixel tiles cover, row by row.
std::vector<int> covered_samples(const Mosaic& mosaic, const Rect& area)
{
    const auto width = size_t(rect_width(area));
    std::vector<int> covered(width * size_t(rect_height(area)));
    use_tiles_in(mosaic, area, [&](const MosaicTile& tile) {
        cover_pixels(tile.shape.Points(), area, [&](int v, int left, std::span<const uint16_t> samples) {
            const size_t start = size_t(v - area.top) * width + size_t(left - area.left);
            for (size_t i = 0; i < samples.size(); ++i)
                covered[start + i] += samples[i];
        });
    });
    return covered;
}

// Most pixels between tiles that they cover least are pure grout. Nothing: there are none.
std::optional<uint32_t> colour_between_tiles(const canvas& document)
{
    constexpr size_t enough_tiles = 200;
    const Mosaic& mosaic = mosaic_of(document);
    const auto area_around = [whole = document.Whole()](const OwnedTile& tile) {
        return common_rect(pixels_around(tile->outline.Bounds()), whole);
    };
    const auto is_seen = [&](const OwnedTile& tile) { return !is_empty_rect(area_around(tile)); };
    std::map<uint32_t, int> seen;
    int least = samples_of_pixel - 1; // that tiles cover of the pixels that were seen
    for (const OwnedTile& tile : mosaic.Tiles() | std::views::filter(is_seen) | std::views::take(enough_tiles)) {
        const Rect area = area_around(tile);
        const std::vector<int> covered = covered_samples(mosaic, area);
        cover_pixels(tile->outline.Points(), area, [&](int v, int left, std::span<const uint16_t> samples) {
            const int* const covered_here = &covered[size_t((v - area.top) * rect_width(area) + left - area.left)];
            for (size_t i = 0; i < samples.size(); ++i) {
                if (!samples[i] || covered_here[i] > least)
                    continue;
                if (covered_here[i] < least)
                    seen.clear();
                least = covered_here[i];
                ++seen[document.pixels->GetPixel(v, left + int(i)) & 0xFFFFFF];
            }
        });
    }
    if (seen.empty())
        return {};
    return std::ranges::max_element(seen, {}, [](const auto& colour) { return colour.second; })->first;
}

} // namespace

uint32_t grout_colour_of(canvas& document)
{
    constexpr uint32_t usual = 0xA0A0A0;
    std::optional<uint32_t>& colour = mosaic_of(document).grout_colour;
    if (!colour)
        colour = colour_between_tiles(document).value_or(usual);
    return *colour;
}

void render_tile(canvas& document, const MosaicTile& tile)
{
    const Rect area = common_rect(pixels_around(tile.shape.Bounds()), document.Whole());
    if (is_empty_rect(area))
        return;
    mosaic_render_tile(document, tile, area);
    document.RefreshViewRect(area);
}

void mosaic_render_rect(canvas& document, const Rect& wanted)
{
    const Rect area = common_rect(wanted, document.Whole());
    if (is_empty_rect(area))
        return;
    fill_with_grout(document, area);
    use_tiles_in(mosaic_of(document), area, [&](const MosaicTile& tile) { mosaic_render_tile(document, tile, area); });
    document.RefreshViewRect(area);
}

void render_whole_mosaic(canvas& document)
{
    constexpr int16_t title = 469;
    const Rect area = document.Whole();
    {
        TileProgress progress(title, mosaic_of(document));
        fill_with_grout(document, area);
        use_tiles_in(mosaic_of(document), area, [&](const MosaicTile& tile) {
            mosaic_render_tile(document, tile, area);
            progress.Step();
        });
    }
    document.RefreshViewRect(area);
}

void paint_grout(canvas& document)
{
    fill_with_grout(document, document.Whole());
    document.RefreshViewRect(document.Whole());
}

bool render_tiles_into_mask(canvas& document, int16_t opcode)
{
    constexpr int16_t interface_texts = 400, channel_name = 100, title = 470, no_channel = 591;
    DocumentChange change(document);
    const channel_item* const item =
        add_alpha_channel(document, TNxStringUTF8(indexed_text(interface_texts, channel_name)), opcode);
    if (!item) {
        show_alert_message(no_channel);
        return false;
    }
    {
        TileProgress progress(title, mosaic_of(document));
        const MaskValues mask(document, item);
        const Rect area = document.Whole();
        std::vector<uint8_t> row;
        use_tiles_in(mosaic_of(document), area, [&](const MosaicTile& tile) {
            cover_pixels(tile.shape.Points(), common_rect(area, pixels_around(tile.shape.Bounds())),
                         [&](int v, int left, std::span<const uint16_t> samples) {
                             row.resize(samples.size());
                             mask.Read(v, left, int(row.size()), row.data());
                             for (size_t i = 0; i < row.size(); ++i)
                                 row[i] = uint8_t(row[i] + (255 - row[i]) * coverage_of(samples[i]) / 255);
                             mask.Write(v, left, int(row.size()), row.data());
                         });
            progress.Step();
        });
    }
    change.Finish();
    return true;
}
