#include "tavolin/views/pen_memory.h"

#include "nxcore/tablet/tablet.h"
#include "platform/toolbox/text.h"
#include "platform/windows/messages.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_tracking.h"
#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/pen_tracker.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace
{

constexpr int16_t first_brushes_list = 29; // pairs of a category and a variant
constexpr size_t most_pens = 100;

// What the painter chose while no pen was near. It is for the tip that comes next.
struct Choices {
    std::optional<ToolKind> tool;
    std::optional<uint32_t> main_colour, additional_colour;
    std::optional<BrushName> brush;
};

template <typename T>
void note_choice(std::optional<T>& choice, const T& before, const T& now)
{
    if (before != now)
        choice = now;
}

template <typename T>
void take_choice(T& value, std::optional<T>& choice)
{
    if (choice)
        value = *std::exchange(choice, std::nullopt);
}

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
        main_colour = current_colors().main.chosen;
        additional_colour = current_colors().additional.chosen;
        brush = current_brush();
    }

    void NoteChangesSince(Choices& choices) const
    {
        note_choice(choices.tool, tool, current_tool_kind());
        note_choice(choices.main_colour, main_colour, current_colors().main.chosen);
        note_choice(choices.additional_colour, additional_colour, current_colors().additional.chosen);
        note_choice(choices.brush, brush, current_brush());
    }

    void Take(Choices& choices)
    {
        take_choice(tool, choices.tool);
        take_choice(main_colour, choices.main_colour);
        take_choice(additional_colour, choices.additional_colour);
        take_choice(brush, choices.brush);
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

constexpr size_t no_pen = 0;

struct PenMemories {
    std::vector<PenMemory> all = {{}}; // the first is for what is no pen
    size_t in_use = no_pen;
    size_t last_tip = no_pen;
    bool is_near = true; // the one in use
    Choices choices;

    void KeepCurrent()
    {
        if (is_near)
            all[in_use].Keep();
        else
            all[in_use].NoteChangesSince(choices);
        is_near = true;
    }
};

PenMemories& memories()
{
    static PenMemories state;
    return state;
}

bool is_eraser_end(const PenMemory& pen)
{
    return pen.kind == TNxCursorKind::Eraser;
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

// A tip without a first brush goes on with what the last one had: an eraser end may have come between.
PenMemory new_pen(const TNxTabletEventData& event)
{
    const PenMemories& pens = memories();
    PenMemory pen = pens.all[pens.last_tip];
    pen.kind = event.cursorKind;
    pen.physical_id = event.physicalId;
    if (is_eraser_end(pen)) {
        pen.Keep();
        pen.tool = ToolKind::Eraser;
        return pen;
    }
    const int16_t item = first_brush_item(pen.kind);
    std::wstring category, variant;
    if (!get_ind_string_w(category, first_brushes_list, item) || category.empty())
        return pen;
    get_ind_string_w(variant, first_brushes_list, int16_t(item + 1));
    pen.tool = ToolKind::Brush;
    pen.brush = {pen.brush.library, wide_to_utf8(category), wide_to_utf8(variant)};
    return pen;
}

// The eraser end always comes back to its own tool; only what is chosen while it is near changes that.
void take_up_pen(size_t index)
{
    PenMemories& pens = memories();
    PenMemory& pen = pens.all[index];
    const bool changes = std::exchange(pens.in_use, index) != index || is_eraser_end(pen);
    if (!is_eraser_end(pen)) {
        pen.Take(pens.choices);
        pens.last_tip = index;
    } else if (pen.tool == ToolKind::Eraser) { // needs no colours of its own
        pen.main_colour = current_colors().main.chosen;
        pen.additional_colour = current_colors().additional.chosen;
    }
    if (changes)
        PenMemory(pen).Restore();
}

} // namespace

void pen_tool_memory_event(const TNxTabletEventData& event)
{
    PenMemories& pens = memories();
    if (event.proximity == TNxTabletEventData::kLeaving) {
        pens.KeepCurrent();
        pens.is_near = false;
        return;
    }
    set_pen_pressure_curve(current_variant());
    pens.KeepCurrent();
    const auto known = std::ranges::find_if(pens.all, [&event](const PenMemory& pen) { return pen.Is(event); });
    const auto index = size_t(known - pens.all.begin());
    if (first_brush_item(event.cursorKind) == 0 || index > most_pens) {
        pens.in_use = no_pen;
        return;
    }
    if (known == pens.all.end())
        pens.all.push_back(new_pen(event));
    take_up_pen(index);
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
