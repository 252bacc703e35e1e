#include "tavolin/upcalls/current_tool.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/selection.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layers_panel.h"
#include "tavolin/upcalls/tool_in_dialog.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <array>

using Tools::ToolHolder;

namespace
{

constexpr uint16_t new_tool_opcode = 42;

// The section of the property bar, by kind.
constexpr int16_t property_sections[last_tool_kind + 1] = {
    0,  4,  7,  27, 6,  6,  6,  6,  16, 17, 18, 9, 9, 9, 9, 12, 14, 14,
    14, 14, 14, 23, 24, 25, 26, 19, 21, 20, 22, 5, 8, 1, 2, 3,  14,
};

constexpr std::array pad_tools = {ToolKind::Brush, ToolKind::RectangularSelection, ToolKind::OvalSelection,
                                  ToolKind::Lasso, ToolKind::PolygonSelection,     ToolKind::Magnifier,
                                  ToolKind::Hand};

// Tools that share a button; the index of a sub-tool counts from `first`.
struct ToolGroup {
    std::initializer_list<ToolKind> kinds;
    ToolKind first;
    int chosen = 0;
};

ToolGroup* group_of(ToolKind kind)
{
    using enum ToolKind;
    static ToolGroup groups[] = {
        {{LayerAdjuster, PathAdjuster}, LayerAdjuster},
        {{RectangularSelection, OvalSelection, Lasso}, RectangularSelection},
        {{ShapePen, QuickCurve}, ShapePen},
        {{ShapeRectangle, ShapeOval}, ShapeRectangle},
        {{ShapeSelection, Scissors, AddPoint, RemovePoint, ConvertPoint, ShapePicking}, ShapeSelection},
        {{PerspectiveGrid, Hand, RotatePage}, Hand},
    };
    const auto found = std::ranges::find_if(
        groups, [kind](const ToolGroup& group) { return std::ranges::find(group.kinds, kind) != group.kinds.end(); });
    return found == std::end(groups) ? nullptr : found;
}

void show_in_toolbox(ToolKind kind)
{
    const int16_t button = int16_t(kind == ToolKind::ShapePicking ? ToolKind::ShapeSelection : kind) - 1;
    SetObjectsShortValue(objects::current_tool, button, true);
    if (!brush_creator_pad_is_current())
        return;
    const auto found = std::ranges::find(pad_tools, kind);
    if (found != pad_tools.end())
        SetObjectsShortValue(objects::pad_tool, int16_t(found - pad_tools.begin()), true);
}

void tell_tool_sources(ToolKind kind)
{
    const bool brush = kind == ToolKind::Brush;
    DataBinding::set_source_value("any-brush-tool-active", brush);
    DataBinding::set_source_value("any-brush-tool-using-grain-active",
                                  brush && variant_dab_method_test(current_variant()));
    DataBinding::set_source_value("dropper-tool-active", kind == ToolKind::Dropper);
    DataBinding::set_source_value("cloner-tool-active", kind == ToolKind::Cloner);
}

void record_new_tool(ToolKind kind)
{
    record_script_header({new_tool_opcode, 0, 10});
    record_script_short(int16_t(kind));
}

} // namespace

bool has_tool(ToolKind kind)
{
    return Tools::CreateTool(kind) != nullptr;
}

bool is_allowed_tool(ToolKind kind)
{
    return !brush_creator_pad_is_current() || kind == ToolKind::Dropper ||
           std::ranges::find(pad_tools, kind) != pad_tools.end();
}

void record_current_tool()
{
    if (is_tool_kind(int(current_tool_kind())))
        record_new_tool(current_tool_kind());
}

void use_tool_in_dialog(WindowRecord* window, Point press)
{
    DocMouseEvent event = DocMouseEvent::FromCursor();
    event.SetWindow(window);
    event.SetWindowPoint({press.h, press.v});
    if (event.IsValid())
        ToolHolder::Instance().Current().TrackModal(event);
}

void new_tool(ToolKind kind)
{
    CommandScope::LetGo();
    const ToolKind before = current_tool_kind();
    if (before == kind || !is_tool_kind(int(kind)))
        return;
    ToolHolder& tools = ToolHolder::Instance();
    if (!has_tool(kind) || !tools.CommitCurrent()) {
        show_in_toolbox(before);
        return;
    }
    show_property_section(property_sections[int(kind)]);
    record_new_tool(kind);
    const ToolKind now = tools.SetTool(kind);
    tools.Current().PrepareForUse();
    tell_tool_sources(now);
    show_in_toolbox(now);
    if (before == ToolKind::Transform || now == ToolKind::Transform)
        update_layer_controls(false);
    check_paint_target();
    update_last_effect_items();
    if (edits_texts(before) != edits_texts(now))
        text_marks_changed(current_document());
    update_layer_position_readout(true);
    update_selection_origin_readout(true);
}

int current_sub_tool()
{
    const ToolGroup* const group = group_of(current_tool_kind());
    return group ? group->chosen : 0;
}

void choose_sub_tool(int index)
{
    ToolGroup* const group = group_of(current_tool_kind());
    const int kind = group ? int(group->first) + index : 0;
    if (!is_tool_kind(kind) || index < 0)
        return;
    group->chosen = index;
    new_tool(ToolKind(kind));
}

ToolKind toolbox_tool(int button)
{
    if (!brush_creator_pad_is_current())
        return is_tool_kind(button + 1) ? ToolKind(button + 1) : ToolKind::None;
    return button >= 0 && button < int(pad_tools.size()) ? pad_tools[size_t(button)] : ToolKind::None;
}

void choose_toolbox_button(int button)
{
    new_tool(toolbox_tool(button));
}

void reset_current_tool()
{
    Tools::current_tool().ResetTool();
}

void put_current_tool_away()
{
    ToolHolder::Instance().SetTool(ToolKind::Brush);
}
