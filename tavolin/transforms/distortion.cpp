#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/scripts/rect_mapping.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/transforms/reshaping.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <memory>

// Layers in perspective, for scripts: the transform tool records its own command.

namespace
{

constexpr uint16_t distort_opcode = 43;
constexpr int32_t record_length = 418;
constexpr int16_t progress_title = 155;

// As it stands in the record.
struct Distortion {
    std::array<quad_point, 4> corners; // of the layer, clockwise from the top left one, in the document
    std::array<quad_point, 4> sides;   // their middles
    double derived[17] = {};           // follow from the corners
};

struct DistortRecord {
    Distortion distortion;
    Rect before = {};        // where the layer was
    int16_t oversampled = 0; // all are
};

// --- The command

double turn_at(quad_point a, quad_point b, quad_point c)
{
    return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
}

// Three corners in a line leave nothing to see, or all of it too large.
bool is_a_view(const std::array<quad_point, 4>& corners)
{
    constexpr double farthest = 32000;
    for (size_t i = 0; i < 4; ++i)
        if (!(std::abs(corners[i].x) <= farthest && std::abs(corners[i].y) <= farthest) ||
            turn_at(corners[i], corners[(i + 1) % 4], corners[(i + 2) % 4]) == 0)
            return false;
    return true;
}

void record_distort(DistortRecord record);

// Brings the record in line with the layer, which may lie elsewhere now. Null when there is nothing to see.
std::shared_ptr<const QuadMapping> view_of_layer(DistortRecord& record, const RectMapping& playback, const Rect& bounds)
{
    Distortion& distortion = record.distortion;
    Point before = {record.before.top, record.before.left};
    rect_mapping_map_corner(playback, before);
    const quad_point moved = {double(bounds.left - before.h), double(bounds.top - before.v)};
    for (quad_point& corner : distortion.corners) {
        rect_mapping_map_double_point(playback, corner.x, corner.y);
        corner = corner + moved;
    }
    if (!is_a_view(distortion.corners)) {
        show_alert_message(message_nothing_changed);
        return nullptr;
    }
    transform_quad quad = quad_init_from_rect(bounds);
    quad.corners = distortion.corners;
    quad.projected = true;
    const auto view = std::make_shared<const QuadMapping>(quad);
    record.before = bounds;
    for (size_t i = 0; i < 4; ++i)
        distortion.sides[i] = view->Map(quad_side_midpoint(quad_init_from_rect(bounds), int(i)));
    return view;
}

void distort_layer(DistortRecord record, const RectMapping& playback)
{
    canvas* const document = current_document();
    get_operation_target(document); // what floats on the layer becomes part of it
    if (!document->current_layer)
        return;
    const auto plan = [&]() -> QuadOfBounds {
        const auto view = view_of_layer(record, playback, get_layer_bounds(*document->current_layer));
        if (!view)
            return {};
        return [view](const Rect& part) {
            transform_quad pulled = quad_init_from_rect(part);
            pulled.projected = true;
            for (quad_point& corner : pulled.corners)
                corner = view->Map(corner);
            return pulled;
        };
    };
    if (reshape_selected_layers(*document, distort_opcode, progress_title, plan))
        record_distort(record);
}

// --- Its record

// In the order of the stream.
template <class Transfer>
bool transfer_record(DistortRecord& record, const Transfer& transfer)
{
    return transfer(&record.distortion, int32_t(sizeof record.distortion), ScriptValueType::Distortion) &&
           transfer(&record.before, int32_t(sizeof record.before), ScriptValueType::Shorts) &&
           transfer(&record.oversampled, int32_t(sizeof record.oversampled), ScriptValueType::Shorts);
}

void record_distort(DistortRecord record)
{
    record_script_header({distort_opcode, 0, record_length});
    transfer_record(record, [](const void* data, int32_t size, ScriptValueType type) {
        record_script_bytes(data, size, type);
        return true;
    });
}

struct PointLine {
    const char* keyword;
    std::array<quad_point, 4> Distortion::*points;
    const char* names[4];
};
constexpr PointLine point_lines[] = {{"quad1", &Distortion::corners, {"p0", "p1", "p2", "p3"}},
                                     {"quad2", &Distortion::sides, {"p01", "p12", "p23", "p30"}}};

bool parse_distortion(ScriptTextCursor& text, DistortRecord& record)
{
    constexpr int16_t farthest = 32767;
    const auto side = [&](const char* name, int16_t& value) {
        return text.ReadShort(name, value, -farthest, farthest);
    };
    Rect& rect = record.before;
    if (!side("top", rect.top) || !side("left", rect.left) || !side("bottom", rect.bottom) ||
        !side("right", rect.right))
        return false;
    record.oversampled = text.MatchKeyword("oversampled");
    for (const auto& [keyword, points, names] : point_lines) {
        if (!text.ExpectEnd() || !text.NextLineExpecting(keyword))
            return false;
        for (size_t i = 0; i < 4; ++i)
            if (quad_point& point = (record.distortion.*points)[i];
                !text.ReadDouble(std::string(names[i]) + 'X', point.x) ||
                !text.ReadDouble(std::string(names[i]) + 'Y', point.y))
                return false;
    }
    return text.ExpectEnd();
}

bool print_distortion(const DistortRecord& record)
{
    const Rect& rect = record.before;
    std::string line = "distort top " + std::to_string(rect.top) + " left " + std::to_string(rect.left) + " bottom " +
                       std::to_string(rect.bottom) + " right " + std::to_string(rect.right) +
                       (record.oversampled ? " oversampled" : "");
    for (const auto& [keyword, points, names] : point_lines) {
        line += std::string("\n") + keyword;
        for (size_t i = 0; i < 4; ++i) {
            const quad_point point = (record.distortion.*points)[i];
            char place[800];
            std::snprintf(place, sizeof place, " %sX %8.3f %sY %8.3f", names[i], point.x, names[i], point.y);
            line += place;
        }
    }
    return script_print_line(line);
}

bool distort_command(const ScriptCall& call)
{
    DistortRecord record;
    const auto read = [&] {
        return transfer_record(record, [&](void* data, int32_t size, ScriptValueType type) {
            return session_get_bytes(*call.session, data, size, type);
        });
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("distort", distort_command);
        register_script_opcode(distort_opcode, distort_command, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer);
        return true;
    case ScriptMode::ParseText:
        if (!parse_distortion(*call.text, record))
            return false;
        session_put_header(*call.session, {distort_opcode, 0, record_length});
        return transfer_record(record, [&](const void* data, int32_t size, ScriptValueType type) {
            session_put_bytes(*call.session, data, size, type);
            return true;
        });
    case ScriptMode::PrintText:
        return read() && print_distortion(record);
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        distort_layer(record, playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {distort_command};

} // namespace
