#include "tavolin/interface/palette_window.h"

#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/windows/input.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/slider_item.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

constexpr int16_t test_object = 30001;

class TestSlider : public SliderItem
{
public:
    explicit TestSlider(int16_t object) : SliderItem(L"Test", object) {}
    void SetValue(Fixed value) override { position = float(value) / 65536; }

    float position = 0;
    int finished = 0;

protected:
    NumberScale Scale() const override { return {}; }
    float Number() const override { return position; }
    void Change(float number) override { position = number; }
    void Finish() override { ++finished; }
};

class TestPalette : public PaletteWindow
{
public:
    explicit TestPalette(int16_t object = test_object)
    {
        slider = Add(std::make_unique<TestSlider>(object));
        SetBounds({10, 10, 130, 60});
        Show(true);
    }
    int HeightFor(int) const override { return 50; }
    TestSlider* slider;

protected:
    void Layout(int, int) override { slider->SetPlace({10, 4, 110, 40}); }
};

class ThreeNumbers : public PaletteWindow
{
public:
    static constexpr int16_t first = 30011;

    ThreeNumbers()
    {
        for (int16_t i = 0; i < 3; ++i) {
            EnableObjects(true, int16_t(first + i), false);
            sliders.push_back(Add(std::make_unique<TestSlider>(int16_t(first + i))));
        }
        EnableObjects(false, first + 1, false);
        SetBounds({10, 10, 310, 60});
        Show(true);
    }
    int HeightFor(int) const override { return 50; }
    std::vector<TestSlider*> sliders;

protected:
    void Layout(int, int) override
    {
        for (int i = 0; i < 3; ++i)
            sliders[size_t(i)]->SetPlace({10 + 90 * i, 4, 90 + 90 * i, 40});
    }
};

// Nothing is chosen yet, and the list offers something to do that has no name.
class ListOfActions : public CDropDownListControl
{
public:
    ListOfActions() : CDropDownListControl(test_object) {}
    std::wstring done;

protected:
    CellInfo CurrentCell() const override { return {{}, L"Nothing", nullptr, nullptr}; }
    std::vector<CellInfo> Cells() const override { return {{{}, L"Act", nullptr, nullptr}}; }
    void SelectionChanged(const CellInfo& chosen) override { done = chosen.label; }
};

class ListPalette : public PaletteWindow
{
public:
    ListPalette()
    {
        list = Add(std::make_unique<ListOfActions>());
        SetBounds({10, 10, 130, 60});
        Show(true);
    }
    int HeightFor(int) const override { return 50; }
    ListOfActions* list;

protected:
    void Layout(int, int) override { list->SetPlace({10, 4, 110, 40}); }
};

class ButtonPalette : public PaletteWindow
{
public:
    ButtonPalette()
    {
        button = Add(std::make_unique<ButtonItem>(
            "New", L"", [this](const EventRecord&) { ++pressed; }, test_object));
        check_box = Add(make_check_box({L"", [] { return false; }, [this](bool) { ++switched; }}));
        SetBounds({10, 10, 130, 60});
        Show(true);
    }
    int HeightFor(int) const override { return 50; }
    ButtonItem* button;
    PaletteItem* check_box;
    int pressed = 0, switched = 0;

protected:
    void Layout(int, int) override
    {
        button->SetPlace({10, 4, 60, 40});
        check_box->SetPlace({60, 4, 110, 40});
    }
};

struct PaletteOnScreen : testing::Test {
    PaletteOnScreen()
    {
        InitGraf(nullptr);
        EnableObjects(true, test_object, false);
    }

    // What the program's loop does.
    void HandleEvents()
    {
        EventRecord event;
        while (GetNextEvent(everyEvent, &event))
            MainDispatcher::Instance().DispatchEvent(event, nullptr);
    }

    MemoryScreen screen{320, 200};
};

} // namespace

TEST_F(PaletteOnScreen, GivesPressesToItsItems)
{
    TestPalette palette;
    HandleEvents();
    screen.Drag({30, 42}, {114, 42}, 4);
    HandleEvents();
    EXPECT_EQ(palette.slider->position, 1);
    EXPECT_EQ(palette.slider->finished, 1);

    EnableObjects(false, test_object, false);
    screen.Drag({114, 42}, {30, 42}, 4);
    HandleEvents();
    EXPECT_EQ(palette.slider->finished, 1);
}

TEST_F(PaletteOnScreen, ATipThatBouncesPressesButtonsAndCheckBoxesOnce)
{
    ButtonPalette palette;
    HandleEvents();
    const auto tap_twice = [&](double x, uint32_t lifted) {
        for (int i = 0; i < 2; ++i) {
            for (const bool down : {true, false}) {
                screen.Pen({.x = x, .y = 30, .device = PenDevice::Pen, .down = down, .near = true});
                screen.Advance(down ? 50 : lifted);
            }
        }
        HandleEvents();
        screen.Advance(1000);
        return std::pair(std::exchange(palette.pressed, 0), std::exchange(palette.switched, 0));
    };
    EXPECT_EQ(tap_twice(40, 20), std::pair(1, 0));
    EXPECT_EQ(tap_twice(40, 100), std::pair(2, 0));
    EXPECT_EQ(tap_twice(90, 20), std::pair(0, 1));
    EXPECT_EQ(tap_twice(90, 100), std::pair(0, 2));
}

