#include "tavolin/document/canvas.h"
#include "tavolin/interface/palettes.h"
#include "tavolin/selection/selection.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/views/current_tool.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tool_options.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <string_view>

// A double click on a tool's button is the short way to what the tool is mostly used for.

namespace
{

void show_brush_selector()
{
    show_palette(ClassicPalette::BrushSelector, true);
}

void drop_or_make_selection()
{
    picture_has_selection(current_document()) ? deselect() : select_visible_area();
}

void show_actual_size()
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return;
    constexpr Fixed actual_size = 0x10000;
    if (area->GetPicture()->view_state.zoom != actual_size)
        set_view_scale(actual_size, *area);
    center_view_on_picture(*area);
}

void show_whole_picture()
{
    if (get_current_edit_area())
        zoom_current_view_to_fit();
}

void turn_back()
{
    if (get_current_edit_area())
        set_current_view_rotation(0);
}

struct DoubleClick {
    ToolKind kind;
    std::string_view name; // by which layouts know the tool
    void (*action)();
};
constexpr DoubleClick double_clicks[] = {
    {ToolKind::Brush, "Brush", show_brush_selector},
    {ToolKind::RectangularSelection, "Rectangular Select Tool", drop_or_make_selection},
    {ToolKind::OvalSelection, "Oval Select Tool", drop_or_make_selection},
    {ToolKind::Magnifier, "Zoom Tool", show_actual_size},
    {ToolKind::Hand, "Pan Tool", show_whole_picture},
    {ToolKind::RotatePage, "Rotate Tool", turn_back},
};

template <class Key>
void run_double_click(Key DoubleClick::*member, const Key& key)
{
    const auto found = std::ranges::find(double_clicks, key, member);
    if (found != std::end(double_clicks))
        found->action();
}

} // namespace

void tool_double_click(int16_t button)
{
    run_double_click(&DoubleClick::kind, ToolKind(button + 1));
}

void tool_double_click_by_name(ConstPascal name)
{
    run_double_click(&DoubleClick::name, std::string_view(reinterpret_cast<const char*>(name) + 1, name[0]));
}
