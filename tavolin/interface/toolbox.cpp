#include "tavolin/interface/toolbox.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/app/localization/string_table.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/views/current_tool.h"
#include "tavolin/views/tool_options.h"

#include <algorithm>

namespace
{

constexpr int16_t toolbox_object = 147; // its value is the kind of the tool, from 0
constexpr int button_size = 32, group_gap = 9, margin = 4;

struct ToolButtonLook {
    ToolKind kind;
    const char* icon; // also the key of its name
    bool starts_group = false;
};
constexpr ToolButtonLook tools[] = {
    {ToolKind::Brush, "Brush"},
    {ToolKind::Eraser, "Eraser"},
    {ToolKind::PaintBucket, "PaintBucket"},
    {ToolKind::Dropper, "Dropper"},
    {ToolKind::Cloner, "Cloner"},
    {ToolKind::RubberStamp, "RubberStamp"},
    {ToolKind::Dodge, "Dodge"},
    {ToolKind::Burn, "Burn"},
    {ToolKind::LayerAdjuster, "LayerAdjuster", true},
    {ToolKind::Transform, "Transform"},
    {ToolKind::RectangularSelection, "RectangularSelection"},
    {ToolKind::OvalSelection, "OvalSelection"},
    {ToolKind::Lasso, "Lasso"},
    {ToolKind::PolygonSelection, "PolygonSelection"},
    {ToolKind::MagicWand, "MagicWand"},
    {ToolKind::PathAdjuster, "PathAdjuster"},
    {ToolKind::Crop, "Crop"},
    {ToolKind::ShapePen, "Pen", true},
    {ToolKind::QuickCurve, "QuickCurve"},
    {ToolKind::ShapeRectangle, "RectangularShape"},
    {ToolKind::ShapeOval, "OvalShape"},
    {ToolKind::Text, "Text"},
    {ToolKind::ShapeSelection, "ShapeSelection"},
    {ToolKind::Scissors, "Scissors"},
    {ToolKind::AddPoint, "AddPoint"},
    {ToolKind::RemovePoint, "RemovePoint"},
    {ToolKind::ConvertPoint, "ConvertPoint"},
    {ToolKind::DivineProportion, "DivineProportion", true},
    {ToolKind::LayoutGrid, "LayoutGrid"},
    {ToolKind::PerspectiveGrid, "PerspectiveGrid"},
    {ToolKind::Magnifier, "Magnifier", true},
    {ToolKind::Hand, "Hand"},
    {ToolKind::RotatePage, "RotatePage"},
};

class ToolButton : public ButtonItem
{
public:
    explicit ToolButton(const ToolButtonLook& look)
        : ButtonItem(look.icon, StringTable::Instance().Lookup(L"Tools", TNxStringUTF8(look.icon).GetWide()), {},
                     toolbox_object),
          kind(look.kind)
    {
        SetState(current_tool_kind() == kind);
    }

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return int16_t(current_tool_kind()) - 1; }
    void SetShortValue(int16_t value) override { SetState(value == int16_t(kind) - 1); }

protected:
    void Perform(const EventRecord& event) override
    {
        const bool second_click = GetState() && event.when - last_click < GetDblTime();
        last_click = event.when;
        if (second_click)
            tool_double_click(GetShortValue());
        else
            new_tool(kind);
    }

private:
    const ToolKind kind;
    uint32_t last_click = 0;
};

} // namespace

ToolboxPalette::ToolboxPalette()
{
    bool group_begins = false;
    for (const ToolButtonLook& look : tools) {
        group_begins |= look.starts_group;
        if (!has_tool(look.kind))
            continue;
        entries.push_back({Add(std::make_unique<ToolButton>(look)), group_begins && !entries.empty()});
        group_begins = false;
    }
}

int ToolboxPalette::WidthFor(int height) const
{
    const auto gaps = std::ranges::count(entries, true, &Entry::starts_group);
    const int needed = int(entries.size()) * theme::scaled(button_size) + int(gaps) * theme::scaled(group_gap);
    const int room = std::max(theme::scaled(button_size), height - 2 * theme::scaled(margin));
    const int columns = (needed + room - 1) / room;
    return std::max(1, columns) * theme::scaled(button_size) + 2 * theme::scaled(margin);
}

void ToolboxPalette::Layout(int, int height)
{
    const int size = theme::scaled(button_size), edge = theme::scaled(margin);
    int left = edge, top = edge;
    for (const Entry& entry : entries) {
        if (entry.starts_group && top > edge)
            top += theme::scaled(group_gap);
        if (top + size > height - edge && top > edge) {
            left += size;
            top = edge;
        }
        entry.button->SetPlace({left + 1, top + 1, left + size - 1, top + size - 1});
        top += size;
    }
}
