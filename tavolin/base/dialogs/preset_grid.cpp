#include "tavolin/base/dialogs/preset_grid.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/dialogs/dialog_list.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr int16_t definition = 1005;
constexpr int margin = 5;

} // namespace

PresetGrid::PresetGrid(DialogPtr dialog, int16_t item, const CellSize& cells) : m_dialog(dialog), m_cells(cells)
{
    SetListDefinition(definition, DrawCell);
    Rect place = {};
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    place.right = int16_t(place.right - theme::scaled(theme::scroll_bar_width));
    const int width = place.right - place.left;
    m_columns = std::max(1, width / theme::scaled(m_cells.width));
    const Rect no_rows = {0, 0, 0, int16_t(m_columns)};
    m_list = LNew(dialog, &place, &no_rows, {int16_t(theme::scaled(m_cells.height)), int16_t(width / m_columns)},
                  definition, true);
    if (!m_list)
        return;
    (*m_list)->refCon = Ref(this);
    Qmw_LSetSelFlags(m_list, lOnlyOne | lNoNilHilite);
}

PresetGrid::~PresetGrid()
{
    LDispose(m_list);
}

void PresetGrid::Fill(std::vector<Preset> presets, const std::string& chosen)
{
    if (!m_list)
        return;
    LSetDrawingMode(false, m_list);
    LDelRow(0, 0, m_list);
    m_presets = std::move(presets);
    const int count = int(m_presets.size());
    LAddRow(int16_t((count + m_columns - 1) / m_columns), 0, m_list);
    for (int i = 0; i < count; ++i) {
        const Point cell = {int16_t(i / m_columns), int16_t(i % m_columns)};
        LSetCell(&i, sizeof i, cell, m_list);
        if (m_presets[size_t(i)].name == chosen)
            LSetSelect(true, cell, m_list);
    }
    LSetDrawingMode(true, m_list);
    LAutoScroll(m_list);
}

void PresetGrid::Change(size_t index, Preset preset)
{
    m_presets[index] = std::move(preset);
    LDraw({int16_t(int(index) / m_columns), int16_t(int(index) % m_columns)}, m_list);
}

size_t PresetGrid::FirstOnView() const
{
    return m_list ? std::min(size_t((*m_list)->visible.top) * size_t(m_columns), m_presets.size()) : 0;
}

size_t PresetGrid::EndOfView() const
{
    return m_list ? std::min(size_t((*m_list)->visible.bottom) * size_t(m_columns), m_presets.size()) : 0;
}

const PresetGrid::Preset* PresetGrid::Chosen() const
{
    Point cell = {0, 0};
    if (!m_list || !LGetSelect(true, &cell, m_list))
        return nullptr;
    const size_t index = size_t(cell.v) * size_t(m_columns) + size_t(cell.h);
    return index < m_presets.size() ? &m_presets[index] : nullptr;
}

void PresetGrid::Draw()
{
    if (m_list)
        draw_dialog_list(m_dialog, m_list);
}

void PresetGrid::ChooseNone()
{
    Point cell = {0, 0};
    if (m_list && LGetSelect(true, &cell, m_list))
        LSetSelect(false, cell, m_list);
}

bool PresetGrid::Click(Point press, uint16_t modifiers)
{
    return m_list && LClick(press, int16_t(modifiers), m_list);
}

bool PresetGrid::Contains(Point place) const
{
    return m_list && MacPtInRect(place, &(*m_list)->rView);
}

bool PresetGrid::Drag(Point press, Point& end) const
{
    return Contains(press) && Qmw_LTearOff(m_list, press, &end);
}

bool PresetGrid::Key(uint8_t character)
{
    return m_list && LKey(character, m_list);
}

void PresetGrid::DrawCell(int16_t, bool selected, const Rect* cell, const void* data, int16_t size, ListHandle list)
{
    const auto& grid = *reinterpret_cast<const PresetGrid*>((*list)->refCon);
    PortGraphics graphics(*grid.m_dialog);
    const RECT place = {cell->left, cell->top, cell->right, cell->bottom};
    graphics.FillRect(place, selected ? theme::accent : theme::field);
    int index = 0;
    if (size != sizeof index)
        return;
    std::memcpy(&index, data, sizeof index);
    const auto& [name, picture, details] = grid.m_presets[size_t(index)];
    const int room = theme::scaled(grid.m_cells.picture_height), top = place.top + theme::scaled(margin);
    graphics.DrawBitmap(picture, float((place.left + place.right - picture.Width()) / 2),
                        float(top + (room - picture.Height()) / 2));
    graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    const bool two_lines = grid.m_cells.height == large_cells.height;
    const float line = float(place.bottom - top - room) / (two_lines ? 2 : 1);
    float line_top = float(top + room);
    std::wstring title = utf8_to_wide(name);
    std::ranges::replace(title, L'\n', L' '); // files may be called so
    for (const std::wstring& text : {title, details}) {
        graphics.DrawString(text, {float(place.left + 2), line_top, float(place.right - place.left - 4), line},
                            selected ? theme::accent_text : theme::text,
                            {Align::Centre, Align::Centre, false, true, false});
        line_top += line;
        if (!two_lines)
            break;
    }
}
