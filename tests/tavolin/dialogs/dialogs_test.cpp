#include "dialog_fixture.h"

#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/name_entry.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/dialogs/units.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/interface/preset_list.h"

namespace
{

struct NameEntry : DialogsOnScreen {
};

TEST_F(NameEntry, TakesWhatIsTypedAndReturn)
{
    screen.TypeText(L"Étude");
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(name_entry_dialog("Old name", NameKind::Short), "Étude");
}

TEST_F(NameEntry, IsCancelledByEscape)
{
    screen.TypeKey(VK_ESCAPE);
    EXPECT_EQ(name_entry_dialog("Old name", NameKind::Short), std::nullopt);
}

TEST_F(NameEntry, WaitsForAName)
{
    screen.TypeKey(VK_BACK);
    screen.TypeKey(VK_RETURN);
    screen.TypeText(L"x");
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(name_entry_dialog("Old name", NameKind::Short), "x");
}

TEST_F(NameEntry, AsksBeforeAPresetIsReplaced)
{
    screen.TypeText(L"Mine");
    screen.TypeKey(VK_RETURN);
    screen.TypeKey(VK_RETURN); // No
    screen.TypeText(L"Other");
    screen.TypeKey(VK_RETURN);
    EXPECT_EQ(ask_preset_name("", [] { return std::vector<std::string>{"Mine"}; }), "Other");
}

struct Progress : DialogsOnScreen {
    static constexpr uint32_t two_seconds = 2000;
    static constexpr int enough = 200; // looks at the keyboard see it pressed and let go
};

TEST_F(Progress, StaysHiddenWhenTheWorkIsNearlyDone)
{
    progress_begin("Work");
    screen.Advance(two_seconds);
    progress_update(0.9f, false);
    EXPECT_EQ(FrontWindow(), nullptr);
    progress_update(0.5f, false);
    EXPECT_NE(FrontWindow(), nullptr);
    progress_end();
    EXPECT_EQ(FrontWindow(), nullptr);
}

TEST_F(Progress, IsStoppedByEscapeOnlyWhereTheWorkAsks)
{
    progress_begin("Work");
    screen.TypeKey(VK_ESCAPE);
    for (int i = 0; i < enough; ++i)
        EXPECT_FALSE(progress_update(0.1f, false));
    bool stopped = false;
    for (int i = 0; i < enough; ++i)
        stopped = progress_update(0.1f, true);
    EXPECT_TRUE(stopped);
    EXPECT_TRUE(progress_was_cancelled());
    progress_end();
    progress_begin("Other work");
    EXPECT_FALSE(progress_update(0.1f, true));
    progress_end();
}

TEST_F(Progress, IsNotStoppedByWhatWasTypedBefore)
{
    screen.TypeKey(VK_ESCAPE);           // ended a dialog
    screen.TypeKey(VK_OEM_PERIOD, L"."); // in the name of a file
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('S'); // started the work
    screen.RunUntilIdle();
    progress_begin("Work");
    EXPECT_FALSE(progress_update(0.1f, true));
    progress_end();
}

TEST_F(Progress, NeedsNoBalanceOfSilence)
{
    auto silence = std::make_unique<ProgressSilence>();
    progress_begin("Silent");
    silence.reset();
    screen.Advance(two_seconds);
    progress_update(0.1f, false);
    EXPECT_EQ(FrontWindow(), nullptr);
    progress_end();
    progress_open("Loud", false);
    EXPECT_NE(FrontWindow(), nullptr);
    progress_end();
    EXPECT_EQ(FrontWindow(), nullptr);
}

struct NumberFields : DialogsOnScreen {
    NumberFields() : dialog(GetNewDialog(150, nullptr, nullptr)) {}
    ~NumberFields() override { DisposeDialog(dialog); }

    static constexpr int16_t item = 3;
    static EventRecord Key(uint8_t code) { return {keyDown, uintptr_t(code) << 8, 0, {}, 0}; }
    Handle Text() const
    {
        Handle text = nullptr;
        GetDialogItem(dialog, item, nullptr, &text, nullptr);
        return text;
    }

    const DialogPtr dialog;
};

TEST_F(NumberFields, StepInTheirUnitWithinTheirLimits)
{
    constexpr uint8_t up = 0x7E, down = 0x7D;
    int16_t unit = kCentimetres;
    const double dpi = 300;
    EditControlHelper fields(dialog);
    fields.AddRealField(item, {1, 350, 30}, {&unit, &dpi, 0});
    set_item_real(Text(), 2.54, unit);
    EXPECT_TRUE(fields.HandleArrowKey(item, Key(up)));
    EXPECT_DOUBLE_EQ(get_item_real(Text()), 2.794);
    fields.HandleArrowKey(item, Key(up));
    EXPECT_DOUBLE_EQ(get_item_real(Text()), 2.963) << "350 pixels";
    set_item_real(Text(), 0.2, unit);
    fields.HandleArrowKey(item, Key(down));
    EXPECT_DOUBLE_EQ(get_item_real(Text()), 0.008) << "a pixel, rounded down";
    EXPECT_TRUE(fields.HandleArrowKey(item, Key(up)));
    unit = kPixels;
    set_item_real(Text(), 20, unit);
    EXPECT_TRUE(fields.HandleArrowKey(item, Key(down)));
    EXPECT_EQ(get_item_real(Text()), 1);
    EXPECT_FALSE(fields.HandleArrowKey(item, Key(0)));
}

TEST(NumberTexts, AreNumbersInRange)
{
    struct Case {
        const char* text;
        double value; // -1: refused
    };
    for (const Case& one : {Case{"", 0}, Case{" 12.5 ", 12.5}, Case{"12,5", 12.5}, Case{"0,125", 0.125},
                            Case{"1,200", -1}, Case{"1e2", 100}, Case{"50%", 50}, Case{"101", -1}, Case{"%", -1},
                            Case{"-", -1}, Case{"e", -1}, Case{"1.2.3", -1}, Case{"ten", -1}}) {
        uint8_t text[256];
        string_to_pstring(one.text, text);
        double value = -1;
        EXPECT_EQ(parse_real_in_range(text, value, 0, 100, false), one.value != -1) << one.text;
        EXPECT_EQ(value, one.value) << one.text;
    }
}

} // namespace
