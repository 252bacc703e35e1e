#include "tavolin/palettes/toolbox.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/palettes/tool_flyout.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/toolbox_buttons.h"
#include "tavolin/views/tools/tool_table.h"

#include <algorithm>

namespace
{

constexpr int button_size = 32, section_gap = 9, margin = 4, corner_size = 5;

using Tools::ToolRow;

std::wstring text(const char* key)
{
    return StringTable::Instance().Lookup(L"Tools", TNxStringUTF8(key).GetWide());
}

class ToolButton : public ButtonItem
{
public:
    explicit ToolButton(const ToolRow& first) : ButtonItem(first.key, {}, {}, objects::current_tool), m_members({first})
    {
        ShowMember(first);
        SetShortValue(GetShortValue());
    }

    void AddMember(const ToolRow& row)
    {
        m_members.push_back(row);
        ShowMember(m_members.front());
        SetShortValue(GetShortValue());
    }

    void Draw(Graphics& graphics) override
    {
        ButtonItem::Draw(graphics);
        if (m_members.size() < 2)
            return;
        const auto right = float(Place().right - theme::scaled(2)), bottom = float(Place().bottom - theme::scaled(2));
        const auto size = float(theme::scaled(corner_size));
        graphics.FillPath(
            Path().MoveTo(right, bottom - size).LineTo(right, bottom).LineTo(right - size, bottom).Close(),
            GetState() ? theme::accent_text : theme::text);
    }

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return int16_t(current_tool_kind()) - 1; }

    void SetShortValue(int16_t value) override
    {
        const auto chosen = std::ranges::find(m_members, ToolKind(value + 1), &ToolRow::kind);
        SetState(chosen != m_members.end());
        if (chosen != m_members.end())
            ShowMember(*chosen);
    }

    void FollowAllowed()
    {
        const auto allowed = std::ranges::find_if(m_members, is_allowed_tool, &ToolRow::kind);
        if (allowed != m_members.end() && !is_allowed_tool(m_shown))
            ShowMember(*allowed);
        SetEnabled(allowed != m_members.end());
        Redraw(false);
    }

protected:
    void Perform(const EventRecord& event) override
    {
        const bool second_click = GetState() && event.when - m_last_click < GetDblTime();
        m_last_click = event.when;
        if (second_click)
            tool_double_click(current_tool_kind());
        else
            choose_tool(m_shown);
    }

    bool Hold() override
    {
        std::vector<ToolRow> offered;
        std::ranges::copy_if(m_members, std::back_inserter(offered), is_allowed_tool, &ToolRow::kind);
        if (offered.size() < 2)
            return false;
        std::vector<const char*> icons;
        std::ranges::transform(offered, std::back_inserter(icons), &ToolRow::key);
        Point corner = {int16_t(Place().top), int16_t(Place().left)};
        LocalToGlobal(&corner);
        const int chosen = open_tool_flyout(icons, {corner.h, corner.v, corner.h + Place().right - Place().left,
                                                    corner.v + Place().bottom - Place().top});
        if (chosen >= 0)
            choose_tool(offered[size_t(chosen)].kind);
        return true;
    }

private:
    void ShowMember(const ToolRow& member)
    {
        m_shown = member.kind;
        SetLook(member.key, m_members.size() < 2 ? text(member.key) : text(member.key) + L"\n" + text("Hold"));
    }

    std::vector<ToolRow> m_members;
    ToolKind m_shown = ToolKind::None;
    uint32_t m_last_click = 0;
};

std::vector<ToolButton*> tool_buttons;

} // namespace

ToolboxPalette::ToolboxPalette()
{
    using enum ToolRow::Button;
    RestDuringDialogs(); // some tools let go of the selection, or end what another one has begun
    for (const ToolRow& row : Tools::tool_rows()) {
        if (row.button == OfRowAbove)
            tool_buttons.back()->AddMember(row);
        if (row.button != Own && row.button != OwnInNewSection)
            continue;
        tool_buttons.push_back(Add(std::make_unique<ToolButton>(row)));
        m_entries.push_back({tool_buttons.back(), row.button == OwnInNewSection});
    }
}

ToolboxPalette::~ToolboxPalette()
{
    tool_buttons.clear();
}

void follow_allowed_tools()
{
    for (ToolButton* const button : tool_buttons)
        button->FollowAllowed();
}

int ToolboxPalette::HeightIn(int columns) const
{
    const int size = theme::scaled(button_size), count = int(m_entries.size());
    const int rows = (count + columns - 1) / columns;
    const auto gaps = columns == 1 ? std::ranges::count(m_entries, true, &Entry::starts_section) : 0;
    return rows * size + int(gaps) * theme::scaled(section_gap) + 2 * theme::scaled(margin);
}

int ToolboxPalette::WidthFor(int height) const
{
    int columns = 1;
    while (columns < int(m_entries.size()) && HeightIn(columns) > height)
        ++columns;
    return columns * theme::scaled(button_size) + 2 * theme::scaled(margin);
}

int ToolboxPalette::HeightFor(int width) const
{
    return HeightIn(std::max(1, (width - 2 * theme::scaled(margin)) / theme::scaled(button_size)));
}

// Sections stand apart where one column holds them all.
void ToolboxPalette::Layout(int width, int height)
{
    const int size = theme::scaled(button_size), edge = theme::scaled(margin);
    const int columns = std::max(1, (width - 2 * edge) / size), count = int(m_entries.size());
    const int rows = columns == 1 ? count : (count + columns - 1) / columns;
    const int first_top = rows == 1 ? (height - size) / 2 : edge;
    int left = edge, top = first_top;
    for (int i = 0; i < count; ++i) {
        const Entry& entry = m_entries[size_t(i)];
        if (i > 0 && i % rows == 0) {
            left += size;
            top = first_top;
        }
        if (columns == 1 && entry.starts_section)
            top += theme::scaled(section_gap);
        entry.button->SetPlace({left + 1, top + 1, left + size - 1, top + size - 1});
        top += size;
    }
}
