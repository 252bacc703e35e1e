#include "tavolin/palettes/palettes.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/control_sections.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/brushes/tracker_palette.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/colour/colour_set_palette.h"
#include "tavolin/colour/colours_palette.h"
#include "tavolin/colour/mixer_palette.h"
#include "tavolin/document/modified.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/materials/gradients_palette.h"
#include "tavolin/materials/papers_palette.h"
#include "tavolin/materials/patterns_palette.h"
#include "tavolin/materials/portfolio_palette.h"
#include "tavolin/materials/selections_palette.h"
#include "tavolin/materials/weaves_palette.h"
#include "tavolin/palettes/brush_selector_bar.h"
#include "tavolin/palettes/channels_palette.h"
#include "tavolin/palettes/info_palette.h"
#include "tavolin/palettes/layers_palette.h"
#include "tavolin/palettes/scripts_palette.h"
#include "tavolin/palettes/toolbox.h"
#include "tavolin/text/text_palette.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layers_panel.h"

#include <algorithm>
#include <memory>

namespace
{

constexpr int16_t info_preview_object = 355;
constexpr int least_column = 236, widest_column = 300, least_list = 180; // at the right, at scale 1

struct Palettes {
    ToolboxPalette toolbox;
    BrushSelectorBar brush_selector;
    ColoursPalette colors;
    LayersPalette layers;
    PapersPalette papers;
    TrackerPalette tracker;
    BrushControlsPalette brush_controls;
    InfoPalette info;
    WeavesPalette weaves;
    TextPalette text;
    SelectionsPalette selections;
    ChannelsPalette channels;
    MixerPalette mixer;
    ColourSetPalette colour_set;
    MovieWindow movie; // shown with every movie
    GradientsPalette gradients;
    PatternsPalette patterns;
    ScriptsPalette scripts;
    UnderpaintingPalette underpainting;
    AutoPaintingPalette auto_painting;
    PortfolioPalette images;
    // What the painter chose, for the next start; in the order of ClassicPalette.
    DataBinding::DataSource<bool> chosen[20] = {{"toolbox-shown", true, true},
                                                {"brush-selector-bar-shown", true, true},
                                                {"colors-palette-shown", true, true},
                                                {"layers-palette-shown", true, true},
                                                {"papers-palette-shown", false, true},
                                                {"tracker-palette-shown", false, true},
                                                {"brush-controls-shown", false, true},
                                                {"info-palette-shown", false, true},
                                                {"weaves-palette-shown", false, true},
                                                {"text-palette-shown", false, true},
                                                {"selections-palette-shown", false, true},
                                                {"channels-palette-shown", false, true},
                                                {"mixer-palette-shown", false, true},
                                                {"color-set-palette-shown", false, true},
                                                {"gradients-palette-shown", false, true},
                                                {"patterns-palette-shown", false, true},
                                                {"scripts-palette-shown", false, true},
                                                {"underpainting-palette-shown", false, true},
                                                {"auto-painting-palette-shown", false, true},
                                                {"images-palette-shown", false, true}};
};

std::unique_ptr<Palettes> palettes;

constexpr ClassicPalette all_palettes[] = {
    ClassicPalette::Toolbox, ClassicPalette::BrushSelector, ClassicPalette::Colors,        ClassicPalette::Layers,
    ClassicPalette::Papers,  ClassicPalette::Tracker,       ClassicPalette::BrushControls, ClassicPalette::Info,
    ClassicPalette::Weaves,  ClassicPalette::Text,          ClassicPalette::Selections,    ClassicPalette::Channels,
    ClassicPalette::Mixer,   ClassicPalette::ColourSet,     ClassicPalette::Gradients,     ClassicPalette::Patterns,
    ClassicPalette::Scripts, ClassicPalette::Underpainting, ClassicPalette::AutoPainting,  ClassicPalette::Images};

PaletteWindow& window_of(ClassicPalette palette)
{
    switch (palette) {
    case ClassicPalette::Toolbox:
        return palettes->toolbox;
    case ClassicPalette::BrushSelector:
        return palettes->brush_selector;
    case ClassicPalette::Colors:
        return palettes->colors;
    case ClassicPalette::Papers:
        return palettes->papers;
    case ClassicPalette::Tracker:
        return palettes->tracker;
    case ClassicPalette::Info:
        return palettes->info;
    case ClassicPalette::Weaves:
        return palettes->weaves;
    case ClassicPalette::Text:
        return palettes->text;
    case ClassicPalette::Selections:
        return palettes->selections;
    case ClassicPalette::Channels:
        return palettes->channels;
    case ClassicPalette::Mixer:
        return palettes->mixer;
    case ClassicPalette::ColourSet:
        return palettes->colour_set;
    case ClassicPalette::Gradients:
        return palettes->gradients;
    case ClassicPalette::Patterns:
        return palettes->patterns;
    case ClassicPalette::Scripts:
        return palettes->scripts;
    case ClassicPalette::Underpainting:
        return palettes->underpainting;
    case ClassicPalette::AutoPainting:
        return palettes->auto_painting;
    case ClassicPalette::Images:
        return palettes->images;
    case ClassicPalette::BrushControls:
        return palettes->brush_controls;
    case ClassicPalette::Layers:
        break;
    }
    return palettes->layers;
}

bool is_chosen(ClassicPalette palette)
{
    return palettes->chosen[size_t(palette)].GetValue();
}

int column_width(const RECT& inside)
{
    return std::clamp((inside.right - inside.left) * 3 / 16, theme::scaled(least_column), theme::scaled(widest_column));
}

// Stands palettes at the edges of what is left of the main window's inside.
class Docking
{
public:
    explicit Docking(const RECT& inside) : free(inside) { ClientToScreen(program_windows().main, &corner); }

