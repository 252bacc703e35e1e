#include "tavolin/shapes/quick_curve.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/click_reach.h"
#include "tavolin/shapes/new_shape_script.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/shapes/stroke_fitting.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <vector>

namespace
{

constexpr uint16_t curve_opcode = 187, join_name = 186;
constexpr int16_t message_damaged = 549;
constexpr int closing_distance = 4; // pixels of the window
constexpr size_t fewest_points = 4;
constexpr int32_t longest_data = 100000000, size_and_header = 12;

// A hand trembles: each point moves towards the middle of its neighbours, except at sharp bends.
std::vector<TNxPoint> steadied(std::span<const TNxPoint> samples, Fixed window_pixel)
{
    std::vector<TNxPoint> line(samples.begin(), samples.end());
    for (size_t i = 1; i + 1 < samples.size(); ++i) {
        const TNxPoint a = samples[i - 1], b = samples[i], c = samples[i + 1];
        const double x = double(c.x) - a.x, y = double(c.y) - a.y, length = std::hypot(x, y);
        const double away = length > 0 ? std::abs(x * (double(b.y) - a.y) - y * (double(b.x) - a.x)) / length : 0;
        if (away < 5.0 * window_pixel)
            line[i] = {Fixed((int64_t(a.x) + 2 * int64_t(b.x) + c.x) / 4),
                       Fixed((int64_t(a.y) + 2 * int64_t(b.y) + c.y) / 4)};
    }
    return line;
}

// --- "quick_curve_data": the finished shape

void record_curve(const std::string& data)
{
    record_script_header({curve_opcode, 0, size_and_header + int32_t(data.size())});
    record_script_long(int32_t(data.size()));
    record_script_bytes(data.data(), int32_t(data.size()), ScriptValueType::Bytes);
}

std::string stored_shape(shape& made)
{
    ListHead list;
    list_append(&list, &made);
    std::ostringstream stream;
    write_shape_stream(list, stream);
    take_layer_out(made);
    return stream.str();
}

bool read_data(const ScriptCall& call, std::string& data)
{
    int32_t size = 0;
    if (!session_get_long(*call.session, size) || size < 0 || size > call.header.length - size_and_header)
        return false;
    data.resize(size_t(size));
    return size == 0 || session_get_bytes(*call.session, data.data(), size, ScriptValueType::Bytes);
}

void print_data(const std::string& data)
{
    script_print_line("quick_curve_data size " + std::to_string(data.size()));
    script_print_hex_data({reinterpret_cast<const uint8_t*>(data.data()), data.size()});
}

bool parse_data(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    int32_t size = 0;
    if (!text.ReadLong("size", size, 0, longest_data) || !text.ExpectEnd())
        return false;
    std::vector<uint8_t> data;
    if (!script_read_hex_data(text, size_t(size), data))
        return false;
    if (data.size() % 2)
        data.push_back(0);
    session_put_header(*call.session, {curve_opcode, 0, size_and_header + int32_t(data.size())});
    session_put_long(*call.session, int32_t(data.size()));
    session_put_bytes(*call.session, data.data(), int32_t(data.size()), ScriptValueType::Bytes);
    return true;
}

// --- Into the document

// The selected end of an open path, when the curve begins there.
std::optional<PathEnd> end_to_continue(canvas& document, const shape& made)
{
    const std::optional<PathEnd> end = continuable_end(document);
    if (!end || !made.IsOpen())
        return {};
    const shape& path = *end->path;
    const TNxPoint place = (end->is_first ? path.points.front() : path.points.back()).anchor;
    const bool continues = point_near_point(document, place, made.points.front().anchor) &&
                           path.points.size() + made.points.size() <= shape::most_points;
    return continues ? end : std::nullopt;
}

bool continue_path(canvas& document, shape& made)
{
    const std::optional<PathEnd> end = end_to_continue(document, made);
    if (!end)
        return false;
    shape& path = *end->path;
    ShapeEdit edit(document, join_name);
    edit.Change(path);
    if (end->is_first)
        reverse_shape(path);
    path.points.pop_back();
    path.points.insert(path.points.end(), made.points.begin(), made.points.end());
    deselect_all_points(document);
    path.points.back().flags |= point_flag::selected;
    if (point_near_point(document, path.points.front().anchor, path.points.back().anchor, closing_distance)) {
        path.points.pop_back();
        path.flags &= ~shape_flag::open_path;
        take_path_attributes(path);
    }
    return true;
}

void add_curve(canvas& document, shape& made)
{
    const ChosenLayers left = leave_current_layer(document);
    deselect_all_points(document);
    made.points.back().flags |= point_flag::selected;
    take_path_attributes(made);
    refresh_shape(made);
    add_shape_layer(document, made, curve_opcode);
    let_undo_return_to(document, left);
}

void play_curve(const std::string& data)
{
    canvas& document = *current_document();
    tell_click_reach(document);
    record_curve(data);
    const ScriptRecordingPause pause;
    ListHead read;
    std::istringstream stream(data);
    if (!read_shape_stream(stream, read))
        show_alert_message(message_damaged);
    for (shape& made : list_members<shape>(read)) {
        take_layer_out(made);
        ++document.shape_counter; // it brings its name
        if (made.points.empty() || continue_path(document, made))
            made.Release();
        else
            add_curve(document, made);
    }
    select_layers_by_points(document);
}

bool script_quick_curve_data(const ScriptCall& call)
{
    std::string data;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("quick_curve_data", script_quick_curve_data);
        register_script_opcode(curve_opcode, script_quick_curve_data, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_data(call);
    case ScriptMode::PrintText:
        if (!read_data(call, data))
            return false;
        print_data(data);
        return true;
    case ScriptMode::PlayBack:
        if (!read_data(call, data))
            return false;
        play_curve(data);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {script_quick_curve_data};

} // namespace

void add_quick_curve(canvas& document, std::span<const TNxPoint> samples)
{
    if (samples.size() < fewest_points) {
        leave_chosen_shapes(document);
        select_nothing(&document);
        deselect_all_points(document);
        return;
    }
    std::vector<TNxPoint> line = reduce_stroke_points(steadied(samples, document.InverseZoom()));
    const bool closed = line.size() > 3 && point_near_point(document, line.front(), line.back(), closing_distance);
    if (closed)
        line.pop_back();
    shape* const made = new_shape_layer(document);
    made->points = fit_stroke(line, closed);
    if (made->points.empty() || made->points.size() > shape::most_points) {
        made->Release();
        return;
    }
    if (!closed)
        open_path(*made);
    else
        shape_set_winding(*made, true);
    record_new_shapes();
    if (end_to_continue(document, *made)) { // as playing it would do
        deselect_all_points(document);
        record_full_selection_path(document);
    }
    tell_click_reach(document);
    record_curve(stored_shape(*made));
    const ScriptRecordingPause pause;
    add_curve(document, *made);
    select_layers_by_points(document);
}
