#include "tavolin/cloning/auto_painting_palette.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/wide_string.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/cloning/auto_painting.h"
#include "tavolin/cloning/painting_presets.h"
#include "tavolin/cloning/painting_styles.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/cloning/photograph_panel.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/cloning/underpainting_presets.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/painting/painting_run.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>
#include <numbers>

namespace
{

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"AutoPainting", key);
}

// What the painter chooses here, the next new document has, too.
template <class Change>
void change_settings(const Change& change)
{
    AutoPaintingSettings settings = auto_painting_settings();
    change(settings);
    set_auto_painting_settings(settings);
    refresh_auto_painting_controls();
}

template <Fixed AutoPaintingSettings::*value>
std::unique_ptr<PaletteItem> make_slider(const wchar_t* title, NumberForm form, float greatest, int16_t object,
                                         float least = 0)
{
    return make_value_slider(
        {title, form, least, greatest, false, [] { return float(auto_painting_settings().*value / 65536.0); },
         [](float shown) {
             change_settings([shown](AutoPaintingSettings& now) { now.*value = nearest_fixed(shown); });
         },
         [] {}, object});
}

std::unique_ptr<PaletteItem> make_switch(const wchar_t* title, bool AutoPaintingSettings::*value, int16_t object,
                                         void (*turned_on)() = nullptr)
{
    return make_check_box({title, [value] { return auto_painting_settings().*value; },
                           [value, turned_on](bool on) {
                               change_settings([&](AutoPaintingSettings& now) { now.*value = on; });
                               if (on && turned_on)
                                   turned_on();
                           },
                           object});
}

void choose_smart_stroke_brush()
{
    select_library_category_variant(brush_of_program("Smart Stroke Brushes"), false);
}

std::wstring shown_name(const PaintingStyle& style)
{
    std::string name;
    CStringSubstitution::Instance().SubstituteString(style.name, name);
    return utf8_to_w(name);
}

constexpr int own_style = 0;

int current_style()
{
    const auto& styles = painting_styles();
    const auto found = std::ranges::find_if(
        styles, [](const PaintingStyle& style) { return is_same_style(style.settings, auto_painting_settings()); });
    return found == styles.end() ? own_style : int(found - styles.begin()) + 1;
}

std::unique_ptr<PaletteItem> make_style_choice()
{
    ChoiceRow row;
    row.title = L"Style";
    row.object = objects::auto_painting_style;
    row.choices = [] {
        std::vector<Choice> choices;
        if (current_style() == own_style)
            choices.push_back(
                {own_style, StringTable::Instance().Lookup(L"AutoPainting Palette Style Menu", L"Custom Style")});
        for (int number = 1; const PaintingStyle& style : painting_styles())
            choices.push_back({number++, shown_name(style)});
        return choices;
    };
    row.current = current_style;
    row.choose = [](int number) {
        if (number != own_style)
            choose_painting_style(number);
    };
    return make_choice(std::move(row));
}

// Of the photograph that is painted.
std::unique_ptr<PaletteItem> make_colours_choice()
{
    ChoiceRow row;
    row.title = L"Color Scheme";
    row.object = objects::auto_painting_color;
    row.choices = [] {
        std::vector<Choice> choices;
        for (int number = 0; const std::wstring& name : photograph_colour_names()) {
            if (name != no_colours)
                choices.push_back({number, name});
            ++number;
        }
        return choices;
    };
    row.current = photograph_colours;
    row.choose = [](int number) {
        set_photograph_colours(number);
        get_underpainting().Refresh();
        refresh_underpainting_controls();
    };
    return make_choice(std::move(row));
}

void choose_strokes(AutoStrokeMode mode)
{
    change_settings([mode](AutoPaintingSettings& now) { now.mode = mode; });
}

std::unique_ptr<PaletteItem> make_strokes_choice()
{
    ChoiceRow row;
    row.title = L"Strokes";
    row.object = objects::ap_enable_smart_stroke;
    row.choices = [] {
        return std::vector<Choice>{{int(AutoStrokeMode::Smart), palette_text(L"Follow the Picture")},
                                   {int(AutoStrokeMode::Custom), palette_text(L"At Random")},
                                   {int(AutoStrokeMode::SourceCopy), palette_text(L"Copy the Picture")}};
    };
    row.current = [] { return int(auto_painting_settings().mode); };
    row.choose = [](int mode) { choose_strokes(AutoStrokeMode(mode)); };
    return make_choice(std::move(row));
}

