#include "tavolin/transforms/rotation.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/transforms/angle_dialog.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <vector>

namespace
{

constexpr uint16_t rotate_opcode = 44, scale_opcode = 78, canvas_opcode = 339;
constexpr int16_t rotation_title = 100, scaling_title = 189;

constexpr double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

quad_point middle_of(const Rect& rect)
{
    return {(rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0};
}

quad_point middle_of_drawing(cruiser& item)
{
    const Rect bounds = get_layer_bounds(item);
    if (item.type != CruiserType::Shape)
        return middle_of(bounds);
    constexpr double two = 2 * 65536;
    const TNxRect& drawn = static_cast<const shape&>(item).extent;
    return {(double(drawn.left) + drawn.right) / two, (double(drawn.top) + drawn.bottom) / two};
}

// Shapes move as one; pictures go by the current one.
quad_point middle_of_selection(canvas& document)
{
    if (!holds_only_shapes(*document.current_layer))
        return middle_of(get_layer_bounds(*document.current_layer));
    quad_point sum = {};
    int count = 0;
    for_each_selected_layer_in(
        document,
        [&](cruiser& item) {
            if (!holds_only_shapes(item))
                return;
            sum = sum + middle_of_drawing(item);
            ++count;
        },
        false);
    return 1.0 / std::max(count, 1) * sum;
}

bool is_whole_turn(double angle)
{
    return std::fmod(angle, 360) == 0;
}

// --- The document

// Around the turned picture, in places of the old canvas.
Rect turned_canvas(const transform_quad& quad)
{
    const auto [left, right] = std::ranges::minmax(quad.corners, {}, &quad_point::x);
    const auto [top, bottom] = std::ranges::minmax(quad.corners, {}, &quad_point::y);
    const auto edge = [](double place) { return to_short(int(std::lround(place))); };
    return {edge(top.y), edge(left.x), edge(bottom.y), edge(right.x)};
}

// The view shows the middle of the new canvas, and goes back with the old one.
class ViewOfNewCanvas : public UndoChange
{
public:
    explicit ViewOfNewCanvas(canvas& document) : m_document(document), m_other(document.view_state.view_centre)
    {
        document.view_state.view_centre = {document.width * 0x8000, document.height * 0x8000};
        Show();
    }

    void Swap(bool, Rect&) override
    {
        std::swap(m_document.view_state.view_centre, m_other);
        Show();
    }

private:
    void Show() const
    {
        if (m_document.view)
            m_document.view->PictureResized();
    }

    canvas& m_document;
    TNxPoint m_other;
};

bool turn_document(canvas& document, double angle)
{
    const Rect whole = document.Whole();
    const transform_quad turned = turned_quad(whole, -radians(angle), middle_of(whole));
    const Rect area = turned_canvas(turned);
    if (rect_height(area) > max_picture_side || rect_width(area) > max_picture_side) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    prepare_undo_kind(&document, UndoKind::CanvasRotated, canvas_opcode, false);
    std::vector<cruiser*> layers;
    for (cruiser& item : list_members<cruiser>(document.members))
        layers.push_back(&item);
    ReshapingProgress progress(rotation_title, 1 + int(layers.size()));
    undo_entry_save_selection(&document);
    if (!reshape_canvas(document, turned, area, progress.Options()))
        return false;
    undo_entry_add_change(std::make_unique<ViewOfNewCanvas>(document));
    const auto shape = [&](const Rect& bounds) {
        transform_quad quad = quad_of_rect(turned, bounds);
        for (quad_point& corner : quad.corners)
            corner = corner - quad_point{double(area.left), double(area.top)};
        return quad;
    };
    if (!reshape_layers(document, layers, shape, progress.Options()))
        return false;
    if (document.selection_is_rect) {
        document.selection_is_rect = std::fmod(angle, 90) == 0;
        document.op_rect = quad_bounds(shape(document.op_rect));
    }
    remember_composition_guides(document);
    document.RotateDivineProportion(-radians(angle), rect_width(whole), rect_height(whole));
    document.RotateLayoutGrid(-radians(angle), rect_width(whole), rect_height(whole));
    return true;
}

// --- Script commands. Their values are 32-bit floats.

// What is done now and what scripts do is the same.
double as_recorded(double value)
{
    return double(float(value));
}

void record_floats(uint16_t opcode, std::initializer_list<double> values)
{
    record_script_header({opcode, 0, int32_t(8 + 4 * values.size())});
    for (const double value : values)
        record_script_long(std::bit_cast<int32_t>(float(value)));
}

void put_floats(ScriptSession& session, uint16_t opcode, std::initializer_list<double> values)
{
    session_put_header(session, {opcode, 0, int32_t(8 + 4 * values.size())});
    for (const double value : values)
        session_put_long(session, std::bit_cast<int32_t>(float(value)));
}

bool get_float(ScriptSession& session, double& value)
{
    int32_t bits = 0;
    if (!session_get_long(session, bits))
        return false;
    value = double(std::bit_cast<float>(bits));
    return std::isfinite(value);
}

bool run_rotation(const ScriptCall& call, const char* keyword, uint16_t opcode, uint16_t needs, ScriptCommandProc proc,
                  void (*rotate)(double angle))
{
    constexpr double full_turn = 360;
    double angle = 0;
    char line[80];
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, proc);
        register_script_opcode(opcode, proc, needs);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadDouble("", angle, -full_turn, full_turn) || !call.text->ExpectEnd())
            return false;
        put_floats(*call.session, opcode, {angle});
        return true;
    case ScriptMode::PrintText:
        if (!get_float(*call.session, angle))
            return false;
        std::snprintf(line, sizeof line, "%s %6.2f", keyword, angle);
        return script_print_line(line);
    case ScriptMode::PlayBack:
        if (!get_float(*call.session, angle))
            return false;
        rotate(std::remainder(angle, full_turn));
        return true;
    case ScriptMode::Describe:
        script_describe_float_pair("angle", session_tell(*call.session), -full_turn, full_turn);
        return true;
    }
    return false;
}

