#include "tavolin/cloning/auto_painting.h"

#include "bristlon/dabs/static_bristles.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/smart_strokes.h"
#include "tavolin/cloning/stroke_numbers.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/tracing_paper.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/painting/path_strokes.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

namespace
{

constexpr int16_t auto_playback_opcode = 72;

// --- The brush, which changes from pass to pass

void set_radius(float radius)
{
    if (brush_radius() == radius)
        return;
    set_brush_radius(radius);
    commit_brush_radius();
}

constexpr char clone_colour[] = "use_clone_color", soft_tip[] = "deformable_brush";

void set_switch(const char* name, bool on)
{
    const uint16_t control = find_brush_control(name);
    if ((brush_control_value(control) != 0) == on)
        return;
    set_brush_control(control, on);
    commit_brush_control(control);
}

void set_main_colour(uint32_t rgb)
{
    if (current_colors().main.chosen != rgb)
        set_main_and_additional_colors(rgb, current_colors().additional.chosen);
}

// The painter comes back to the brush that he chose last in a category, whatever the program took from it.
class ChoiceInCategory
{
public:
    ChoiceInCategory(std::string of_library, std::string of_category)
        : m_library(std::move(of_library)),
          m_category(std::move(of_category)),
          m_variant(read_category_data(m_library, m_category))
    {
    }
    ~ChoiceInCategory() { write_category_data(m_library, m_category, m_variant); }
    ChoiceInCategory(const ChoiceInCategory&) = delete;

private:
    const std::string m_library, m_category, m_variant;
};

// As the painter left it; back in use at the end.
class BrushInUse
{
public:
    BrushInUse()
        : m_brush(current_brush()),
          m_radius(brush_radius()),
          m_clones(current_variant().clone_sample),
          m_has_soft_tip(current_variant().behavior_flags & BehaviorFlags::DeformableBrush),
          m_colour(current_colors().main.chosen)
    {
    }
    ~BrushInUse() { Restore(); }
    BrushInUse(const BrushInUse&) = delete;

    // Another one, if it exists.
    void Take(const std::string& category, const std::string& variant) const
    {
        if (category.empty() || variant.empty())
            return;
        const BrushName wanted = brush_of_program(category, variant);
        const ChoiceInCategory kept(wanted.library, category);
        if (select_library_category_variant(wanted, false))
            KeepClonePoints();
        else
            Restore();
    }
    void Restore() const
    {
        if (!(current_brush() == m_brush)) {
            leave_variant_as_kept(); // the painter finds that brush as it was, too
            const ChoiceInCategory kept(m_brush.library, m_brush.category);
            select_library_category_variant(m_brush, false);
            KeepClonePoints();
        }
        set_radius(m_radius);
        set_switch(clone_colour, m_clones);
        set_switch(soft_tip, m_has_soft_tip);
        set_main_colour(m_colour);
    }

    float Radius() const { return m_radius; }

private:
    // Another brush lets go of them, but here all paint from where the painter has said.
    void KeepClonePoints() const
    {
        if (m_clone_type == CloneType::NoOffsetClone0)
            return;
        set_clone_type(uint8_t(m_clone_type), true, false);
        clone_points() = m_cloning;
        refigure_clone_mapping();
        record_clone_points();
    }

    const BrushName m_brush;
    const CloneType m_clone_type = current_variant().clone_type;
    const ClonePointState m_cloning = clone_points();
    const float m_radius;
    const bool m_clones, m_has_soft_tip;
    const uint32_t m_colour;
};

// --- Strokes that follow the clone source

// What a pass says of its colours. A brush that does not know them takes those of the source.
void choose_colours(const SmartStrokePass& pass)
{
    constexpr int32_t as_before = 2;
    if (pass.colour_source == 0) {
        set_switch(clone_colour, false);
        set_main_colour(uint32_t(pass.colour));
    } else if (!is_cloning_method(current_variant())) {
        set_switch(clone_colour, pass.colour == as_before || pass.colour == 1);
    }
}

// From coarse to fine, where the passes do not say it.
class AutomaticRadius
{
public:
    explicit AutomaticRadius(const LuminanceMap& map)
    {
        constexpr double covering = 8;
        const double strokes = double(std::max<size_t>(bristlon::bristle_points().places.size(), 1));
        const double thinness = std::max(double(current_variant().thinness), 0.1);
        m_next = std::sqrt(double(map.Width()) * map.Height() / strokes * covering / thinness / std::numbers::pi);
    }

