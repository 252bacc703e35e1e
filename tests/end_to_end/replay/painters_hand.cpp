#include "tests/end_to_end/replay/painters_hand.h"

#include "platform/screen/memory_screen.h"
#include "platform/windows/input.h"

#include <cwctype>

struct PaintersHand::Kind {
    int weight;
    const char* name;
    void (PaintersHand::*perform)();
};

const PaintersHand::Kind PaintersHand::kinds[] = {
    {20, "stroke", &PaintersHand::Stroke},
    {8, "pen", &PaintersHand::PenStroke},
    {4, "finger", &PaintersHand::Finger},
    {2, "two fingers", &PaintersHand::TwoFingers},
    {6, "click", &PaintersHand::Click},
    {3, "double click", &PaintersHand::ClickTwice},
    {2, "right button", &PaintersHand::PressRightButton},
    {1, "wheel", &PaintersHand::Wheel},
    {10, "key", &PaintersHand::ToolKey},
    {14, "Ctrl", &PaintersHand::Shortcut},
    {5, "key", &PaintersHand::EditKey},
    {6, "stroke, before its end", &PaintersHand::KeyBeforeLifting},
    {2, "types", &PaintersHand::Type},
    {5, "menu", &PaintersHand::ChooseFromMenu},
    {5, "tool", &PaintersHand::PressTool},
    {5, "palette", &PaintersHand::PressPalette},
    {3, "slider", &PaintersHand::DragSlider},
    {5, "dialog", &PaintersHand::AnswerDialog},
    {2, "leaves", &PaintersHand::Leave},
};

int PaintersHand::Next()
{
    int sum = 0;
    for (const Kind& kind : kinds)
        sum += kind.weight;
    int chosen = m_chance.Below(sum);
    const Kind* kind = kinds;
    while ((chosen -= kind->weight) >= 0)
        ++kind;
    m_deeds += (m_deeds.empty() ? "" : "; ") + std::string(kind->name);
    (this->*kind->perform)();
    constexpr int rests[] = {40, 120, 200, 700, 1500}; // not as long as a double click may take
    return any_of(rests, m_chance.Below(100));
}

POINT PaintersHand::Place()
{
    const POINT place = {260 + m_chance.Below(400), 220 + m_chance.Below(330)};
    m_deeds += ' ' + std::to_string(place.x) + ',' + std::to_string(place.y);
    return place;
}

template <class Input>
void PaintersHand::WithKeys(Input&& input)
{
    struct Key {
        int key;
        const char* name;
        const wchar_t* text;
    };
    constexpr Key keys[] = {
        {VK_SHIFT, "Shift", L""}, {VK_CONTROL, "Ctrl", L""}, {VK_MENU, "Alt", L""}, {VK_SPACE, "space", L" "}};
    if (m_chance.Below(100) >= 25)
        return input();
    const Key& held = any_of(keys, m_chance.Below(4));
    m_deeds += std::string(" with ") + held.name;
    m_screen.PressKey(held.key, held.text);
    input();
    m_screen.ReleaseKey(held.key);
}

void PaintersHand::Stroke()
{
    WithKeys([this] {
        const POINT from = Place(), to = Place();
        m_screen.Drag(from, to, 2 + m_chance.Below(8));
    });
}

void PaintersHand::PenStroke()
{
    WithKeys([this] {
        const POINT from = Place(), to = Place();
        const int steps = 3 + m_chance.Below(8);
        PenSample sample = {.device = PenDevice::Pen, .near = true};
        for (int i = 0; i <= steps; ++i) {
            sample.x = from.x + (to.x - from.x) * i / steps;
            sample.y = from.y + (to.y - from.y) * i / steps;
            sample.down = i < steps;
            sample.buttons = sample.down;
            sample.pressure = sample.down ? 0.3f + 0.07f * float(i) : 0;
            sample.values = PEN_PRESSURE;
            m_screen.Pen(sample);
        }
    });
}

void PaintersHand::Finger()
{
    const POINT from = Place(), to = Place();
    constexpr int steps = 6;
    for (int i = 0; i <= steps; ++i)
        m_screen.Touch(1, from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps);
    m_screen.LiftFinger(1);
}

void PaintersHand::TwoFingers()
{
    const POINT from = Place(), to = Place();
    constexpr int steps = 5, apart = 90;
    for (int i = 0; i <= steps; ++i) {
        const POINT place = {from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps};
        m_screen.Touch(1, place.x, place.y);
        m_screen.Touch(2, place.x + apart, place.y);
    }
    m_screen.LiftFinger(1);
    m_screen.LiftFinger(2);
}

void PaintersHand::Click()
{
    WithKeys([this] {
        const POINT place = Place();
        m_screen.Click(place.x, place.y);
    });
}

void PaintersHand::ClickTwice()
{
    const POINT place = Place();
    m_screen.Click(place.x, place.y);
    m_screen.Click(place.x, place.y);
}

void PaintersHand::PressRightButton()
{
    const POINT place = Place();
    m_screen.MoveMouse(place.x, place.y);
    m_screen.PressButton(VK_RBUTTON);
    m_screen.ReleaseButton(VK_RBUTTON);
    m_screen.TypeKey(VK_ESCAPE, L"\x1B");
}