bool rotate_command(const ScriptCall& call)
{
    return run_rotation(call, "rotate", rotate_opcode, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer,
                        rotate_command, rotate_selected_layers);
}

bool canvas_rotate_command(const ScriptCall& call)
{
    return run_rotation(call, "canvas_rotate", canvas_opcode, ScriptNeeds::Picture, canvas_rotate_command,
                        rotate_canvas);
}

bool scale_command(const ScriptCall& call)
{
    constexpr double least = 0.0999, most = 1000;
    double x = 100, y = 100;
    char line[100];
    const auto read = [&] { return get_float(*call.session, x) && get_float(*call.session, y); };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("scale_selection", scale_command);
        register_script_opcode(scale_opcode, scale_command, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadDouble("xfactor", x, least, most) || !call.text->ReadDouble("yfactor", y, least, most) ||
            !call.text->ExpectEnd())
            return false;
        put_floats(*call.session, scale_opcode, {x, y});
        return true;
    case ScriptMode::PrintText:
        if (!read())
            return false;
        std::snprintf(line, sizeof line, "scale_selection xfactor %7.2f yfactor %7.2f", x, y);
        return script_print_line(line);
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        scale_selected_layers(std::clamp(x, least, most), std::clamp(y, least, most));
        return true;
    case ScriptMode::Describe: {
        const ScriptPosition start = session_tell(*call.session);
        script_describe_float_pair("xfactor", start, float(least), most);
        script_describe_float_pair("yfactor", start + 4, float(least), most);
        return true;
    }
    }
    return false;
}

const ScriptCommands commands = {rotate_command, canvas_rotate_command, scale_command};

} // namespace

void rotate_canvas(double angle)
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (document->frame_of && std::fmod(angle, 180) != 0) { // it would have another size
        constexpr int16_t not_for_movies = 586;
        show_alert_message(not_for_movies);
        return;
    }
    angle = as_recorded(angle);
    const bool is_half_turn = std::fabs(std::remainder(angle, 360)) == 180;
    if (tell_unchanged(is_whole_turn(angle) || (is_half_turn && is_symmetrical_document(*document, true) &&
                                                is_symmetrical_document(*document, false))))
        return;
    const JoinedSteps steps(*document, int16_t(canvas_opcode));
    {
        const ScriptRecordingPause pause;
        DocumentChange change(*document);
        if (!commit_dynamic_layers(*document))
            return;
        const busy_cursor busy;
        if (!turn_document(*document, angle))
            return;
        trace_marquee_outline(*document);
        clear_current_layer(document, false);
        change.Finish();
    }
    steps.Join([angle] { record_floats(canvas_opcode, {angle}); });
}

void rotate_canvas_dialog()
{
    const canvas* const document = current_document();
    if (!document)
        return;
    const double shown = document->view_state.rotation / 65536.0 * 180 / std::numbers::pi;
    if (const std::optional<double> angle = angle_dialog(shown))
        rotate_canvas(*angle);
}

void rotate_selected_layers(double angle)
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    angle = as_recorded(angle);
    if (tell_unchanged(is_whole_turn(angle)))
        return;
    const auto plan = [&] {
        return [angle, centre = middle_of_selection(*document)](const Rect& bounds) {
            return turned_quad(bounds, -radians(angle), centre);
        };
    };
    if (reshape_selected_layers(*document, rotate_opcode, rotation_title, plan))
        record_floats(rotate_opcode, {angle});
}

void scale_selected_layers(double horizontal, double vertical)
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    horizontal = as_recorded(horizontal);
    vertical = as_recorded(vertical);
    if (tell_unchanged(horizontal == 100 && vertical == 100))
        return;
    const auto plan = [&] {
        return [horizontal, vertical, centre = middle_of_selection(*document)](const Rect& bounds) {
            return scaled_quad(bounds, horizontal / 100, vertical / 100, centre);
        };
    };
    if (reshape_selected_layers(*document, scale_opcode, scaling_title, plan))
        record_floats(scale_opcode, {horizontal, vertical});
}
