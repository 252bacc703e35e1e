#include "tavolin/palettes/perspective_grid_items.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/preset_list.h"
#include "tavolin/interface/slider_item.h"

#include "nxcore/strings/wide_string.h"

#include <algorithm>
#include <cmath>

namespace
{

std::wstring grid_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Perspective Grid", key);
}

template <class Value>
void change_grid(Value PerspectiveGrid::*field, Value value)
{
    PerspectiveGrid grid = current_grid().perspective_grid;
    grid.*field = value;
    set_perspective_grid(grid);
}

std::unique_ptr<PaletteItem> make_plane_choice(const wchar_t* title, int16_t object_id, bool PerspectiveGrid::*plane)
{
    return std::make_unique<ChoiceItem>(
        grid_text(title), std::vector<ChoiceItem::Choice>{{1, grid_text(L"Shown")}, {0, grid_text(L"Hidden")}},
        ChoiceItem::Source{[plane] { return int16_t(current_grid().perspective_grid.*plane); },
                           [plane](int16_t shown) { change_grid(plane, shown != 0); }},
        object_id);
}

class SpacingSlider : public SliderItem
{
public:
    SpacingSlider() : SliderItem(grid_text(L"Spacing"), objects::perspective_size) {}

protected:
    NumberScale Scale() const override { return {10, 400, NumberForm::Whole}; }
    float Number() const override { return current_grid().perspective_grid.size; }
    void Change(float number) override { change_grid(&PerspectiveGrid::size, int16_t(number)); }
    void Finish() override {}
};

class LineColor : public PaletteItem
{
public:
    LineColor(const wchar_t* help, int16_t object_id, uint32_t PerspectiveGrid::*colour)
        : PaletteItem(object_id), m_help(help), m_colour(colour)
    {
    }

    void Draw(Graphics& graphics) override
    {
        graphics.FillRect(Place(), 0xFF000000 | current_grid().perspective_grid.*m_colour);
        graphics.FrameRect(Place(), theme::border);
    }
    void Click(const EventRecord&) override
    {
        uint32_t chosen = 0;
        if (pick_color_dialog(current_grid().perspective_grid.*m_colour, chosen))
            change_grid(m_colour, chosen);
    }
    std::wstring HelpText() const override { return grid_text(m_help); }

private:
    const wchar_t* const m_help;
    uint32_t PerspectiveGrid::*const m_colour;
};

std::unique_ptr<PaletteItem> make_preset_list()
{
    static std::string chosen;
    const auto choose = [](bool done, const std::string& name) {
        chosen = done ? name : std::string();
        return done;
    };
    return std::make_unique<PresetList>(
        objects::perspective_presets, L"Perspective Grid",
        PresetList::Presets{perspective_preset_names, [] { return chosen; },
                            [choose](const std::string& name) { choose(apply_perspective_preset(name), name); },
                            [choose](const std::string& name) { choose(!delete_perspective_preset(name), name); },
                            [choose](const std::string& name) { return choose(save_perspective_preset(name), name); }});
}

} // namespace

std::vector<PropertyItem> make_perspective_grid_items()
{
    std::vector<PropertyItem> items;
    const auto add = [&](std::unique_ptr<PaletteItem> item, int width) {
        items.push_back({std::move(item), width, {PropertySection::PerspectiveGrid}});
    };
    add(make_preset_list(), 150);
    add(make_plane_choice(L"Horizontal", objects::perspective_horizontal_plane, &PerspectiveGrid::horizontal_plane),
        110);
    add(std::make_unique<LineColor>(L"Horizontal Color", objects::perspective_horizontal_color,
                                    &PerspectiveGrid::horizontal_color),
        28);
    add(make_plane_choice(L"Vertical", objects::perspective_vertical_plane, &PerspectiveGrid::vertical_plane), 110);
    add(std::make_unique<LineColor>(L"Vertical Color", objects::perspective_vertical_color,
                                    &PerspectiveGrid::vertical_color),
        28);
    add(std::make_unique<SpacingSlider>(), 130);
    return items;
}