    void AtTop(PaletteWindow& palette, int height)
    {
        Stand(palette, {free.left, free.top, free.right, free.top + height});
        free.top += height;
    }
    void AtBottom(PaletteWindow& palette, int height)
    {
        Stand(palette, {free.left, free.bottom - height, free.right, free.bottom});
        free.bottom -= height;
    }
    void AtLeft(PaletteWindow& palette, int width)
    {
        Stand(palette, {free.left, free.top, free.left + width, free.bottom});
        free.left += width;
    }

    // One below the other; the last takes the rest of the height.
    struct Stacked {
        PaletteWindow* palette;
        int height;
    };
    void AtRight(const std::vector<Stacked>& column, int width)
    {
        int top = free.top;
        for (const Stacked& one : column) {
            const int bottom = &one == &column.back() ? free.bottom : std::min(top + one.height, int(free.bottom));
            Stand(*one.palette, {free.right - width, top, free.right, bottom});
            top = bottom;
        }
        free.right -= column.empty() ? 0 : width;
    }

    RECT free;

private:
    void Stand(PaletteWindow& palette, const RECT& place) const
    {
        palette.SetBounds(
            {place.left + corner.x, place.top + corner.y, place.right + corner.x, place.bottom + corner.y});
    }

    POINT corner = {0, 0};
};

// Beside each other where they do not fit below each other; lists keep a useful height.
void stand_at_right(Docking& docking, const std::vector<Docking::Stacked>& wanted, int width)
{
    std::vector<Docking::Stacked> column, others;
    int room = docking.free.bottom - docking.free.top;
    for (const Docking::Stacked& one : wanted)
        room -= one.height == 0 ? theme::scaled(least_list) : 0;
    for (const Docking::Stacked& one : wanted) {
        const bool fits = one.height <= room || one.height == 0 || column.empty();
        (fits ? column : others).push_back(one);
        room -= fits ? one.height : 0;
    }
    docking.AtRight(column, width);
    if (!others.empty())
        stand_at_right(docking, others, width);
}

RECT dock_palettes(const RECT& inside)
{
    Docking docking(inside);
    if (palettes->brush_selector.IsShown())
        docking.AtTop(palettes->brush_selector, BrushSelectorBar::Height());
    if (palettes->toolbox.IsShown())
        docking.AtLeft(palettes->toolbox, palettes->toolbox.WidthFor(docking.free.bottom - docking.free.top));
    const int width = column_width(inside);
    std::vector<Docking::Stacked> column;
    if (palettes->colors.IsShown())
        column.push_back({&palettes->colors, ColoursPalette::HeightFor(width)});
    if (palettes->papers.IsShown())
        column.push_back({&palettes->papers, PapersPalette::Height()});
    if (palettes->gradients.IsShown())
        column.push_back({&palettes->gradients, GradientsPalette::Height()});
    if (palettes->patterns.IsShown())
        column.push_back({&palettes->patterns, PatternsPalette::Height()});
    if (palettes->weaves.IsShown())
        column.push_back({&palettes->weaves, WeavesPalette::Height()});
    if (palettes->text.IsShown())
        column.push_back({&palettes->text, palettes->text.Height()});
    if (palettes->selections.IsShown())
        column.push_back({&palettes->selections, SelectionsPalette::Height()});
    if (palettes->tracker.IsShown())
        column.push_back({&palettes->tracker, TrackerPalette::Height()});
    if (palettes->info.IsShown())
        column.push_back({&palettes->info, InfoPalette::Height()});
    if (palettes->channels.IsShown())
        column.push_back({&palettes->channels, ChannelsPalette::Height()});
    if (palettes->scripts.IsShown())
        column.push_back({&palettes->scripts, ScriptsPalette::Height()});
    if (palettes->underpainting.IsShown())
        column.push_back({&palettes->underpainting, palettes->underpainting.Height()});
    if (palettes->auto_painting.IsShown())
        column.push_back({&palettes->auto_painting, palettes->auto_painting.Height()});
    if (palettes->images.IsShown())
        column.push_back({&palettes->images, PortfolioPalette::Height()});
    if (palettes->layers.IsShown())
        column.push_back({&palettes->layers, 0});
    stand_at_right(docking, column, width);
    column.clear();
    if (palettes->mixer.IsShown())
        column.push_back({&palettes->mixer, MixerPalette::Height()});
    if (palettes->colour_set.IsShown())
        column.push_back({&palettes->colour_set, ColourSetPalette::Height()});
    if (palettes->brush_controls.IsShown())
        column.push_back({&palettes->brush_controls, 0});
    docking.AtRight(column, theme::scaled(least_column));
    if (palettes->movie.IsShown())
        docking.AtBottom(palettes->movie, MovieWindow::Height());
    return docking.free;
}

void tell_what_is_shown()
{
    constexpr std::pair<ClassicPalette, int16_t> states[] = {{ClassicPalette::Toolbox, kToolboxShown},
                                                             {ClassicPalette::BrushSelector, kBrushSelectorShown},
                                                             {ClassicPalette::Colors, kColoursPaletteShown},
                                                             {ClassicPalette::Layers, kLayersPaletteShown},
                                                             {ClassicPalette::Papers, kPapersPaletteShown},
                                                             {ClassicPalette::Tracker, kTrackerPaletteShown},
                                                             {ClassicPalette::Info, kInfoPaletteShown},
                                                             {ClassicPalette::Weaves, kWeavesPaletteShown},
                                                             {ClassicPalette::Text, kTextPaletteShown},
                                                             {ClassicPalette::Selections, kSelectionsPaletteShown},
                                                             {ClassicPalette::Channels, kChannelsPaletteShown},
                                                             {ClassicPalette::Mixer, kMixerPaletteShown},
                                                             {ClassicPalette::ColourSet, kColourSetPaletteShown},
                                                             {ClassicPalette::Gradients, kGradientsPaletteShown},
                                                             {ClassicPalette::Patterns, kPatternsPaletteShown},
                                                             {ClassicPalette::Scripts, kScriptsPaletteShown},
                                                             {ClassicPalette::Underpainting, kUnderpaintingShown},
                                                             {ClassicPalette::AutoPainting, kAutoPaintingShown},
                                                             {ClassicPalette::Images, kImagesPaletteShown}};
    for (const auto& [palette, state] : states)
        set_ui_state(state, is_palette_shown(palette));
    for (const ControlSection& section : brush_control_sections())
        set_ui_state(section.number, is_brush_section_shown(section.number));
    set_ui_state(kPalettesShown, !palettes_are_hidden());
}

// The wheel over a palette; elsewhere it is for the documents.
Err scroll_palette(void*, EventRef event, void*)
{
    constexpr int rows_a_notch = 1, notch = 120;
    int32_t turned = 0;
    Point place = {};
    if (!GetEventParameter(event, 'mwdl', &turned) || !GetEventParameter(event, 'mloc', &place))
        return kEventNotHandled;
    const int rows = -turned * rows_a_notch / notch;
    return rows && PaletteWindow::ScrollAt(place, rows) ? Err(0) : kEventNotHandled;
}

// The switch of layouts that hides all panels at once; its text tells what it would do.
struct PanelsSwitch : DataBinding::IDataListener {
    void OnDataChanged(DataBinding::IDataSource*) override
    {
        const bool shown = DataBinding::find_source<bool>("show-hide-panels")->GetValue();
        hide_palettes(!shown);
        for (const char* const text : {"show-hide-panels-text", "show-hide-panels-tooltip"})
            DataBinding::set_source_value<TNxStringUTF8>(text, shown ? L"HidePanels" : L"ShowPanels");
    }
};

void follow_panels_switch()
{
    static PanelsSwitch listener;
    if (auto* const source = DataBinding::find_source<bool>("show-hide-panels"))
        source->Connect(&listener, true);
}

} // namespace