TEST_F(PaletteOnScreen, RestsWhileAScriptPlays)
{
    session_init();
    TestPalette palette;
    HandleEvents();
    ASSERT_TRUE(playback_start(script_of("instruction_string \"Paint\"\n"), PlaybackMode::Script));
    screen.Drag({30, 42}, {114, 42}, 4);
    HandleEvents();
    playback_end(true);
    EXPECT_EQ(palette.slider->finished, 0) << "the script would go on with it";
}

TEST_F(PaletteOnScreen, APressOnTheTrackEndsTypingOfTheNumberAboveIt)
{
    TestPalette palette;
    HandleEvents();
    const HWND focus = GetFocus();
    screen.Click(105, 18);
    HandleEvents();
    ASSERT_NE(GetFocus(), focus);
    screen.Drag({30, 42}, {114, 42}, 4);
    HandleEvents();
    EXPECT_EQ(GetFocus(), focus);
    EXPECT_EQ(palette.slider->position, 1);
}

TEST_F(PaletteOnScreen, TabGoesOnToTheNextNumberThatCanBeTyped)
{
    ThreeNumbers palette;
    HandleEvents();
    const HWND focus = GetFocus();
    screen.Click(95, 18);
    for (const wchar_t* const typed : {L"50", L"25", L"100"}) { // the first one, the last one, and round
        screen.TypeText(typed);
        screen.TypeKey(VK_TAB, L"\t");
    }
    screen.TypeKey(VK_ESCAPE);
    HandleEvents();
    EXPECT_EQ(palette.sliders[0]->position, 1);
    EXPECT_EQ(palette.sliders[1]->position, 0);
    EXPECT_EQ(palette.sliders[2]->position, 0.25f);
    EXPECT_EQ(GetFocus(), focus);
}

TEST_F(PaletteOnScreen, AClickOnTheKnobChangesNothing)
{
    TestPalette palette;
    palette.slider->position = 0.5f;
    HandleEvents();
    screen.Drag({66, 42}, {69, 52}, 1); // beside its middle; it slips
    HandleEvents();
    EXPECT_EQ(palette.slider->position, 0.5f);
    EXPECT_EQ(palette.slider->finished, 0);
    screen.Drag({66, 42}, {120, 42}, 1);
    HandleEvents();
    EXPECT_EQ(palette.slider->position, 1) << "it reaches the end with the pointer";
    EXPECT_EQ(palette.slider->finished, 1);
}

TEST_F(PaletteOnScreen, WhatIsTypedAndSteppedIsOneChange)
{
    TestPalette palette;
    HandleEvents();
    screen.Click(105, 18);
    screen.TypeText(L"40");
    screen.TypeKey(VK_UP);
    screen.TypeKey(VK_UP);
    HandleEvents();
    EXPECT_EQ(palette.slider->position, 0.42f);
    EXPECT_EQ(palette.slider->finished, 0);
    screen.TypeKey(VK_RETURN, L"\r");
    HandleEvents();
    EXPECT_EQ(palette.slider->finished, 1);

    screen.Click(105, 18);
    screen.TypeText(L"?");
    screen.TypeKey(VK_RETURN, L"\r");
    HandleEvents();
    EXPECT_EQ(palette.slider->finished, 1) << "no number";
}

TEST_F(PaletteOnScreen, TabPassesOverNumbersOutOfSight)
{
    ThreeNumbers palette;
    EnableObjects(true, ThreeNumbers::first + 1, false);
    palette.sliders[1]->SetPlace({100, 44, 180, 80});
    HandleEvents();
    screen.Click(95, 18);
    for (const wchar_t* const typed : {L"50", L"25"}) {
        screen.TypeText(typed);
        screen.TypeKey(VK_TAB, L"\t");
    }
    screen.TypeKey(VK_ESCAPE);
    HandleEvents();
    EXPECT_EQ(palette.sliders[1]->position, 0);
    EXPECT_EQ(palette.sliders[2]->position, 0.25f);
}

TEST_F(PaletteOnScreen, ShowsValuesThatAreSetByTheirNumber)
{
    TestPalette palette;
    SetObjectsValue(test_object, 0, true);
    HandleEvents();
    const uint32_t before = screen.Pixel(100, 42);
    SetObjectsValue(test_object, 0x10000, true);
    EXPECT_NE(screen.Pixel(100, 42), before);
}

TEST_F(PaletteOnScreen, TellsWhoeverShowsTheSameValue)
{
    constexpr int16_t own_object = 30002;
    struct Element : palette_obj {
        Element() { register_interface_object(true, own_object, this); }
        ~Element() override { register_interface_object(false, own_object, this); }
        void SetValue(Fixed set) override { value = set; }
        Fixed value = 0;
    };
    TestPalette palette(own_object);
    const Element element;
    HandleEvents();
    screen.Drag({30, 42}, {114, 42}, 4);
    HandleEvents();
    EXPECT_EQ(element.value, 0x10000);
}

TEST_F(PaletteOnScreen, ListsOfferActionsWhileNothingIsChosen)
{
    ListPalette palette;
    HandleEvents();
    screen.Click(50, 30);
    screen.Click(50, 62);
    HandleEvents();
    EXPECT_EQ(palette.list->done, L"Act");
}
