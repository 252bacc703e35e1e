#include "tavolin/framework/data/palette_visibility.h"

#include "tavolin/framework/core/attribute_binding.h"
#include "tavolin/framework/services/timer.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace
{

using Source = DataBinding::DataSource<bool>;

struct Panel {
    int16_t number;
    const char* source_name;
    Source* source = nullptr;       // as long as the program
    std::optional<bool> saved = {}; // while all are hidden
};

Panel panels[] = {
    {0, "standard-visible"},
    {126, "color-visible"},
    {130, "media-controls-visible"},
    {131, "tools-visible"},
    {132, "brushes-visible"},
    {133, "layers-palette-visible"},
    {134, "sketch-pad-palette-visible"},
};

Panel* find(int16_t number)
{
    Panel* const found = std::ranges::find(panels, number, &Panel::number);
    return found != std::end(panels) && found->source ? found : nullptr;
}

bool are_hidden()
{
    return std::ranges::any_of(panels, [](const Panel& panel) { return panel.saved.has_value(); });
}

// Some are there only while they are of use, and go with the others.
struct PanelInUse {
    PanelInUse(const char* name, const char* use, const char* panel) : shown(name, false)
    {
        const auto follow = [this](auto*) { shown.SetValue(in_use.GetValue() && is_visible.GetValue()); };
        in_use.Bind(use, follow);
        is_visible.Bind(panel, follow);
    }
    DataBinding::DataSource<bool> shown;
    DataBinding::SourceBinding<bool> in_use, is_visible;
};

// No animation comes between.
struct AllAtOnce {
    AllAtOnce() { Framework::suspend_timer_threads(); }
    ~AllAtOnce() { Framework::resume_timer_threads(); }
    AllAtOnce(const AllAtOnce&) = delete;
};

} // namespace

PaletteVisibilityTable& palette_visibility_table()
{
    static PaletteVisibilityTable table;
    return table;
}

void create_palette_visibility_sources()
{
    for (Panel& panel : panels)
        if (!panel.source)
            panel.source = new Source(panel.source_name, true, true);
    static const PanelInUse* const panels_in_use[] = {
        // as long as the program
        new PanelInUse("sketchbook-pages-visible", "sketchbook-is-open", "sketch-pad-palette-visible"),
        new PanelInUse("painting-styles-shown", "painting-styles-visible", "tools-visible"),
        new PanelInUse("photograph-shown", "photograph-visible", "tools-visible"),
    };
    (void)panels_in_use;
}

bool PaletteVisibilityTable::AnyVisible() const
{
    return std::ranges::any_of(panels, [](const Panel& panel) { return panel.source && panel.source->GetValue(); });
}

bool PaletteVisibilityTable::IsVisible(int16_t palette) const
{
    const Panel* const panel = find(palette);
    return panel && panel->source->GetValue();
}

void PaletteVisibilityTable::SetVisible(int16_t palette, bool visible)
{
    Panel* const panel = find(palette);
    if (!panel)
        return;
    if (visible)
        for (Panel& each : panels)
            each.saved.reset();
    panel->source->SetValue(visible);
}

void PaletteVisibilityTable::HideAll()
{
    if (are_hidden())
        return;
    const AllAtOnce together;
    for (Panel& panel : panels)
        if (panel.source) {
            panel.saved = panel.source->GetValue();
            panel.source->SetValue(false);
        }
}

void PaletteVisibilityTable::ShowAll()
{
    if (!are_hidden() && AnyVisible())
        return;
    const AllAtOnce together;
    for (Panel& panel : panels)
        if (panel.source) {
            panel.source->SetValue(panel.saved.value_or(true));
            panel.saved.reset();
        }
}

void PaletteVisibilityTable::RestoreSavedStates()
{
    for (Panel& panel : panels)
        if (panel.source && panel.saved) {
            panel.source->DisconnectAll();
            panel.source->SetValue(*panel.saved);
            panel.saved.reset();
        }
}