std::unique_ptr<PaletteItem> make_stroke_choice()
{
    ChoiceRow row;
    row.title = L"Recorded";
    row.object = objects::autopaint_stroke;
    row.choices = [] {
        std::vector<Choice> choices = {{0, palette_text(L"Last Stroke")}};
        for (int number = 1; const std::string& name : saved_stroke_names())
            choices.push_back({number++, shown_stroke_name(name)});
        return choices;
    };
    row.current = [] {
        const std::vector<std::string> names = saved_stroke_names();
        const auto found = std::ranges::find(names, painted_stroke_name(auto_painting_settings()));
        return found == names.end() ? 0 : int(found - names.begin()) + 1;
    };
    row.choose = [](int number) {
        change_settings([number](AutoPaintingSettings& now) {
            now.shape = int16_t(number);
            now.stroke_name = number ? saved_stroke_names()[size_t(number - 1)] : std::string();
        });
    };
    return make_choice(std::move(row));
}

// The run asks which clicks are meant for it.
class RunButton : public ButtonItem
{
protected:
    using ButtonItem::ButtonItem;

    bool HoldsOnScreen(Point place) const
    {
        if (!Palette() || !Palette()->IsShown())
            return false;
        POINT point = {place.h, place.v};
        ScreenToClient(Palette()->Window()->native, &point);
        return Holds({int16_t(point.y), int16_t(point.x)});
    }
};

class StopButton : public RunButton
{
public:
    StopButton()
        : RunButton(
              "ScriptStop", palette_text(L"Stop_Tooltip"), [](const EventRecord&) {}, objects::ap_script_stopping)
    {
        set_stop_button([this](Point place) { return HoldsOnScreen(place); });
    }
    ~StopButton() override { set_stop_button({}); }
};

// While the program paints, it lets it pause and go on.
class PlayButton : public RunButton
{
public:
    PlayButton()
        : RunButton(
              "ScriptPlay", palette_text(L"Play"), [](const EventRecord&) { paint_automatically(); },
              objects::ap_script_playing)
    {
        set_pause_button({[this](Point place) { return HoldsOnScreen(place); }, [this] { ShowRun(); }});
    }
    ~PlayButton() override { set_pause_button({}); }

private:
    void ShowRun()
    {
        const PaintingRun* const run = PaintingRun::Current();
        const bool paints = run && !run->IsPaused();
        SetLook(paints ? "ScriptPause" : "ScriptPlay", palette_text(paints ? L"Pause" : L"Play"));
        EnableObjects(run != nullptr, objects::ap_script_stopping, true);
        Redraw(true);
    }
};

void switch_strokes(const palette_obj& sender, AutoStrokeMode on, AutoStrokeMode off)
{
    choose_strokes(sender.GetState() ? on : off);
}

// What is set for strokes stands in the palette. Whoever only looks keeps the style.
void show_custom_strokes(const palette_obj&)
{
    show_palette(PaletteId::AutoPainting, true);
}

using enum AutoStrokeMode;
const ValueCommands values = {
    {761, holds_state, [](const palette_obj& sender) { switch_strokes(sender, Smart, Custom); }},
    {764, holds_state, [](const palette_obj& sender) { switch_strokes(sender, Custom, Smart); }},
    {750, nullptr, set_in_palette<objects::ap_script_playing>},
    {751, nullptr, set_in_palette<objects::ap_script_stopping>},
    {752, nullptr, set_in_palette<objects::autopaint_stroke>},
    {753, nullptr, set_in_palette<objects::autopaint_randomness_slider>},
    {754, nullptr, set_in_palette<objects::autopaint_pres_rnd_update>},
    {755, nullptr, set_in_palette<objects::autopaint_pressure_slider>},
    {756, nullptr, set_in_palette<objects::autopaint_length_rnd_update>},
    {757, nullptr, set_in_palette<objects::autopaint_length_slider>},
    {758, nullptr, set_in_palette<objects::autopaint_direction_rnd_update>},
    {759, nullptr, set_in_palette<objects::autopaint_direction_slider>},
    {760, nullptr, set_in_palette<objects::autopaint_size_slider>},
    {762, nullptr, set_in_palette<objects::ap_enable_smart_settings>},
    {763, nullptr, set_in_palette<objects::ap_speed>},
    {825, nullptr, set_in_palette<objects::auto_painting_style>},
    {826, nullptr, set_in_palette<objects::auto_painting_color>},
    {828, nullptr, show_custom_strokes},
};

} // namespace

