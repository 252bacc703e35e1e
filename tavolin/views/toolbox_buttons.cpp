#include "tavolin/views/toolbox_buttons.h"

#include "tavolin/base/binding/events.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/upcalls/palettes.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <string_view>

namespace
{

constexpr struct {
    std::wstring_view name;
    ToolKind kind;
} tool_names[] = {
    {L"Rectangular Select Tool", ToolKind::RectangularSelection},
    {L"Oval Select Tool", ToolKind::OvalSelection},
    {L"Lasso Tool", ToolKind::Lasso},
    {L"Eyedropper Tool", ToolKind::Dropper},
    {L"Crop Tool", ToolKind::Crop},
    {L"Move Tool", ToolKind::LayerAdjuster},
    {L"Zoom Tool", ToolKind::Magnifier},
    {L"Pan Tool", ToolKind::Hand},
    {L"Rotate Tool", ToolKind::RotatePage},
    {L"Fill Tool", ToolKind::PaintBucket},
};

void show_brush_selector()
{
    const DbryEditArea* const area = get_current_edit_area();
    if (area && !(area->IsBrushCreatorPad() && area->GetPadHandler()))
        show_palette(PaletteId::BrushSelector, true);
}

void select_what_is_visible_or_nothing()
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
    zoom_current_view_to_fit();
}

void turn_back()
{
    if (get_current_edit_area())
        set_current_view_rotation(0);
}

struct DoubleClick {
    ToolKind kind;
    const char* responder;
    void (*action)();
};
constexpr DoubleClick double_clicks[] = {
    {ToolKind::Brush, "onBrushDoubleClick", show_brush_selector},
    {ToolKind::RectangularSelection, "onSelectionDoubleClick", select_what_is_visible_or_nothing},
    {ToolKind::OvalSelection, nullptr, select_what_is_visible_or_nothing},
    {ToolKind::Magnifier, "onMagnifyDoubleClick", show_actual_size},
    {ToolKind::Hand, "onPanDoubleClick", show_whole_picture},
    {ToolKind::RotatePage, "onRotateDoubleClick", turn_back},
    {ToolKind::PaintBucket, "onBucketDoubleClick", paint_bucket_options_dialog},
};

class DoubleClickResponder : public DataBinding::EventResponder
{
public:
    explicit DoubleClickResponder(const DoubleClick& row) : EventResponder(row.responder), m_action(row.action) {}
    void OnDoubleClick(intptr_t, intptr_t) override { m_action(); }

private:
    void (*const m_action)();
};

} // namespace

int16_t tool_index_by_name(const std::wstring& name)
{
    for (const auto& tool : tool_names)
        if (tool.name == name)
            return int16_t(tool.kind) - 1;
    return 0;
}

std::wstring tool_name_by_index(int16_t button)
{
    for (const auto& tool : tool_names)
        if (int16_t(tool.kind) - 1 == button)
            return std::wstring(tool.name);
    return {};
}

void double_click_toolbox_button(int16_t button)
{
    tool_double_click(toolbox_tool(button));
}

void tool_double_click(ToolKind kind)
{
    const auto found = std::ranges::find(double_clicks, kind, &DoubleClick::kind);
    if (found != std::end(double_clicks))
        found->action();
}

void double_click_tool_by_name(ConstPascal name)
{
    double_click_toolbox_button(tool_index_by_name(pstring_to_wstring(name)));
}

void create_double_click_responders()
{
    for (const DoubleClick& row : double_clicks)
        if (row.responder)
            new DoubleClickResponder(row); // as long as the program
}
