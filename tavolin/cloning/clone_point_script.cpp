#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"

#include "bristlon/store/clone.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

// Where cloning goes on, as a recording begins. What follows may paint with points that were set before.

namespace
{

constexpr ScriptNumberField fields[] = {
    {"count", ScriptNumber::Long, 0, max_clone_points},      {"set", ScriptNumber::Long, 0, max_clone_points},
    {"pending", ScriptNumber::Long, 0, max_clone_points},    {"base_h", ScriptNumber::Long, -32767, 32767},
    {"base_v", ScriptNumber::Long, -32767, 32767},           {"offset_h", ScriptNumber::Long, -32767, 32767},
    {"offset_v", ScriptNumber::Long, -32767, 32767},         {"source_1_h", ScriptNumber::Value, -32767, 32767},
    {"source_1_v", ScriptNumber::Value, -32767, 32767},      {"source_2_h", ScriptNumber::Value, -32767, 32767},
    {"source_2_v", ScriptNumber::Value, -32767, 32767},      {"source_3_h", ScriptNumber::Value, -32767, 32767},
    {"source_3_v", ScriptNumber::Value, -32767, 32767},      {"source_4_h", ScriptNumber::Value, -32767, 32767},
    {"source_4_v", ScriptNumber::Value, -32767, 32767},      {"destination_1_h", ScriptNumber::Value, -32767, 32767},
    {"destination_1_v", ScriptNumber::Value, -32767, 32767}, {"destination_2_h", ScriptNumber::Value, -32767, 32767},
    {"destination_2_v", ScriptNumber::Value, -32767, 32767}, {"destination_3_h", ScriptNumber::Value, -32767, 32767},
    {"destination_3_v", ScriptNumber::Value, -32767, 32767}, {"destination_4_h", ScriptNumber::Value, -32767, 32767},
    {"destination_4_v", ScriptNumber::Value, -32767, 32767},
};
constexpr NumberScriptCommand points_record = {"clone_points", 352, ScriptNeeds::Quiet, fields};

// In the order of the fields.
void visit(ClonePointState& points, const std::function<void(int16_t&)>& number,
           const std::function<void(double&, int16_t&)>& place)
{
    for (int16_t ClonePointState::*const each :
         {&ClonePointState::point_count, &ClonePointState::source_index, &ClonePointState::destinations_pending,
          &ClonePointState::base_offset_h, &ClonePointState::base_offset_v, &ClonePointState::offset_h,
          &ClonePointState::offset_v})
        number(points.*each);
    for (int i = 0; i < max_clone_points; ++i) {
        place(points.source_points[i][0], points.source_h[i]);
        place(points.source_points[i][1], points.source_v[i]);
    }
    for (int i = 0; i < max_clone_points; ++i) {
        place(points.destination_points[i][0], points.destination_h[i]);
        place(points.destination_points[i][1], points.destination_v[i]);
    }
}

void map_points(const RectMapping& mapping, double (&places)[max_clone_points][2],
                int16_t (&pixels_h)[max_clone_points], int16_t (&pixels_v)[max_clone_points])
{
    for (int i = 0; i < std::min<int>(clone_points().point_count, max_clone_points); ++i) {
        rect_mapping_map_double_point(mapping, places[i][0], places[i][1]);
        pixels_h[i] = to_short(int(std::lround(places[i][0])));
        pixels_v[i] = to_short(int(std::lround(places[i][1])));
    }
}

// The source has the size that it had, unless it is the picture itself.
void map_played_points(const RectMapping& mapping)
{
    ClonePointState& points = clone_points();
    map_points(mapping, points.destination_points, points.destination_h, points.destination_v);
    if (current_tool_kind() != ToolKind::RubberStamp && points.clone_source != current_document())
        return;
    map_points(mapping, points.source_points, points.source_h, points.source_v);
    for (int16_t* const offset : {&points.base_offset_h, &points.offset_h})
        *offset = rect_mapping_scale_width(mapping, *offset);
    for (int16_t* const offset : {&points.base_offset_v, &points.offset_v})
        *offset = rect_mapping_scale_height(mapping, *offset);
}

void play(const ScriptCall& call, ScriptNumbers told)
{
    PlayedNumbers next(fields, told);
    visit(
        clone_points(), [&](int16_t& number) { number = int16_t(next()); },
        [&](double& place, int16_t& pixel) {
            place = next();
            pixel = int16_t(std::lround(place));
        });
    if (const RectMapping& mapping = current_picture_mapping(call); mapping.active)
        map_played_points(mapping);
    refigure_clone_mapping();
    record_clone_points();
}

bool points_command(const ScriptCall& call)
{
    return run_number_script_command(call, points_record, points_command,
                                     [&call](ScriptNumbers told) { play(call, told); });
}

const ScriptCommands commands = {points_command};

} // namespace

void record_clone_points()
{
    if (!clone_points().clone_source)
        record_clone_source();
    std::vector<int32_t> told;
    visit(
        clone_points(), [&](int16_t& number) { told.push_back(number); },
        [&](double& place, int16_t&) { told.push_back(int32_t(std::lround(place * 65536))); });
    record_script_numbers(points_record, told);
}