std::span<const ClassicPalette> classic_palettes()
{
    return all_palettes;
}

bool load_classic_palettes()
{
    constexpr EventType wheel = {'mous', kWheelMoved};
    InstallEventHandler(GetApplicationEventTarget(), scroll_palette, 1, &wheel, nullptr);
    load_thumbnail_settings();
    palettes = std::make_unique<Palettes>();
    update_layer_controls(false);
    show_chosen_palettes();
    follow_panels_switch();
    return true;
}

void close_classic_palettes()
{
    palettes.reset();
}

void show_chosen_palettes()
{
    if (!palettes)
        return;
    for (const ClassicPalette palette : all_palettes)
        window_of(palette).Show(is_chosen(palette));
    arrange_palette_windows();
}

bool is_palette_shown(ClassicPalette palette)
{
    return palettes && window_of(palette).IsShown();
}

void show_palette(ClassicPalette palette, bool show)
{
    if (!palettes)
        return;
    palettes->chosen[size_t(palette)].SetValue(show); // also while all are hidden
    if (is_palette_shown(palette) == show)
        return;
    window_of(palette).Show(show);
    arrange_palette_windows();
    tell_what_is_shown();
}

bool palettes_are_hidden()
{
    return palettes && std::ranges::none_of(all_palettes, is_palette_shown);
}

