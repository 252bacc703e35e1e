#include "tavolin/layers/wet/water_color_layer.h"

#include "bristlon/host/functions.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/events.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/undo_steps.h"

#include <array>
#include <bit>
#include <climits>
#include <cmath>
#include <utility>

namespace
{

constexpr uint16_t diffuse_opcode = 324;
constexpr uint32_t clear_white = 0xFFFFFFFF;

PackedDensity part_of(const PackedDensity& whole, float part, const DensityLot& lot)
{
    const uint32_t share = rounded(part * 65536);
    PackedDensity taken;
    taken.red = lot.Part(whole.red, share);
    taken.green = lot.Part(whole.green, share);
    taken.blue = lot.Part(whole.blue, share);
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

// Dries one pixel; true while it is wet.
bool dry_pixel(const WaterFlow& way, uint8_t grain, uint32_t& water_word, uint32_t& deposit_word,
               uint32_t& pigment_word)
{
    const float water = std::bit_cast<float>(water_word);
    if (!(water > 0))
        return false;
    PackedDensity deposit(deposit_word), pigment(pigment_word);
    const DensityLot lot(water_word);
    if (way.pickup > 0) {
        const PackedDensity lifted = part_of(deposit, way.pickup, lot);
        deposit = deposit - lifted;
        pigment = pigment + lifted;
    }
    float settling = 0;
    const float lost = lost_water(way, water, grain, settling);
    if (settling > 0) {
        const PackedDensity settled = part_of(pigment, settling, lot);
        pigment = pigment - settled;
        deposit = deposit + settled;
    }
    deposit_word = deposit.Word();
    pigment_word = pigment.Word();
    const float left = std::max(water - lost, 0.0f);
    water_word = std::bit_cast<uint32_t>(left);
    return left > 0;
}

// One pixel of a tile stands for all of it.
Rect place_of_tile(int column, int row)
{
    const int h = column * tile_size, v = row * tile_size;
    return {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + 1)};
}

constexpr int rows_worth_a_team = 64; // a sample in a palette has fewer, and takes many steps

template <class Visit>
void on_rows(const RowBand& band, const Visit& visit)
{
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16) if (band.bottom - band.top >= rows_worth_a_team)
    for (int v = band.top; v < band.bottom; ++v)
        errors.Try([&] { visit(v); });
    errors.Rethrow();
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
    composite_method = dye_method;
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
    lacked_room_at = original.lacked_room_at;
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
    for (const UndoTwins& twins : {undo_twins_of(*this), redo_twins_of(*this)}) {
        keep_tiles_for_undo(Pigment(), twins.wet, inside);
        keep_tiles_for_undo(Deposit(), twins.depth, inside);
        keep_tiles_for_undo(Water(), twins.second, inside);
    }
}

void water_color_layer::KeepFlowForUndo(const RowBlocks& area)
{
    for_tiles_below(area, Whole(), [this](int column, int row) { KeepFlowForUndo(place_of_tile(column, row)); });
}

std::vector<uint8_t> water_color_layer::GrainRow(int v, int left, int count) const
{
    std::vector<uint8_t> grain(count);
    ReadGrain(v, left, count, grain.data());
    return grain;
}

void water_color_layer::ReadGrain(int v, int left, int count, uint8_t* grain) const
{
    std::fill_n(grain, count, 255);
    get_document_grain_run(v + origin_v, left + origin_h, count, grain);
}

void water_color_layer::RenderDensity(const Rect* rendered, bool touch)
{
    const Rect area = common_rect(rendered ? *rendered : moved_rect(bounds, -origin_h, -origin_v), Whole());
    if (is_empty_rect(area))
        return;
    if (touch)
        KeepPixelsForUndo(area);
    ThreadErrors errors;
#pragma omp parallel for schedule(static) if (area.bottom - area.top >= rows_worth_a_team)
    for (int v = area.top; v < area.bottom; ++v)
        errors.Try([&] { RenderRun(v, area.left, area.right); });
    errors.Rethrow();
}

void water_color_layer::KeepPixelsForUndo(const Rect& area)
{
    for (const UndoTwins& twins : {undo_twins_of(*this), redo_twins_of(*this)})
        keep_tiles_for_undo(pixels, twins.pixels, area);
}

void water_color_layer::KeepPixelsForUndo(const RowBlocks& area)
{
    for_tiles_below(area, Whole(), [this](int column, int row) { KeepPixelsForUndo(place_of_tile(column, row)); });
}

void water_color_layer::RenderStep(bool touch)
{
    const RowBlocks changed = std::exchange(m_changed_in_step, {});
    if (touch)
        KeepPixelsForUndo(changed);
    for (RowBand band(common_rect(changed.area(), Whole()), RowBand::all); band.Next();)
        RenderRows(changed, band);
}

void water_color_layer::RenderRows(const RowBlocks& rendered, const RowBand& band)
{
    on_rows(band, [&](int v) {
        rendered.ForRuns(v, [&](int left, int right) { RenderRun(v, std::max(left, 0), std::min<int>(right, width)); });
    });
}