AutoPaintingPalette::AutoPaintingPalette()
{
    RestDuringDialogs();
    constexpr int choice = 24, slider = 36, button = 28, box = 20;
    const auto add = [this](std::unique_ptr<PaletteItem> item, int width = 0) {
        return PaletteRow::Cell{Add(std::move(item)), width};
    };
    using Settings = AutoPaintingSettings;
    constexpr auto turn = float(2 * std::numbers::pi);
    constexpr float least_part = 0.01f; // of the strokes, and of the brush
    m_rows = {
        {{add(make_style_choice())}, choice},
        {{add(make_slider<&Settings::speed>(L"Speed", NumberForm::Percent, 1, objects::ap_speed)),
          add(std::make_unique<PlayButton>(), button), add(std::make_unique<StopButton>(), button)},
         slider},
        {{add(make_strokes_choice())}, choice},
        {{add(make_switch(L"Coarse to Fine", &Settings::smart_settings, objects::ap_enable_smart_settings,
                          choose_smart_stroke_brush))},
         box},
        {{add(make_stroke_choice())}, choice},
        {{add(make_slider<&Settings::number_of_strokes>(L"Amount", NumberForm::Percent, 1, objects::ap_stroke_flyout,
                                                        least_part)),
          add(make_slider<&Settings::brush_size>(L"Brush Size", NumberForm::Percent, 1, objects::autopaint_size_slider,
                                                 least_part))},
         slider},
        {{add(make_slider<&Settings::pressure>(L"Pressure", NumberForm::Percent, 1,
                                               objects::autopaint_pressure_slider)),
          add(make_slider<&Settings::length>(L"Length", NumberForm::Percent, 1, objects::autopaint_length_slider))},
         slider},
        {{add(make_slider<&Settings::rotation>(L"Rotation", NumberForm::Degrees, turn,
                                               objects::autopaint_direction_slider)),
          add(make_slider<&Settings::randomness>(L"Randomness", NumberForm::Percent, 1,
                                                 objects::autopaint_randomness_slider))},
         slider},
        {{add(make_switch(L"Vary Pressure", &Settings::random_pressure, objects::autopaint_pres_rnd_update)),
          add(make_switch(L"Vary Length", &Settings::random_length, objects::autopaint_length_rnd_update))},
         box},
        {{add(make_switch(L"Vary Rotation", &Settings::random_rotation, objects::autopaint_direction_rnd_update)),
          {nullptr}},
         box},
    };
    if (paints_from_photographs())
        m_rows.insert(m_rows.begin() + 1, {{add(make_colours_choice())}, choice});
    EnableObjects(false, objects::ap_script_stopping, false);
    refresh_auto_painting_controls();
}

int AutoPaintingPalette::HeightFor(int) const
{
    return height_of_rows(m_rows);
}

void AutoPaintingPalette::Layout(int width, int)
{
    place_rows(m_rows, width);
}

void refresh_auto_painting_controls()
{
    if (PaintingRun::Current())
        return;
    canvas* const document = current_document();
    const bool open = document != nullptr;
    const AutoStrokeMode mode = auto_painting_settings().mode;
    const bool can_begin = open || paints_from_photographs(); // one is asked for
    for (const int16_t object : {objects::ap_script_playing, objects::auto_painting_style,
                                 objects::ap_enable_smart_stroke, objects::ap_speed, objects::auto_painting_color})
        EnableObjects(can_begin, object, false);
    EnableObjects(open && mode == AutoStrokeMode::Smart, objects::ap_enable_smart_settings, false);
    for (const int16_t object :
         {objects::autopaint_stroke, objects::autopaint_randomness_slider, objects::autopaint_pressure_slider,
          objects::autopaint_length_slider, objects::autopaint_direction_slider, objects::autopaint_size_slider,
          objects::autopaint_pres_rnd_update, objects::autopaint_length_rnd_update,
          objects::autopaint_direction_rnd_update, objects::ap_stroke_flyout})
        EnableObjects(open && mode == AutoStrokeMode::Custom, object, false);
    // Layouts have a switch for each.
    SetObjectsState(objects::ap_enable_smart_stroke, mode == AutoStrokeMode::Smart, false);
    SetObjectsState(objects::ap_random_strokes_update, mode == AutoStrokeMode::Custom, false);
    for (int16_t object = objects::ap_script_playing; object <= objects::auto_painting_color; ++object)
        RedrawObjects(object, false);
    DataBinding::set_source_value("autopainting-enabled", open);
    DataBinding::set_source_value("autopainting-done", open && has_source_image(*document));
    const int style = current_style();
    if (style != own_style)
        DataBinding::set_source_value("current-autopainting-style", int16_t(style));
    publish_painting_preset(style);
    put_idle_cloner_away();
}
