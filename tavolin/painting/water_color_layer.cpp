#include "tavolin/painting/water_color_layer.h"

#include "bristlon/host/functions.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/events.h"
#include "riplib/picture_database.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/materials/paper_grain.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/packed_density.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/undo_steps.h"

#include <bit>
#include <cmath>
#include <optional>

namespace
{

constexpr uint16_t diffuse_opcode = 324;
constexpr uint32_t clear_white = 0xFFFFFFFF;

PackedDensity part_of(const PackedDensity& whole, float part)
{
    const auto share = [part](uint32_t density) { return uint32_t(std::lround(float(density) * part)); };
    PackedDensity taken;
    taken.red = share(whole.red);
    taken.green = share(whole.green);
    taken.blue = share(whole.blue);
    return taken;
}

// What evaporates of the water, and the part of its pigment that stays on the paper there.
float lost_water(const WaterFlow& way, float water, uint8_t grain, float& settling)
{
    if (water < way.evaporation_threshold) {
        settling = 1;
        return water;
    }
    const float lost = way.evaporation_threshold + (water - way.evaporation_threshold) * way.dry_rate;
    settling = lost / water;
    if (settling < 1)
        settling = std::clamp(settling * ((grain / 255.0f - 1) * way.grain_soak_in + 1), 0.0f, 1.0f);
    return lost;
}

struct FlowRows {
    explicit FlowRows(int count) : water(count), deposit(count), pigment(count) {}

    std::vector<uint32_t> water, deposit, pigment;
};

// Dries one pixel; true while it is wet.
bool dry_pixel(const WaterFlow& way, uint8_t grain, uint32_t& water_word, uint32_t& deposit_word,
               uint32_t& pigment_word)
{
    const float water = std::bit_cast<float>(water_word);
    if (!(water > 0))
        return false;
    PackedDensity deposit(deposit_word), pigment(pigment_word);
    if (way.pickup > 0) {
        const PackedDensity lifted = part_of(deposit, way.pickup);
        deposit = deposit - lifted;
        pigment = pigment + lifted;
    }
    float settling = 0;
    const float lost = lost_water(way, water, grain, settling);
    if (settling > 0) {
        const PackedDensity settled = part_of(pigment, settling);
        pigment = pigment - settled;
        deposit = deposit + settled;
    }
    deposit_word = deposit.Word();
    pigment_word = pigment.Word();
    const float left = std::max(water - lost, 0.0f);
    water_word = std::bit_cast<uint32_t>(left);
    return left > 0;
}

void unite(water_color_layer::Wetness& wet, const Rect& area)
{
    if (is_empty_rect(area))
        return;
    wet.area = wet.is_dry ? area : united_rects(wet.area, area);
    wet.is_dry = false;
}

} // namespace

water_color_layer::water_color_layer() : flow(current_variant())
{
    type = CruiserType::WaterColor;
    composite_method = 1;
    opacity = 0xFFFF;
}

void water_color_layer::SetPlainImageMode(bool plain)
{
    type = plain ? CruiserType::Image : CruiserType::WaterColor;
    for (const picture_database* database : {&wet_plane, &depth_plane, &digital_wet_plane})
        if (database_ref_get(*database))
            (*database)->SetValid(!plain);
}

void water_color_layer::DatabasesGrew(int dh, int dv)
{
    if (!wet.is_dry)
        wet.area = common_rect(moved_rect(wet.area, dh, dv), Whole());
}

void water_color_layer::CopyMedium(const layer& source, int dh, int dv)
{
    const auto& original = static_cast<const water_color_layer&>(source);
    wet = original.wet;
    DatabasesGrew(dh, dv);
    flow = original.flow;
    delay_step = original.delay_step;
    last_paint_ticks = original.last_paint_ticks;
}

void water_color_layer::TakeWayOf(const BrushVariant& brush)
{
    flow = WaterFlow(brush);
    delay_step = brush.delayed_diffuse;
}

void water_color_layer::AddWetArea(const Rect& area)
{
    unite(wet, common_rect(area, Whole()));
}

void water_color_layer::FindWetArea()
{
    wet = {};
    std::vector<uint32_t> row(width);
    for (int16_t v = 0; v < height; ++v) {
        Water()->pb_get(v, 0, width, row.data());
        const auto is_wet = [](uint32_t water) { return std::bit_cast<float>(water) > 0; };
        const auto first = std::ranges::find_if(row, is_wet);
        if (first == row.end())
            continue;
        const auto last = std::find_if(row.rbegin(), row.rend(), is_wet).base();
        unite(wet, {v, int16_t(first - row.begin()), int16_t(v + 1), int16_t(last - row.begin())});
    }
}

