#include "tavolin/views/pen_memory.h"

#include "nxcore/tablet/tablet.h"
#include "platform/toolbox/text.h"
#include "platform/windows/messages.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/painting/brush_tracking.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/pen_tracker.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{

constexpr int16_t first_brushes_list = 29; // pairs of a category and a variant
constexpr size_t most_pens = 100;

struct PenMemory {
    TNxCursorKind kind = TNxCursorKind::Unknown;
    uint32_t physical_id = 0;
    ToolKind tool = ToolKind::Brush;
    uint32_t main_colour = 0, additional_colour = 0;
    BrushName brush{};

    bool Is(const TNxTabletEventData& pen) const { return kind == pen.cursorKind && physical_id == pen.physicalId; }

    void Keep()
    {
        tool = current_tool_kind();
        main_colour = current_colors().main.rgb;
        additional_colour = current_colors().additional.rgb;
        brush = current_brush();
    }

    void Restore() const
    {
        const ColourReturn colours;
        set_main_and_additional_colors(main_colour, additional_colour);
        new_tool(tool);
        if (tool == ToolKind::Brush && brush != current_brush())
            select_library_category_variant(brush, false);
    }
};

struct PenMemories {
    std::vector<PenMemory> all;
    std::optional<size_t> in_use;

    void KeepCurrent()
    {
        if (in_use)
            all[*in_use].Keep();
    }
};

PenMemories& memories()
{
    static PenMemories state;
    return state;
}

// Where the names of a pen's first brush stand; 0 for what is no pen.
int16_t first_brush_item(TNxCursorKind kind)
{
    switch (kind) {
    case TNxCursorKind::PenTip:
    case TNxCursorKind::Eraser:
        return 1;
    case TNxCursorKind::Airbrush:
        return 3;
    case TNxCursorKind::AirbrushEraser:
        return 7;
    default:
        return 0;
    }
}

// A pen without a first brush goes on with what is chosen.
void give_first_tool(PenMemory& pen)
{
    pen.Keep();
    if (pen.kind == TNxCursorKind::Eraser) {
        pen.tool = ToolKind::Eraser;
        pen.Restore();
        return;
    }
    const int16_t item = first_brush_item(pen.kind);
    std::wstring category, variant;
    if (!get_ind_string_w(category, first_brushes_list, item) || category.empty())
        return;
    get_ind_string_w(variant, first_brushes_list, int16_t(item + 1));
    pen.tool = ToolKind::Brush;
    pen.brush = {pen.brush.library, wide_to_utf8(category), wide_to_utf8(variant)};
    pen.Restore();
}

} // namespace

void pen_tool_memory_event(const TNxTabletEventData& event)
{
    PenMemories& pens = memories();
    if (event.proximity == TNxTabletEventData::kLeaving) {
        pens.KeepCurrent();
        return;
    }
    set_pen_pressure_curve(current_variant());
    if (pens.in_use && pens.all[*pens.in_use].Is(event))
        return;
    pens.KeepCurrent();
    pens.in_use.reset();
    if (first_brush_item(event.cursorKind) == 0)
        return;

    const auto known = std::ranges::find_if(pens.all, [&event](const PenMemory& pen) { return pen.Is(event); });
    if (known == pens.all.end() && pens.all.size() >= most_pens)
        return;
    pens.in_use = size_t(known - pens.all.begin());
    if (known != pens.all.end()) {
        known->Restore();
        return;
    }
    pens.all.push_back({event.cursorKind, event.physicalId});
    give_first_tool(pens.all.back());
}

namespace
{

bool tools_may_change()
{
    return !menu_bar_is_modal() && !Tools::current_tool().HasPainted();
}

} // namespace

void follow_pens()
{
    TNxTabletEventData event;
    if (tools_may_change() && PenTracker::Instance().PenChanged(event))
        pen_tool_memory_event(event);
}

void follow_pen_of_press()
{
    const POINT place = message_point(LPARAM(GetMessagePos()));
    const Point point = {int16_t(place.y), int16_t(place.x)};
    TNxTabletEventData event;
    if (tools_may_change() && PenTracker::Instance().PenChanged(event, point, GetMessageTime()))
        pen_tool_memory_event(event);
}
