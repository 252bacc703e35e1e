#include "platform/toolbox/text.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/position_readouts.h"

#include <initializer_list>
#include <string>

namespace
{

bool is_current_tool(std::initializer_list<ToolKind> kinds)
{
    const ToolKind current = current_tool_kind();
    return std::ranges::find(kinds, current) != kinds.end();
}

void show_point(int16_t object, Point point, bool redraw)
{
    uint8_t text[256];
    wide_to_pascal(std::to_wstring(point.h) + L", " + std::to_wstring(point.v), text);
    SetObjectsText(object, text, redraw);
}

void show_corners(Point top_left, Point bottom_right, bool redraw)
{
    show_point(objects::info_tl, top_left, redraw);
    show_point(objects::info_br, bottom_right, redraw);
}

} // namespace

void UpdateInfoForMarqueeTools(Point top_left, Point bottom_right, bool redraw)
{
    if (is_current_tool(
            {ToolKind::RectangularSelection, ToolKind::OvalSelection, ToolKind::Crop, ToolKind::PathAdjuster}))
        show_corners(top_left, bottom_right, redraw);
}

void UpdateInfoForMoveTools(Point top_left, Point bottom_right, bool redraw)
{
    const ToolKind current = current_tool_kind();
    if (current == ToolKind::LayerAdjuster || is_shape_tool(current) || edits_texts(current))
        show_corners(top_left, bottom_right, redraw);
}
