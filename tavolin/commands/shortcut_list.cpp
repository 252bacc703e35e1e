#include "tavolin/commands/shortcut_list.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/dialog_list.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/framework/services/menu.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr int16_t definition = 178; // of the cells
constexpr int step_in = 16, arrow_size = 12, keys_width = 150;

} // namespace

ShortcutList::ShortcutList(DialogPtr dialog, int16_t item) : m_dialog(dialog)
{
    SetListDefinition(definition, DrawCell);
    m_list = new_dialog_list(dialog, item);
    (*m_list)->definition = definition;
    (*m_list)->refCon = Ref(this);
}

ShortcutList::~ShortcutList()
{
    LDispose(m_list);
}

void ShortcutList::Show(const ShortcutCategoryTree& entries)
{
    m_entries = &entries;
    m_open.clear();
    m_chosen = 0;
    m_waiting_key.clear();
    Fill();
    LScroll(0, int16_t(-(*m_list)->visible.top), m_list);
}

bool ShortcutList::IsShown(uint32_t id) const
{
    for (uint32_t parent = Entry(id).parentId; parent; parent = Entry(parent).parentId)
        if (!m_open.contains(parent))
            return false;
    return true;
}

void ShortcutList::Fill()
{
    m_rows.clear();
    for (uint32_t id = 1; id <= m_entries->size(); ++id)
        if (IsShown(id))
            m_rows.push_back(id);
    const int16_t top = (*m_list)->visible.top;
    LSetDrawingMode(false, m_list);
    LDelRow(0, 0, m_list);
    LAddRow(int16_t(m_rows.size()), 0, m_list);
    for (size_t row = 0; row < m_rows.size(); ++row) {
        LSetCell(&m_rows[row], sizeof m_rows[row], {int16_t(row), 0}, m_list);
        if (m_rows[row] == m_chosen)
            LSetSelect(true, {int16_t(row), 0}, m_list);
    }
    LScroll(0, int16_t(top - (*m_list)->visible.top), m_list);
    LSetDrawingMode(true, m_list);
    Draw();
}

void ShortcutList::Draw()
{
    draw_dialog_list(m_dialog, m_list);
    const ListRec& list = **m_list;
    const int end = list.rView.top + (list.dataBounds.bottom - list.visible.top) * list.cellSize.v;
    if (end < list.rView.bottom)
        PortGraphics(*m_dialog).FillRect({list.rView.left, end, list.rView.right, list.rView.bottom}, theme::field);
}

void ShortcutList::Click(Point press, uint16_t modifiers)
{
    LClick(press, int16_t(modifiers), m_list);
    Point cell = {0, 0};
    if (!LGetSelect(true, &cell, m_list)) {
        m_chosen = 0;
        return;
    }
    const uint32_t id = m_rows[size_t(cell.v)];
    if (id == m_chosen)
        return;
    m_chosen = Entry(id).hasChildren || Entry(id).readonly ? 0 : id;
    if (m_chosen)
        return;
    LSetSelect(false, cell, m_list);
    if (Entry(id).hasChildren) {
        if (!m_open.erase(id))
            m_open.insert(id);
        Fill();
    }
}

void ShortcutList::Reveal(uint32_t id)
{
    for (uint32_t parent = Entry(id).parentId; parent; parent = Entry(parent).parentId)
        m_open.insert(parent);
    m_chosen = Entry(id).readonly ? 0 : id;
    Fill();
    const auto row = int16_t(std::ranges::find(m_rows, id) - m_rows.begin());
    const Rect& visible = (*m_list)->visible;
    LScroll(0, int16_t(row - (visible.top + visible.bottom) / 2), m_list);
}

const std::string* ShortcutList::Chosen() const
{
    return m_chosen ? &Entry(m_chosen).commandKey : nullptr;
}

void ShortcutList::ShowWaitingKey(const std::string& name)
{
    m_waiting_key = name;
    Draw();
}

void ShortcutList::DrawCell(int16_t, bool selected, const Rect* cell, const void* data, int16_t size, ListHandle handle)
{
    const auto& list = *reinterpret_cast<const ShortcutList*>((*handle)->refCon);
    uint32_t id = 0;
    if (size != sizeof id)
        return;
    std::memcpy(&id, data, sizeof id);
    list.DrawRow(*cell, list.Entry(id), selected, list.m_open.contains(id));
}

void ShortcutList::DrawRow(const Rect& place, const ShortcutCategoryEntry& entry, bool chosen, bool open) const
{
    PortGraphics graphics(*m_dialog);
    const RECT row = {place.left, place.top, place.right, place.bottom};
    const uint32_t colour = chosen ? theme::accent_text : entry.readonly ? theme::disabled_text : theme::text;
    graphics.FillRect(row, chosen ? theme::accent : theme::field);
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});

    const int left = row.left + theme::scaled(4 + step_in * (entry.depth + (entry.indented ? 1 : 0)));
    const int middle = (row.top + row.bottom) / 2, half = theme::scaled(arrow_size) / 2;
    if (entry.hasChildren)
        draw_arrow(graphics, {left, middle - half, left + 2 * half, middle + half},
                   open ? Direction::Down : Direction::Right, colour);
    const int text_left = left + theme::scaled(arrow_size + 4), keys_left = row.right - theme::scaled(keys_width);
    const auto height = float(row.bottom - row.top);
    const TextLayout layout = {.vertical = Align::Centre, .ellipsis = true};
    graphics.DrawString(lookup_menu_label(entry.commandKey),
                        {float(text_left), float(row.top), float(keys_left - text_left), height}, colour, layout);

    const CommandItem* const item = entry.hasChildren ? nullptr : find_command_item(entry.commandKey);
    const std::wstring keys = chosen && !m_waiting_key.empty() ? utf8_to_w(m_waiting_key)
                              : item                           ? shortcut_display_string(get_item_shortcut(*item))
                                                               : std::wstring();
    graphics.DrawString(keys, {float(keys_left), float(row.top), float(row.right - keys_left), height}, colour, layout);
}

std::wstring shortcut_display_string(ShortcutCode code)
{
    const std::wstring text = shortcut_menu_text(code);
    return text.starts_with(L'\t') ? text.substr(1) : text;
}