void PaintersHand::Wheel()
{
    const POINT place = Place();
    m_screen.MoveMouse(place.x, place.y);
    m_screen.Wheel(m_chance.Below(2) ? 120 : -120);
}

void PaintersHand::ToolKey()
{
    constexpr wchar_t keys[] = L"bbbvikefrolwscpqujthzadymgnx[]1590";
    const std::wstring key(1, keys[m_chance.Below(int(std::size(keys)) - 1)]);
    m_deeds += ' ' + std::string(1, char(key[0]));
    m_screen.TypeText(key);
}

void PaintersHand::PressShortcut(int key, bool shift)
{
    m_deeds += (shift ? " Shift " : " ") + std::string(1, char(key));
    m_screen.PressKey(VK_CONTROL);
    if (shift)
        m_screen.PressKey(VK_SHIFT);
    m_screen.TypeKey(key, std::wstring(1, shift ? wchar_t(key) : wchar_t(std::towlower(wint_t(key)))));
    if (shift)
        m_screen.ReleaseKey(VK_SHIFT);
    m_screen.ReleaseKey(VK_CONTROL);
}

void PaintersHand::Shortcut()
{
    constexpr char plain[] = "ZZZZZYADCVXJEGUSSSL", with_shift[] = "NNNDIVEA";
    if (m_chance.Below(4))
        PressShortcut(plain[m_chance.Below(int(std::size(plain)) - 1)], false);
    else
        PressShortcut(with_shift[m_chance.Below(int(std::size(with_shift)) - 1)], true);
}

void PaintersHand::EditKey()
{
    constexpr int keys[] = {VK_LEFT, VK_UP, VK_RIGHT, VK_DOWN, VK_DELETE, VK_RETURN, VK_ESCAPE};
    const int key = any_of(keys, m_chance.Below(100));
    m_deeds += ' ' + std::to_string(key);
    m_screen.TypeKey(key, key == VK_RETURN ? L"\r" : key == VK_ESCAPE ? L"\x1B" : L"");
}

// The next key is pressed before the pen is lifted, and the next stroke begins at once.
void PaintersHand::KeyBeforeLifting()
{
    const POINT from = Place(), to = Place();
    m_screen.MoveMouse(from.x, from.y);
    m_screen.PressButton(VK_LBUTTON);
    m_screen.MoveMouse((from.x + to.x) / 2, (from.y + to.y) / 2);
    m_screen.MoveMouse(to.x, to.y);
    if (m_chance.Below(2))
        ToolKey();
    else
        Shortcut();
    m_screen.ReleaseButton(VK_LBUTTON);
    m_screen.Drag({from.x, to.y}, {to.x, from.y}, 5);
}

void PaintersHand::Type()
{
    const POINT place = Place();
    m_screen.TypeText(L"t");
    m_screen.Click(place.x, place.y);
    m_screen.TypeText(L"abc");
}

void PaintersHand::ChooseFromMenu()
{
    constexpr int titles[] = {66, 120, 181, 238, 300, 362}; // from Edit to Effects
    const int menu = m_chance.Below(6), item = m_chance.Below(8);
    m_deeds += ' ' + std::to_string(menu) + " item " + std::to_string(item);
    m_screen.Click(titles[menu], 12);
    if (m_chance.Below(2))
        return m_screen.Click(titles[menu] + 10, 39 + 22 * item);
    for (int i = 0; i <= item; ++i)
        m_screen.TypeKey(VK_DOWN);
    m_screen.TypeKey(VK_RETURN, L"\r");
}

void PaintersHand::PressTool()
{
    const int tool = m_chance.Below(17);
    m_deeds += ' ' + std::to_string(tool);
    m_screen.Click(20, 98 + 33 * tool);
}

void PaintersHand::PressPalette()
{
    const POINT place = {1050 + m_chance.Below(220), 95 + m_chance.Below(690)};
    m_deeds += ' ' + std::to_string(place.x) + ',' + std::to_string(place.y);
    m_screen.Click(place.x, place.y);
    if (m_chance.Below(4) == 0)
        m_screen.Click(place.x, place.y);
}

void PaintersHand::DragSlider()
{
    const int x = 660 + m_chance.Below(180), way = 10 + m_chance.Below(40); // size or opacity
    m_deeds += ' ' + std::to_string(x);
    m_screen.Drag({x, 56}, {x + way, 56}, 3);
}

void PaintersHand::AnswerDialog()
{
    constexpr char opening[] = "NNFIUO";
    const char key = opening[m_chance.Below(int(std::size(opening)) - 1)];
    PressShortcut(key, key == 'U' || key == 'F');
    if (m_chance.Below(3) == 0)
        m_screen.TypeText(L"7");
    const bool accepts = m_chance.Below(3) && key != 'O';
    m_deeds += accepts ? " Return" : " Escape";
    m_screen.TypeKey(accepts ? VK_RETURN : VK_ESCAPE, accepts ? L"\r" : L"\x1B");
}

// With the keys of the desktop around, which keeps the release to itself.
void PaintersHand::Leave()
{
    m_screen.PressKey(VK_MENU);
    m_screen.Activate(false);
    m_screen.Activate(true);
}
