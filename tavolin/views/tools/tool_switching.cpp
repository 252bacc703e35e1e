#include "tavolin/upcalls/current_tool.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/shown_colours.h"
#include "tavolin/upcalls/tool_in_dialog.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/own_brush_tools.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/tool_table.h"

#include <array>
#include <ranges>

using Tools::find_tool_row;
using Tools::tool_rows;
using Tools::ToolHolder;
using Tools::ToolRow;

namespace
{

constexpr uint16_t new_tool_opcode = 42;

auto pad_tools()
{
    return tool_rows() | std::views::filter(&ToolRow::on_pads);
}

// The sub-tool that was chosen last, of the current tool and its kin. Null: it has none.
int* chosen_sub_tool()
{
    static std::array<int, last_tool_kind + 1> chosen = {};
    const ToolRow* const row = find_tool_row(current_tool_kind());
    return row && row->first_sub_tool != ToolKind::None ? &chosen[size_t(row->first_sub_tool)] : nullptr;
}

void show_in_toolbox(ToolKind kind)
{
    const int16_t button = int16_t(kind == ToolKind::ShapePicking ? ToolKind::ShapeSelection : kind) - 1;
    SetObjectsShortValue(objects::current_tool, button, true);
    if (!brush_creator_pad_is_current())
        return;
    for (int16_t pad_button = 0; const ToolRow& row : pad_tools()) {
        if (row.kind == kind)
            SetObjectsShortValue(objects::pad_tool, pad_button, true);
        ++pad_button;
    }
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

// Selected points are for these tools, from the first of them to the last.
bool works_on_points(ToolKind kind)
{
    return is_path_tool(kind) || kind == ToolKind::Text;
}

void record_new_tool(ToolKind kind)
{
    record_script_header({new_tool_opcode, 0, 10});
    record_script_short(int16_t(kind));
}

} // namespace

bool has_tool(ToolKind kind)
{
    return find_tool_row(kind);
}

bool is_allowed_tool(ToolKind kind)
{
    const ToolRow* const row = find_tool_row(kind);
    return !brush_creator_pad_is_current() || kind == ToolKind::Dropper || (row && row->on_pads);
}

void record_current_tool()
{
    if (!is_tool_kind(int(current_tool_kind())))
        return;
    record_new_tool(current_tool_kind());
    if (const auto* const tool = dynamic_cast<const Tools::CSubstitutedBrushTool*>(&ToolHolder::Instance().Current()))
        tool->RecordBrush();
}

void use_tool_in_dialog(WindowRecord* window, Point press)
{
    DocMouseEvent event = DocMouseEvent::FromCursor();
    event.SetWindow(window);
    event.SetWindowPoint({press.h, press.v});
    if (event.IsValid())
        ToolHolder::Instance().Current().TrackModal(event);
}

enum class TakenUp { Anew, Again };

static void switch_tool(ToolKind kind, TakenUp how)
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
    show_property_section(find_tool_row(kind)->property_section);
    record_new_tool(kind);
    canvas* const document = current_document();
    if (document && works_on_points(before) != works_on_points(kind))
        deselect_all_points(*document);
    const ToolKind now = tools.SetTool(kind);
    if (how == TakenUp::Anew)
        tools.Current().PrepareForUse();
    tell_tool_sources(now);
    show_in_toolbox(now);
    redraw_color_objects(); // they are grey for a brush that clones its colours
    show_document_state();
    if (edits_texts(before) != edits_texts(now))
        text_marks_changed(document);
    update_layer_position_readout(true);
}

void new_tool(ToolKind kind)
{
    switch_tool(kind, TakenUp::Anew);
}

void choose_tool(ToolKind kind)
{
    using enum ToolKind;
    new_tool(kind);
    if (kind == Cloner || kind == RubberStamp || kind == Dodge || kind == Burn)
        set_brush_line_mode(false);
}

void give_back_tool(ToolKind kind)
{
    switch_tool(kind, TakenUp::Again);
}

int current_sub_tool()
{
    const int* const chosen = chosen_sub_tool();
    return chosen ? *chosen : 0;
}

void choose_sub_tool(int index)
{
    int* const chosen = chosen_sub_tool();
    const int kind = chosen ? int(find_tool_row(current_tool_kind())->first_sub_tool) + index : 0;
    if (!is_tool_kind(kind) || index < 0)
        return;
    *chosen = index;
    new_tool(ToolKind(kind));
}

ToolKind toolbox_tool(int button)
{
    if (!brush_creator_pad_is_current())
        return is_tool_kind(button + 1) ? ToolKind(button + 1) : ToolKind::None;
    for (const ToolRow& row : pad_tools())
        if (button-- == 0)
            return row.kind;
    return ToolKind::None;
}

void choose_toolbox_button(int button)
{
    choose_tool(toolbox_tool(button));
}

void reset_current_tool()
{
    Tools::current_tool().ResetTool();
}

void put_current_tool_away()
{
    ToolHolder::Instance().SetTool(ToolKind::Brush);
}