void hide_palettes(bool hide)
{
    if (!palettes || palettes_are_hidden() == hide)
        return;
    const bool any_chosen = std::ranges::any_of(all_palettes, is_chosen);
    for (const ClassicPalette palette : all_palettes)
        window_of(palette).Show(!hide && (is_chosen(palette) || !any_chosen));
    arrange_palette_windows();
    tell_what_is_shown();
}

void arrange_palette_windows()
{
    const ProgramWindows& windows = program_windows();
    if (!windows.main || !windows.client)
        return;
    RECT free;
    GetClientRect(windows.main, &free);
    if (palettes) {
        palettes->movie.Show(current_movie() && !palettes_are_hidden());
        free = dock_palettes(free);
    }
    MoveWindow(windows.client, free.left, free.top, free.right - free.left, free.bottom - free.top, true);
}

MovieWindow* movie_window()
{
    return palettes ? &palettes->movie : nullptr;
}

bool palette_key_down(const EventRecord& event)
{
    return PaletteWindow::KeyAt(event.where, event);
}

void refresh_palettes_when_idle()
{
    if (is_palette_shown(ClassicPalette::Info))
        refresh_info_palette();
    if (!std::exchange(pending_refresh_flag(), false))
        return;
    RedrawObjects(layer_list_object, false);
    RedrawObjects(channel_list_object, false);
    RedrawObjects(info_preview_object, false);
    movie_window_refresh_painting();
    if (is_palette_shown(ClassicPalette::Underpainting))
        refresh_underpainting_controls();
}
