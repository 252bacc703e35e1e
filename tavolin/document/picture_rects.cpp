#include "tavolin/document/layers.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr int16_t filling_title = 47; // of the program's messages

constexpr uint32_t no_ink = 0xBF000000; // the float -0.5
constexpr uint32_t no_ink_colour = 0xFF000000;

struct PlaneFill {
    picture_database& plane;
    uint32_t value;
};

// What a filled area holds beside its colours.
std::vector<PlaneFill> other_planes(picture& target)
{
    std::vector<PlaneFill> fills;
    const auto add = [&fills](picture_database& plane, uint32_t value) {
        if (database_ref_is_valid(plane))
            fills.push_back({plane, value});
    };
    switch (target.type) {
    case CruiserType::WaterColor:
        add(target.depth_plane, 0);
        add(target.digital_wet_plane, 0);
        add(target.wet_plane, 0);
        break;
    case CruiserType::LiquidInk:
        add(target.depth_plane, no_ink);
        add(target.wet_plane, no_ink_colour);
        break;
    default:
        if (database_ref_is_valid(target.depth_plane))
            add(target.depth_plane, target.depth_plane->GetConstValue());
        add(target.digital_wet_plane, 0);
    }
    return fills;
}

// Moves the start of a copy inside both pictures, and shortens it.
void clip_run(int& from, int& to, int& count, int source_size, int destination_size)
{
    const int skipped = std::max({0, -from, -to});
    from += skipped;
    to += skipped;
    count = std::min({count - skipped, source_size - from, destination_size - to});
}

} // namespace

void fill_picture_rect(picture* target, const Rect& filled, uint32_t colour, bool whole_pixels, bool show_progress)
{
    const Rect area = common_rect(filled, target->Whole());
    if (is_empty_rect(area) || !database_ref_is_valid(target->pixels))
        return;
    set_cursor(cursor_busy);
    const int count = rect_width(area);
    std::vector<uint32_t> row(count);
    const std::vector<PlaneFill> others = other_planes(*target);
    std::optional<DocumentProgress> progress;
    if (show_progress)
        progress.emplace(filling_title, rect_height(area));
    for (int v = area.top; v < area.bottom; ++v) {
        std::ranges::fill(row, colour);
        if (whole_pixels)
            target->pixels->pb_put(v, area.left, count, row.data());
        else
            target->pixels->pb_put_nomask(v, area.left, count, row.data());
        for (const PlaneFill& other : others) {
            std::ranges::fill(row, other.value);
            other.plane->pb_put(v, area.left, count, row.data());
        }
        if (progress)
            progress->Advance();
    }
}

void copy_picture_rect(Rect area, int to_h, int to_v, uint32_t mask, picture* source, picture* destination)
{
    int from_h = area.left, from_v = area.top;
    int width = rect_width(area), height = rect_height(area);
    clip_run(from_h, to_h, width, source->width, destination->width);
    clip_run(from_v, to_v, height, source->height, destination->height);
    if (width <= 0 || height <= 0)
        return;

    std::vector<uint32_t> row(width), old(width);
    const bool upwards = source == destination && to_v > from_v;
    for (int step = 0; step < height; ++step) {
        const int v = upwards ? height - 1 - step : step;
        source->pixels->pb_get(from_v + v, from_h, width, row.data());
        if (mask != 0xFFFFFFFF) {
            destination->pixels->pb_get(to_v + v, to_h, width, old.data());
            for (int i = 0; i < width; ++i)
                row[i] = (old[i] & ~mask) | (row[i] & mask);
        }
        destination->pixels->pb_put(to_v + v, to_h, width, row.data());
    }
}