    float Next()
    {
        const double radius = m_next;
        m_next *= m_count++ == 0 ? 0.5 : 0.75;
        return float(radius);
    }
    bool IsForDetails() const { return m_count > 2; } // the last one

private:
    double m_next;
    int m_count = 0;
};

bool paint_sweep(PaintingRun& run, const LuminanceMap& map, const SmartStrokeShape& shape, bool jitter, double wait)
{
    constexpr double farthest = 0.2;
    const double dh = jitter ? (random_fraction() - 0.5) * farthest : 0;
    const double dv = jitter ? (random_fraction() - 0.5) * farthest : 0;
    for (const auto& seed : bristlon::bristle_points().places) {
        if (!run.Wait(wait))
            return false;
        paint_led_stroke(trace_smart_stroke(map, shape, std::clamp(seed.x + dh, 0.0, 1.0) * map.Width(),
                                            std::clamp(seed.y + dv, 0.0, 1.0) * map.Height()));
        if (stroke_state().abort_requested)
            return false;
    }
    return true;
}

// Styles tell sizes for pictures of up to 1000 pixels. In larger ones such strokes would hardly be seen.
float told_radius(const SmartStrokePass& pass, const LuminanceMap& map)
{
    return float(real(pass.brush_size) * std::max(1.0, std::max(map.Width(), map.Height()) / 1000.0));
}

// One pass that goes on until it is stopped, for a painter who wants the brush as it is.
SmartStrokePass endless_pass(const AutoPaintingSettings& settings)
{
    SmartStrokePass pass = default_smart_strokes().back();
    pass.source_smoothing = settings.passes.empty() ? pass.source_smoothing : settings.passes.front().source_smoothing;
    pass.brush_size = -1;
    pass.details_threshold = 0x10000;
    pass.loops = 0;
    return pass;
}

void paint_smart_strokes(const canvas& document, const AutoPaintingSettings& settings, PaintingRun& run, double wait)
{
    const std::vector<SmartStrokePass> passes =
        settings.smart_settings && !settings.passes.empty() ? settings.passes : std::vector{endless_pass(settings)};
    const auto map = map_clone_source(document, int(real(passes.front().source_smoothing)));
    if (!map)
        return;
    AutomaticRadius automatic(*map);
    const BrushInUse brush;
    for (const SmartStrokePass& pass : passes) {
        brush.Restore();
        brush.Take(pass.brush_category, pass.brush_variant);
        choose_colours(pass);
        set_switch(soft_tip, false);
        set_radius(pass.brush_size > 0    ? told_radius(pass, *map)
                   : pass.brush_size == 0 ? automatic.Next()
                                          : brush.Radius());
        if (!check_stroke_preconditions(StrokeCaller::Pen))
            return;
        SmartStrokeShape shape(pass, double(brush_radius()), *map);
        if (pass.brush_size == 0 && !automatic.IsForDetails())
            shape.details = 1;
        const LedStrokes strokes(auto_playback_opcode);
        const auto loops = int(std::lround(real(pass.loops)));
        for (int loop = 0; loops < 1 || loop < loops; ++loop)
            if (!paint_sweep(run, *map, shape, loops != 1, wait))
                return;
    }
}

// --- A recorded stroke at random places

double varied(Fixed value, bool at_random, double randomness)
{
    return real(value) * (at_random ? 1 - randomness + 2 * randomness * random_fraction() : 1);
}

std::vector<BrushSavePnt> randomize_recorded_stroke(const StrokePointList& stroke, const AutoPaintingSettings& settings,
                                                    const Rect& area)
{
    const double randomness = std::clamp(real(settings.randomness), 0.0, 1.0);
    const double pressure = varied(settings.pressure, settings.random_pressure, randomness);
    const double length = varied(settings.length, settings.random_length, randomness);
    const double angle = varied(settings.rotation, settings.random_rotation, randomness);
    const double along = length * std::cos(angle), across = length * std::sin(angle);
    const double h = area.left + random_fraction() * (area.right - area.left);
    const double v = area.top + random_fraction() * (area.bottom - area.top);
    const auto fixed = [](double value) { return Fixed(std::clamp(value, -32000.0, 32000.0) * 65536); };
    std::vector<BrushSavePnt> points = stroke.Points();
    for (BrushSavePnt& point : points) {
        const double x = real(point.x), y = real(point.y);
        point.x = fixed(h + x * along + y * across);
        point.y = fixed(v - x * across + y * along);
        point.pressure = Fixed(std::clamp(real(point.pressure) * pressure, 0.0, 1.0) * 65536);
    }
    return points;
}

// The one that was chosen, else the one that was recorded last, else any.
StrokePointList stroke_of(const AutoPaintingSettings& settings)
{
    if (const auto chosen = read_saved_stroke(painted_stroke_name(settings)))
        return *chosen;
    if (recorded_stroke().IsReady())
        return recorded_stroke().list;
    const std::vector<std::string> names = saved_stroke_names();
    return names.empty() ? StrokePointList() : read_saved_stroke(names.front()).value_or(StrokePointList());
}

void paint_custom_strokes(const canvas& document, const AutoPaintingSettings& settings, PaintingRun& run, double wait)
{
    const StrokePointList stroke = stroke_of(settings);
    if (stroke.IsEmpty())
        return;
    const BrushInUse brush;
    if (clone_points().clone_source && !is_cloning_method(current_variant()))
        set_switch(clone_colour, true);
    set_switch(soft_tip, false);
    set_radius(std::max(1.0f, float(brush.Radius() * std::clamp(real(settings.brush_size), 0.01, 1.0))));
    if (!check_stroke_preconditions(StrokeCaller::Pen))
        return;
    const Rect area = paintable_area(document);
    const auto count = int(strokes_of_a_pass(document) * std::clamp(real(settings.number_of_strokes), 0.01, 1.0));
    const LedStrokes strokes(auto_playback_opcode);
    for (int i = 0; i < count && run.Wait(wait); ++i) {
        paint_led_stroke(randomize_recorded_stroke(stroke, settings, area));
        if (stroke_state().abort_requested)
            return;
    }
}

// --- The clone source as it is

constexpr BareScriptCommand copy_record = {"copy_clone_source", 363, ScriptNeeds::Picture};

void copy_clone_source()
{
    constexpr EffectName name = {auto_playback_opcode, 23};
    const bool copied = run_effect(name, [](EffectSurface& surface) {
        const Rect& area = surface.Area();
        std::vector<uint32_t> row(size_t(area.right - area.left));
        for (int v = area.top; v < area.bottom; ++v) {
            surface.Read(v, area.left, row);
            clone_get_composited(int16_t(v + surface.Origin().v), int16_t(area.left + surface.Origin().h),
                                 int16_t(row.size()), row.data());
            surface.Write(v, area.left, row);
        }
        return true;
    });
    if (copied)
        record_script_opcode(copy_record.opcode);
}

bool copy_command(const ScriptCall& call)
{
    return run_bare_script_command(call, copy_record, copy_command, copy_clone_source);
}

const ScriptCommands commands = {copy_command};

// Layouts have buttons for each state.
struct ShownAsPlaying {
    ShownAsPlaying()
    {
        DataBinding::set_source_value("autopainting-enabled", false);
        DataBinding::set_source_value("autopainting-done", false);
        DataBinding::set_source_value("autopainting-playing", true);
    }
    ~ShownAsPlaying()
    {
        DataBinding::set_source_value("autopainting-playing", false);
        refresh_auto_painting_controls();
    }
    ShownAsPlaying(const ShownAsPlaying&) = delete;
};

bool has_clone_source(const canvas& painted)
{
    const picture* const source = clone_points().clone_source;
    return source && source != &painted;
}

} // namespace

