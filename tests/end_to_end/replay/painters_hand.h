#pragma once

#include "platform/windows/handles.h"
#include "tests/end_to_end/replay/chance.h"

#include <string>

class MemoryScreen;

// What a hand does with mouse, pen, fingers and keys, whatever the program makes of it: strokes, clicks, shortcuts,
// menus, palettes, dialogs. The same for the same seed.
class PaintersHand
{
public:
    PaintersHand(MemoryScreen& screen, uint32_t seed) : m_screen(screen), m_chance(seed) {}

    int Next(); // posts the next deed; how long the hand rests after it, in milliseconds

    const std::string& Deeds() const { return m_deeds; }

private:
    struct Kind;
    static const Kind kinds[];

    void Stroke();
    void PenStroke();
    void Finger();
    void TwoFingers();
    void Click();
    void ClickTwice();
    void PressRightButton();
    void Wheel();
    void ToolKey();
    void Shortcut();
    void EditKey();
    void KeyBeforeLifting();
    void Type();
    void ChooseFromMenu();
    void PressTool();
    void PressPalette();
    void DragSlider();
    void AnswerDialog();
    void Leave();

    template <class Input>
    void WithKeys(Input&& input);
    void PressShortcut(int key, bool shift);
    POINT Place();

    MemoryScreen& m_screen;
    Chance m_chance;
    std::string m_deeds;
};
