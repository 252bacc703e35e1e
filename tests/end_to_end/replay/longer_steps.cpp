#include "tests/end_to_end/replay/longer_steps.h"

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"
#include "tavolin/brushes/brush_folders.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/end_to_end/replay/chance.h"
#include "tests/end_to_end/replay/random_steps.h"

#include <algorithm>
#include <iterator>

void LongerSteps::StrokeWithPen()
{
    new_tool(ToolKind::Brush);
    const POINT from = m_steps.AnyPlace(), to = m_steps.AnyPlace();
    m_steps.Say("stroke with pen");
    PenSample sample;
    sample.pen = 7;
    sample.device = PenDevice::Pen;
    sample.near = true;
    sample.values = PEN_PRESSURE | PEN_TILT | PEN_TWIST;
    sample.twist = float(m_chance.Below(100)) / 100;
    const int count = 5 + m_chance.Below(20);
    for (int i = 0; i <= count; ++i) {
        const double way = double(i) / count, bend = way * (1 - way) * 80;
        sample.x = from.x + (to.x - from.x) * way + bend;
        sample.y = from.y + (to.y - from.y) * way;
        sample.pressure = float(m_chance.Below(1024)) / 1023;
        sample.tilt_x = float(m_chance.Below(100) - 50);
        sample.tilt_y = float(m_chance.Below(100) - 50);
        sample.down = i < count;
        sample.buttons = sample.down;
        m_screen.Pen(sample);
    }
    sample.near = false;
    m_screen.Pen(sample);
}

void LongerSteps::TurnView()
{
    constexpr Fixed scales[] = {0x4000, 0x8000, 0xC000, 0x10000, 0x10000, 0x10000, 0x18000, 0x40000};
    const Fixed scale = any_of(scales, m_chance.Below(1000));
    const double angle = m_chance.Below(2) ? 0 : m_chance.Below(628) / 100.0;
    m_steps.Say("view " + std::to_string(scale * 100 / 65536) + "%, turned by " + std::to_string(angle));
    set_view_scale(scale, *get_current_edit_area());
    set_current_view_rotation(angle);
}

void LongerSteps::AnyBrush()
{
    const std::string& library = m_steps.Library();
    const std::vector<std::string> categories = list_brush_categories(library);
    const std::string category = any_of(categories, m_chance.Below(1000));
    const std::vector<std::string> all = list_brush_variants(library, category);
    const BrushName name = {library, category, any_of(all, m_chance.Below(1000))};
    m_steps.Say("any brush " + name.category + "/" + name.variant);
    select_library_category_variant(name, false);
    take_up_brush();
}

void LongerSteps::Wash()
{
    select_brush_variant(m_chance.Below(2) ? "Watercolors" : "Digital Watercolors");
    take_up_brush();
    StrokeWithPen();
    if (m_chance.Below(2))
        Rest();
}

void LongerSteps::Rest()
{
    m_steps.Say("rest");
    for (int i = m_chance.Below(20); i >= 0; --i) {
        m_screen.Advance(100);
        m_screen.MoveMouse(4 + i % 3, 300);
    }
}

void LongerSteps::AnyKey()
{
    constexpr int keys[] = {VK_DELETE, VK_BACK, VK_ESCAPE, VK_RETURN, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_TAB};
    if (m_chance.Below(2)) {
        const int key = any_of(keys, m_chance.Below(1000));
        m_steps.Say("key " + std::to_string(key));
        m_screen.TypeKey(key, key == VK_RETURN ? L"\r" : key == VK_ESCAPE ? L"\x1B" : key == VK_TAB ? L"\t" : L"");
        return;
    }
    constexpr char letters[] = "abdegiklmnoprstuvwxy1234567890[]";
    const char letter = letters[m_chance.Below(int(std::size(letters)) - 1)];
    m_steps.Say(std::string("key ") + letter);
    m_screen.TypeKey(std::toupper(letter), std::wstring(1, wchar_t(letter)));
}

void LongerSteps::WriteText()
{
    const auto type = [this](int key) {
        const bool marks = m_chance.Below(3) == 0;
        if (marks)
            m_screen.PressKey(VK_SHIFT);
        m_screen.TypeKey(key, key == VK_RETURN ? L"\r" : L"");
        if (marks)
            m_screen.ReleaseKey(VK_SHIFT);
    };
    new_tool(ToolKind::Text);
    const POINT place = m_steps.AnyPlace();
    m_steps.Say("writes a text");
    m_screen.Click(place.x, place.y);
    for (int i = m_chance.Below(8); i >= 0; --i) {
        constexpr const wchar_t* words[] = {L"Ab c", L"Жук", L"日本", L"é,1"};
        constexpr int keys[] = {VK_LEFT, VK_LEFT, VK_UP, VK_BACK, VK_DELETE, VK_RETURN, VK_HOME, VK_END};
        if (m_chance.Below(2))
            m_screen.TypeText(any_of(words, m_chance.Below(1000)));
        else
            type(any_of(keys, m_chance.Below(1000)));
    }
}

void LongerSteps::Transform()
{
    m_steps.Say("transform");
    const CommandTableRow* const command = find_command("MenuEdit|Free_Transform");
    if (command && command->State().enabled && m_chance.Below(2))
        ExecuteCommandByKey(command->key);
    else
        new_tool(ToolKind::Transform);
    for (int i = m_chance.Below(3); i >= 0; --i)
        m_screen.Drag(m_steps.AnyPlace(), m_steps.AnyPlace(), 4 + m_chance.Below(8));
    if (m_chance.Below(4) == 0) // or whatever comes next ends it
        m_screen.TypeKey(VK_RETURN, L"\r");
}

void LongerSteps::TypeWhileDragging()
{
    const POINT from = m_steps.AnyPlace(), half = m_steps.AnyPlace(), to = m_steps.AnyPlace();
    m_steps.Say("drags with tool " + std::to_string(int(current_tool_kind())) + ", and types");
    m_screen.MoveMouse(from.x, from.y);
    m_screen.PressButton(VK_LBUTTON);
    m_screen.MoveMouse((from.x + half.x) / 2, (from.y + half.y) / 2);
    m_screen.MoveMouse(half.x, half.y);
    AnyKey();
    m_screen.MoveMouse((to.x + half.x) / 2, (to.y + half.y) / 2);
    m_screen.MoveMouse(to.x, to.y);
    m_screen.ReleaseButton(VK_LBUTTON);
}

void LongerSteps::Next()
{
    static constexpr void (LongerSteps::*steps[])() = {&LongerSteps::StrokeWithPen,
                                                       &LongerSteps::StrokeWithPen,
                                                       &LongerSteps::StrokeWithPen,
                                                       &LongerSteps::TurnView,
                                                       &LongerSteps::Wash,
                                                       &LongerSteps::AnyBrush,
                                                       &LongerSteps::AnyBrush,
                                                       &LongerSteps::Rest,
                                                       &LongerSteps::WriteText,
                                                       &LongerSteps::Transform,
                                                       &LongerSteps::TypeWhileDragging,
                                                       &LongerSteps::AnyKey};
    (this->*steps[m_chance.Below(int(std::size(steps)))])();
}