void water_color_layer::KeepFlowForUndo(const Rect& area)
{
    const Rect inside = common_rect(area, Whole());
    const UndoTwins twins = undo_twins_of(*this);
    keep_tiles_for_undo(Pigment(), twins.wet, inside);
    keep_tiles_for_undo(Deposit(), twins.depth, inside);
    keep_tiles_for_undo(Water(), twins.second, inside);
}

std::vector<uint8_t> water_color_layer::GrainRow(int v, int left, int count) const
{
    std::vector<uint8_t> grain(count, 255);
    get_document_grain_run(v + origin_v, left + origin_h, count, grain.data());
    return grain;
}

void water_color_layer::RenderDensity(const Rect* rendered, bool touch)
{
    const Rect area = common_rect(rendered ? *rendered : moved_rect(bounds, -origin_h, -origin_v), Whole());
    if (is_empty_rect(area))
        return;
    if (touch)
        keep_tiles_for_undo(pixels, undo_twins_of(*this).pixels, area);
    const uint8_t* const channel = getDensityTable();
    const int count = rect_width(area);
    std::vector<uint32_t> deposit(count), pigment(count);
    for (int v = area.top; v < area.bottom; ++v) {
        Deposit()->pb_get(v, area.left, count, deposit.data());
        Pigment()->pb_get(v, area.left, count, pigment.data());
        for (int i = 0; i < count; ++i) {
            const PackedDensity all = PackedDensity(deposit[i]) + PackedDensity(pigment[i]);
            const uint32_t colour =
                uint32_t(channel[all.red]) << 16 | uint32_t(channel[all.green]) << 8 | channel[all.blue];
            deposit[i] = colour == 0xFFFFFF ? clear_white : colour;
        }
        pixels->pb_put(v, area.left, count, deposit.data());
    }
}

void water_color_layer::Evaporate()
{
    const Rect area = common_rect(wet.area, Whole());
    KeepFlowForUndo(area);
    const int count = std::max(rect_width(area), 0);
    Wetness left_wet;
    ThreadErrors errors;
#pragma omp parallel
    {
        std::optional<FlowRows> rows;
        errors.Try([&] { rows.emplace(count); });
        Wetness found;
#pragma omp for schedule(static)
        for (int v = area.top; v < area.bottom; ++v)
            errors.Try([&] {
                Water()->pb_get(v, area.left, count, rows->water.data());
                if (std::ranges::none_of(rows->water, [](uint32_t water) { return std::bit_cast<float>(water) > 0; }))
                    return;
                Deposit()->pb_get(v, area.left, count, rows->deposit.data());
                Pigment()->pb_get(v, area.left, count, rows->pigment.data());
                const std::vector<uint8_t> grain = GrainRow(v, area.left, count);
                int first = count, last = -1;
                for (int i = 0; i < count; ++i) {
                    if (!dry_pixel(flow, grain[i], rows->water[i], rows->deposit[i], rows->pigment[i]))
                        continue;
                    first = std::min(first, i);
                    last = i;
                }
                Pigment()->pb_put(v, area.left, count, rows->pigment.data());
                Deposit()->pb_put(v, area.left, count, rows->deposit.data());
                Water()->pb_put(v, area.left, count, rows->water.data());
                if (last >= 0)
                    unite(found,
                          {int16_t(v), int16_t(area.left + first), int16_t(v + 1), int16_t(area.left + last + 1)});
            });
#pragma omp critical(left_wet)
        if (!found.is_dry)
            unite(left_wet, found.area);
    }
    errors.Rethrow();
    wet = left_wet;
}

bool water_color_layer::DiffuseStep(Rect& changed)
{
    changed = {};
    if (wet.is_dry)
        return false;
    record_script_opcode(diffuse_opcode);
    changed = wet.area;
    Evaporate();
    if (!wet.is_dry) {
        flow_over_paper(*this);
        changed = united_rects(changed, wet.area);
    }
    return true;
}

bool make_water_color_databases(water_color_layer& made)
{
    const auto make = [&made](picture_database& database, tile_data_type type) {
        return new_database_ref(database, &made, made.width, made.height, 0, type);
    };
    return make(made.wet_plane, tile_data_floats) && make(made.depth_plane, tile_data_packed_colour) &&
           make(made.digital_wet_plane, tile_data_packed_colour);
}

water_color_layer* as_water_color(cruiser* object)
{
    return dynamic_cast<water_color_layer*>(object);
}
