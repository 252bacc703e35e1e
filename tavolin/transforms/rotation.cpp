#include "tavolin/transforms/rotation.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/transforms/angle_dialog.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/reshaped_guides.h"
#include "tavolin/transforms/reshaping.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/scripted_work.h"

#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{

constexpr uint16_t on_layers = ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer;
constexpr SettingsCommand rotate_record = {"rotate", 44, on_layers}, scale_record = {"scale_selection", 78, on_layers},
                          canvas_record = {"canvas_rotate", 339};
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
        show_alert_message(message_picture_too_large);
        return false;
    }
    prepare_undo_kind(&document, UndoKind::CanvasRotated, canvas_record.opcode, false);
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

std::vector<ScriptSetting> settings_of(float& angle)
{
    constexpr double full_turn = 360;
    return {single_setting("", angle, {-full_turn, full_turn}, "%6.2f").Called("angle")};
}

void record_rotation(const SettingsCommand& record, double angle)
{
    float told = float(angle);
    record_settings(record, settings_of(told));
}

bool rotate_command(const ScriptCall& call)
{
    float angle = 0;
    return run_settings_command(call, rotate_record, rotate_command, settings_of(angle),
                                [&] { rotate_selected_layers(std::remainder(double(angle), 360)); });
}

bool canvas_rotate_command(const ScriptCall& call)
{
    float angle = 0;
    return run_settings_command(call, canvas_record, canvas_rotate_command, settings_of(angle),
                                [&] { rotate_canvas(std::remainder(double(angle), 360)); });
}

struct Scale {
    float x = 100, y = 100; // per cent
};

constexpr SettingLimits scale_limits = {0.0999, 1000};

std::vector<ScriptSetting> settings_of(Scale& scale)
{
    return {single_setting("xfactor", scale.x, scale_limits, "%7.2f"),
            single_setting("yfactor", scale.y, scale_limits, "%7.2f")};
}

bool scale_command(const ScriptCall& call)
{
    Scale scale;
    const auto within = [](float factor) { return std::clamp(double(factor), scale_limits.least, scale_limits.most); };
    return run_settings_command(call, scale_record, scale_command, settings_of(scale),
                                [&] { scale_selected_layers(within(scale.x), within(scale.y)); });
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
    const JoinedSteps steps(*document, int16_t(canvas_record.opcode));
    ChosenLayers left;
    {
        const ScriptRecordingPause pause;
        DocumentChange change(*document);
        if (!commit_dynamic_layers(*document))
            return;
        const BusyCursor busy;
        if (!turn_document(*document, angle))
            return;
        trace_marquee_outline(*document);
        left = ChosenLayers(*document); // layers are others once they are turned
        clear_current_layer(document, false);
        change.Finish();
    }
    steps.Join([angle] { record_rotation(canvas_record, angle); });
    return_to_layers(*document, left);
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
    reshape_in_pattern(
        *document, rotate_record.opcode,
        [&] { return reshape_selected_layers(*document, rotate_record.opcode, rotation_title, plan); },
        [angle] { record_rotation(rotate_record, angle); });
}

void scale_selected_layers(double horizontal, double vertical)
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    Scale scale = {float(horizontal), float(vertical)}; // as it is recorded
    if (tell_unchanged(scale.x == 100 && scale.y == 100))
        return;
    const auto plan = [&] {
        return [scale, centre = middle_of_selection(*document)](const Rect& bounds) {
            return scaled_quad(bounds, double(scale.x) / 100, double(scale.y) / 100, centre);
        };
    };
    reshape_in_pattern(
        *document, scale_record.opcode,
        [&] { return reshape_selected_layers(*document, scale_record.opcode, scaling_title, plan); },
        [&] { record_settings(scale_record, settings_of(scale)); });
}