void water_color_layer::RenderRun(int v, int left, int right)
{
    if (left >= right)
        return;
    const uint8_t* const channel = getDensityTable();
    const auto count = size_t(right - left);
    std::vector<uint32_t> deposit(count), pigment(count);
    Deposit()->pb_get(v, left, int(count), deposit.data());
    Pigment()->pb_get(v, left, int(count), pigment.data());
    for (size_t i = 0; i < count; ++i) {
        const PackedDensity all = PackedDensity(deposit[i]) + PackedDensity(pigment[i]);
        const uint32_t colour =
            uint32_t(channel[all.red]) << 16 | uint32_t(channel[all.green]) << 8 | channel[all.blue];
        deposit[i] = colour == 0xFFFFFF ? clear_white : colour;
    }
    pixels->pb_put(v, left, int(count), deposit.data());
}

void water_color_layer::FindWater(RowBlocks& found, const RowBand& band) const
{
    const Rect area = found.area();
    on_rows(band, [&](int v) {
        std::array<uint32_t, RowBlocks::length> water;
        for (int left = area.left, end; left < area.right; left = end) {
            end = std::min<int>((left / RowBlocks::length + 1) * RowBlocks::length, area.right);
            Water()->pb_get(v, left, end - left, water.data());
            if (std::any_of(water.begin(), water.begin() + (end - left),
                            [](uint32_t word) { return std::bit_cast<float>(word) > 0; }))
                found.Mark(v, left, end);
        }
    });
}

// Evaporation, row by row, and what it leaves wet.
class water_color_layer::Drying
{
public:
    Drying(water_color_layer& layer, const RowBlocks& water)
        : m_layer(layer),
          m_water(water),
          m_left_wet(size_t(std::max<int>(rect_height(water.area()), 0)), {INT_MAX, INT_MIN})
    {
    }

    void Evaporate(const RowBand& band)
    {
        on_rows(band, [this](int v) {
            m_water.ForRuns(v, [&](int left, int right) { EvaporateRun(v, left, size_t(right - left)); });
        });
    }

    Wetness LeftWet() const
    {
        Wetness wet;
        for (int v = m_water.area().top; v < m_water.area().bottom; ++v)
            if (const auto [first, end] = m_left_wet[size_t(v - m_water.area().top)]; first < end)
                unite(wet, {int16_t(v), int16_t(first), int16_t(v + 1), int16_t(end)});
        return wet;
    }

private:
    void EvaporateRun(int v, int left, size_t count)
    {
        auto& [first, end] = m_left_wet[size_t(v - m_water.area().top)];
        std::vector<uint32_t> wetness(count), deposit(count), pigment(count);
        m_layer.Water()->pb_get(v, left, int(count), wetness.data());
        m_layer.Deposit()->pb_get(v, left, int(count), deposit.data());
        m_layer.Pigment()->pb_get(v, left, int(count), pigment.data());
        const std::vector<uint8_t> grain = m_layer.GrainRow(v, left, int(count));
        for (size_t i = 0; i < count; ++i) {
            if (!dry_pixel(m_layer.flow, grain[i], wetness[i], deposit[i], pigment[i]))
                continue;
            first = std::min(first, left + int(i));
            end = left + int(i) + 1;
        }
        m_layer.Pigment()->pb_put(v, left, int(count), pigment.data());
        m_layer.Deposit()->pb_put(v, left, int(count), deposit.data());
        m_layer.Water()->pb_put(v, left, int(count), wetness.data());
    }

    water_color_layer& m_layer;
    const RowBlocks& m_water;
    std::vector<std::pair<int, int>> m_left_wet; // columns of each row
};

PartedWork water_color_layer::StepInParts(const RowBlocks& water, int64_t pixels_at_once)
{
    Rect changed = wet.area;
    KeepFlowForUndo(water);
    Drying drying(*this, water);
    for (RowBand band(water.area(), pixels_at_once); band.Next();) {
        drying.Evaporate(band);
        co_yield PartDone();
    }
    const size_t chances = wet.chances;
    wet = drying.LeftWet();
    wet.chances = chances;
    RowBlocks flowed;
    if (!wet.is_dry) {
        RowBlocks still_wet(wet.area);
        still_wet.MarkAround(water, 0);
        PartedWork flowing = flow_over_paper(*this, still_wet, pixels_at_once, flowed);
        while (flowing.DoPart())
            co_yield PartDone();
        changed = united_rects(changed, wet.area);
    }
    m_changed_in_step = RowBlocks(changed);
    m_changed_in_step.MarkAround(water, 0);
    m_changed_in_step.MarkAround(flowed, 0);
}

bool water_color_layer::DiffuseStep(Rect& changed)
{
    changed = {};
    if (wet.is_dry)
        return false;
    record_script_opcode(diffuse_opcode);
    RowBlocks water(common_rect(wet.area, Whole()));
    for (RowBand band(water.area(), RowBand::all); band.Next();)
        FindWater(water, band);
    StepInParts(water, RowBand::all).Finish();
    changed = m_changed_in_step.area();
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

layer* new_water_color_layer(canvas* document, const Rect* area)
{
    if (!document)
        document = current_document();
    if (!document)
        return nullptr;
    const BusyCursor busy;
    const Rect covered = area ? *area : document->bounds;
    auto* const made = new (std::nothrow) water_color_layer;
    if (made && init_layer_for_rect(made, *document, covered, clear_white)) {
        if (make_water_color_databases(*made))
            return made;
        release_cruiser(made);
    }
    show_alert_message(message_out_of_memory);
    return nullptr;
}
