#include "tavolin/palettes/restoration_palette.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/choice_item.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>

namespace
{

constexpr const char* edge_source = "PropertyBar-Restoration-Edge"; // also from one session to the next
enum Edge : int16_t { kSoft = 0, kHard = 1 };

struct RestorationTool {
    ToolKind kind;
    const char* icon;
    const char* name; // of its command
};
constexpr RestorationTool tools[] = {
    {ToolKind::Cloner, "Cloner", "Toolbox|Cloner"},
    {ToolKind::RubberStamp, "RubberStamp", "Toolbox|Rubber_Stamp"},
    {ToolKind::Dodge, "Dodge", "Toolbox|Dodge"},
    {ToolKind::Burn, "Burn", "Toolbox|Burn"},
};

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Restoration Palette", key);
}

int16_t chosen_edge()
{
    const auto* const source = DataBinding::find_source<int16_t>(edge_source);
    return source ? source->GetValue() : int16_t(kSoft);
}

// Brushes for anything else keep theirs, and so do those whose edge is like that already: there are many soft ones.
void give_brush_its_edge()
{
    if (std::ranges::find(tools, current_tool_kind(), &RestorationTool::kind) == std::end(tools))
        return;
    const BrushVariant& brush = brush_in_hand();
    const bool has_hairs = has_bristle_tip(brush), wants_hard = chosen_edge() == kHard;
    const DabProfile hard = has_hairs ? DabProfile::Flat : DabProfile::Trapezoid;
    const DabProfile soft = has_hairs ? DabProfile::SoftRound : DabProfile::Rounded;
    const bool is_hard = (has_hairs ? brush.oil_profile : brush.profile) == hard;
    if (is_hard != wants_hard)
        choose_brush_tip(wants_hard ? hard : soft);
}

void take_tool(const char* name)
{
    ExecuteCommandByKey(name);
    give_brush_its_edge();
}

void choose_edge(int16_t edge)
{
    DataBinding::set_source_value<int16_t>(edge_source, edge);
    give_brush_its_edge();
}

} // namespace

RestorationPalette::RestorationPalette()
{
    RestDuringDialogs(); // as the toolbox does
    PaletteRow buttons = {{}, 32};
    for (const RestorationTool& tool : tools)
        buttons.cells.push_back(
            {Add(std::make_unique<ButtonItem>(tool.icon, lookup_menu_label(tool.name),
                                              [name = tool.name](const EventRecord&) { take_tool(name); })),
             32});
    buttons.cells.push_back({nullptr});
    m_rows.push_back(std::move(buttons));
    const std::vector<ChoiceItem::Choice> edges = {{kSoft, palette_text(L"Soft")}, {kHard, palette_text(L"Hard")}};
    m_rows.push_back({{{Add(std::make_unique<ChoiceItem>(palette_text(L"Edge"), edges,
                                                         ChoiceItem::Source{chosen_edge, choose_edge}))}},
                      40});
}

int RestorationPalette::HeightFor(int) const
{
    return height_of_rows(m_rows);
}

void RestorationPalette::Layout(int width, int)
{
    place_rows(m_rows, width);
}
