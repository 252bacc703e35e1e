#include "tests/end_to_end/replay/deeds.h"

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/end_to_end/replay/scenes.h"

#include <algorithm>
#include <cstring>

namespace
{

class GivenValue : public palette_obj
{
public:
    explicit GivenValue(bool is_on) : m_is_on(is_on) {}
    bool HasFixedValue() const override { return true; }
    bool HasShortValue() const override { return true; }
    bool HasStateValue() const override { return true; }
    Fixed GetFixedValue() const override { return m_is_on ? 0x7000 : 0; }
    int16_t GetShortValue() const override { return m_is_on ? 3 : 0; }
    bool GetState() const override { return m_is_on; }

private:
    const bool m_is_on;
};

void press_right_button(MemoryScreen& screen, POINT place)
{
    screen.MoveMouse(place.x, place.y);
    screen.PressButton(VK_RBUTTON);
    screen.ReleaseButton(VK_RBUTTON);
}

bool is_over_palette(POINT place)
{
    return WindowFromPoint(place) != WindowFromPoint({300, 300});
}

std::string place_name(POINT place)
{
    return std::to_string(place.x) + " " + std::to_string(place.y);
}

// Menus that a tool has in the picture; what stands in palettes, and the menus there.
void add_menus_and_palettes(std::vector<Deed>& deeds)
{
    constexpr int most_items = 12, most_rows_items = 20;
    for (int kind = 1; kind <= last_tool_kind; ++kind)
        for (int item = 1; item <= most_items; ++item)
            deeds.push_back({"menu of tool " + std::to_string(kind) + ", item " + std::to_string(item),
                             [kind](MemoryScreen& screen) {
                                 new_tool(ToolKind(kind));
                                 press_right_button(screen, where_it_lies({420, 380}));
                             },
                             [kind] { return has_tool(ToolKind(kind)); }, item});
    for (const int y : {518, 558, 598})
        for (int item = 1; item <= most_rows_items; ++item)
            deeds.push_back({"menu in palette " + place_name({1150, y}) + ", item " + std::to_string(item),
                             [y](MemoryScreen& screen) {
                                 press_right_button(screen, {1150, y});
                             },
                             [y] {
                                 return is_over_palette({1150, y});
                             },
                             item});
    const auto add_press = [&deeds](POINT place) {
        deeds.push_back({"press in palette " + place_name(place),
                         [place](MemoryScreen& screen) { screen.Click(place.x, place.y); },
                         [place] { return is_over_palette(place); }});
    };
    for (int x = 575; x < 1280; x += 25)
        for (const int y : {40, 56})
            add_press({x, y});
    for (int y = 75; y < 125; y += 15)
        add_press({1033, y});
    for (const int y : {440, 480, 518, 558, 598, 780})
        for (int x = 1055; x < 1280; x += 24)
            add_press({x, y});
}

} // namespace

std::vector<Deed> all_deeds()
{
    // The buttons of media keep another variant for their category, and so for all who come after them.
    static constexpr const char* elsewhere[] = {"MenuFile|", "MenuHelp|", "MenuWindow|", "Undo",    "Redo",
                                                "Quit",      "Exit",      "Play_Movie",  "Brushes|"};
    std::vector<Deed> deeds;
    for (const CommandRows& rows : command_rows())
        for (const CommandTableRow& row : rows)
            if (std::ranges::none_of(elsewhere, [&](auto part) { return std::strstr(row.key, part); }))
                deeds.push_back({row.key, [&row](MemoryScreen&) { ExecuteCommandByKey(row.key); },
                                 [&row] { return row.State().enabled; }});
    for (int kind = 1; kind <= last_tool_kind; ++kind)
        for (const int key : {0, VK_SHIFT, VK_CONTROL, VK_MENU})
            for (const bool drags : {true, false})
                deeds.push_back({"tool " + std::to_string(kind) + (drags ? " drags" : " clicks") + " with key " +
                                     std::to_string(key),
                                 [=](MemoryScreen& screen) {
                                     new_tool(ToolKind(kind));
                                     if (key)
                                         screen.PressKey(key);
                                     const POINT place = where_it_lies({420, 380});
                                     drags ? screen.Drag(where_it_lies({350, 330}), where_it_lies({520, 470}), 9)
                                           : screen.Click(place.x, place.y);
                                     if (key)
                                         screen.ReleaseKey(key);
                                 },
                                 [kind] { return has_tool(ToolKind(kind)); }});
    constexpr int last_object = 500;
    for (int id = 1; id <= last_object; ++id)
        if (id != objects::brushes_palette_menu)
            for (const bool on : {true, false})
                deeds.push_back({"palette value " + std::to_string(id) + (on ? "" : " off"),
                                 [=](MemoryScreen&) { take_value_in_palette(int16_t(id), GivenValue(on)); },
                                 [id] { return find_object_by_id(int16_t(id)) != nullptr; }});
    for (const std::string& category : list_brush_categories(current_brush().library))
        deeds.push_back(
            {"brush " + category, [category](MemoryScreen& screen) { paint_across(screen, category.c_str()); }});
    for (const int key : {VK_DELETE, VK_BACK, VK_LEFT, VK_DOWN, VK_RETURN})
        deeds.push_back({"key " + std::to_string(key), [key](MemoryScreen& screen) { screen.TypeKey(key); }});
    for (const int digit : {1, 2, 3})
        deeds.push_back({"key Shift " + std::to_string(digit), [digit](MemoryScreen& screen) {
                             screen.PressKey(VK_SHIFT);
                             screen.TypeKey('0' + digit, std::wstring(1, L"!@#"[digit - 1]));
                             screen.ReleaseKey(VK_SHIFT);
                         }});
    add_menus_and_palettes(deeds);
    return deeds;
}