const AutoPaintingSettings& auto_painting_settings()
{
    const canvas* const document = current_document();
    return document && document->auto_painting ? *document->auto_painting : usual_painting_settings();
}

void set_auto_painting_settings(const AutoPaintingSettings& settings)
{
    usual_painting_settings() = settings;
    if (canvas* const document = current_document())
        document->auto_painting = std::make_shared<AutoPaintingSettings>(settings);
}

bool prepare_photographs()
{
    if (!paints_from_photographs())
        return true;
    const PicturePreparation& wanted = auto_painting_settings().preparation;
    Underpainting& photograph = get_underpainting();
    photograph.values.smart_blur = real(wanted.smart_blur);
    photograph.edge = FadedEdge(std::min<int>(wanted.edge_effect, int(FadedEdge::Jagged)));
    set_photograph_colours(wanted.colour_scheme);
    photograph.Refresh();
    refresh_underpainting_controls();
    return true;
}

void keep_smart_blur()
{
    if (!paints_from_photographs())
        return;
    AutoPaintingSettings settings = auto_painting_settings();
    settings.preparation.smart_blur = nearest_fixed(get_underpainting().values.smart_blur);
    set_auto_painting_settings(settings);
    refresh_auto_painting_controls();
}

std::string painted_stroke_name(const AutoPaintingSettings& settings)
{
    const std::vector<std::string> names = saved_stroke_names();
    if (std::ranges::count(names, settings.stroke_name) > 0)
        return settings.stroke_name;
    const auto number = size_t(settings.shape);
    return number >= 1 && number <= names.size() ? names[number - 1] : std::string();
}

