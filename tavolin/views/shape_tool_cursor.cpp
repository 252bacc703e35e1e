#include "tavolin/views/shape_tool_cursor.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/shape.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/shapes/pen_cursor.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

constexpr int16_t cross_cursor = 2;
constexpr int16_t text_cursor = 98;
constexpr int16_t selection_cursor = 144;
constexpr int16_t scissors_cursor = 145;
constexpr int16_t convert_cursor = 147;
constexpr int16_t pen_cursor = 212;

constexpr int16_t layer_section = 7;
constexpr int16_t shape_section = 14;

bool points_at_text(const canvas& document, const EventRecord& event)
{
    const text_cruiser* const layer = current_text_layer(&document);
    Point point = event.where;
    GlobalToLocal(&point);
    return layer && text_contains_point(*layer->text, in_pixels(document.WindowToPictureFixed(point)));
}

int16_t cursor_of_tool(ToolKind tool, const canvas& document, const EventRecord& event)
{
    switch (tool) {
    case ToolKind::Lasso:
    case ToolKind::ShapePen:
    case ToolKind::QuickCurve:
        return pen_cursor;
    case ToolKind::ShapeRectangle:
    case ToolKind::ShapeOval:
    case ToolKind::AddPoint:
        return cross_cursor;
    case ToolKind::Text:
        return points_at_text(document, event) ? text_cursor : cross_cursor;
    case ToolKind::ShapeSelection:
        return selection_cursor;
    case ToolKind::Scissors:
        return scissors_cursor;
    case ToolKind::ConvertPoint:
        return convert_cursor;
    default:
        return cursor_arrow;
    }
}

void show_first_selected_shape(canvas& document)
{
    const std::vector<cruiser*>& selected = document.CollectSelectedLayers();
    if (!selected.empty() && selected.front()->type == CruiserType::Shape)
        SetObjectsState(objects::shape_filled, selected.front()->flags & shape_flag::filled, true);
}

} // namespace

void adjust_shape_tool_cursor(const EventRecord& event)
{
    canvas* const document = current_document();
    if (!document)
        return;
    const ToolKind tool = current_tool_kind();
    const bool command = (event.modifiers & (cmdKey | shiftKey)) == cmdKey;
    if (!command) {
        give_back_property_section();
    } else {
        if (property_section_is_lent() && tool != ToolKind::AddPoint)
            return;
        set_cursor(selection_cursor);
        if (lend_property_section(any_layer_selected(*document) ? layer_section : shape_section))
            show_first_selected_shape(*document);
    }
    if (tool == ToolKind::ShapePen || (tool == ToolKind::QuickCurve && command))
        set_cursor_over_shapes(*document, event);
    else if (!command)
        set_cursor(cursor_of_tool(tool, *document, event));
}
