#include "tavolin/views/tools/tool.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/shapes/shape_transforms.h"
#include "tavolin/transforms/transform_handles.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/layer_dragging.h"

#include <utility>

namespace Tools
{

namespace
{

enum SharedCursor : int16_t { kPick = 204, kMoveLayer = 224, kCopyLayer = 402 };

// Over a handle of a selected layer; 0: there is none.
int16_t handle_cursor(const DocMouseEvent& event, bool command)
{
    const int16_t of_shape = shape_handle_cursor(*event.picture, event.WindowPoint(), command);
    return of_shape ? of_shape : transform_handle_cursor(*event.picture, event.WindowPoint(), command);
}

} // namespace

void CTool::MouseDown(const DocMouseEvent&) {}

void CTool::MouseUp(const DocMouseEvent&) {}

void CTool::LayerClick(DocMouseEvent event)
{
    const uint32_t keys = event.ToolModifiers();
    if (std::exchange(layerClickPending, false) && event.PicksLayer())
        event.modifiers &= ~uint32_t(cmdKey);
    else if (keys == (optionKey | shiftKey) && !handle_cursor(event, false)) {
        pick_color_at_click(event, false);
        painted = true;
        return;
    } else if (keys == (cmdKey | optionKey | shiftKey) && !handle_cursor(event, false))
        event.modifiers &= ~tool_modifiers; // as without any
    LayerDragOptions options;
    options.copy = event.modifiers & optionKey;
    drag_layers(event.picture, event.ToEventRecord(false), options); // until the release
    event.editArea->RefreshLayerMarks();
}

bool CTool::ShapeClick(const DocMouseEvent& event)
{
    if (event.ToolModifiers() != optionKey)
        return false;
    pick_color_at_click(event, false);
    painted = true;
    return true;
}

void CTool::SetLayerCursor(const DocMouseEvent& event)
{
    const uint32_t keys = event.ToolModifiers();
    const bool command_chooses_layers = std::exchange(layerClickPending, false);
    const bool command = keys & cmdKey && !command_chooses_layers;
    if (const int16_t handle = handle_cursor(event, command)) {
        set_cursor(handle, true);
        return;
    }
    const bool copies = command_chooses_layers ? keys == (cmdKey | optionKey) : keys == optionKey;
    set_cursor(keys == (optionKey | shiftKey) ? kPick : copies ? kCopyLayer : kMoveLayer, true);
}

} // namespace Tools