void choose_painting_style(int number)
{
    set_auto_painting_settings(painting_styles()[size_t(number - 1)].settings);
    prepare_photographs();
    refresh_auto_painting_controls();
}

void paint_automatically()
{
    if (PaintingRun::Current() || (paints_from_photographs() && !find_photograph()))
        return;
    canvas* const document = current_document();
    if (!document)
        return;
    const AutoPaintingSettings settings = auto_painting_settings();
    if (settings.mode != AutoStrokeMode::Custom && !has_clone_source(*document) && !paints_from_photographs()) {
        message_box_by_key("No Picture To Paint From");
        return;
    }
    const AgreedCommand agreed;
    if (!agreed)
        return;
    toggle_tracing_paper(false); // it would hide what is painted
    if (get_variant_swap().ToolVariant())
        new_tool(ToolKind::Brush); // an eraser paints no pictures
    const UndoMarker before = undo_marker(*document);
    {
        const ShownAsPlaying playing;
        const RecordedUndoGroup one_step(*document, auto_playback_opcode);
        std::optional<PaintingFromPhotograph> painting;
        if (paints_from_photographs())
            painting.emplace(*document, settings.preparation);
        const ClonedInPlace in_place;
        if (settings.mode == AutoStrokeMode::SourceCopy) {
            copy_clone_source();
        } else {
            constexpr double longest_wait = 0.5; // seconds
            const double wait = longest_wait * (1 - std::clamp(real(settings.speed), 0.0, 1.0));
            const ModalMenuBar modal;
            const BrushInUse brush;
            brush.Take(settings.brush_category, settings.brush_variant);
            if (!paints_from_photographs())
                set_radius(brush.Radius()); // the painter's choice; there it belongs to the style
            PaintingRun run(PaintingRun::Stop::ByPainter);
            (settings.mode == AutoStrokeMode::Smart ? paint_smart_strokes : paint_custom_strokes)(*document, settings,
                                                                                                  run, wait);
        }
    }
    if (undo_marker(*document) != before)
        tell_document_changed(*document);
    else
        update_last_effect_items();
}
