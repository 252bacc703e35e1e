#include "toolbox_session.h"

#include "platform/screen/answers.h"
#include "platform/toolbox/dialog_focus.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/dialog_updates.h"
#include "platform/toolbox/text.h"

namespace
{
enum Item : int16_t { kOk = 1, kCancel, kLabel, kWidth, kHeight, kKeep, kPixels, kNotes, kChoice };

const std::vector<DialogItemTemplate> items = {
    {{220, 324, 244, 404}, ctrlItem, "OK", 0},
    {{220, 232, 244, 312}, ctrlItem, "Cancel", 0},
    {{16, 16, 32, 120}, statText + itemDisable, "Canvas size:", 0},
    {{16, 130, 32, 220}, editText, "1024", 0},
    {{46, 130, 62, 220}, editText, "768", 0},
    {{80, 16, 98, 220}, ctrlItem + chkCtrl, "Keep proportions", 0},
    {{102, 16, 120, 220}, ctrlItem + radCtrl, "Pixels", 0},
    {{16, 240, 130, 400}, editText, "A longer text that runs over several lines.", 0},
    {{140, 240, 162, 400}, userItem, "", 0},
};
} // namespace

class Dialogs : public testing::Test, protected ToolboxSession
{
protected:
    Dialogs()
    {
        DialogTemplate form;
        form.bounds = {100, 200, 360, 620};
        form.title = "Canvas size";
        dialog = make_dialog(form, items, nullptr);
        MacShowWindow(dialog);
    }
    ~Dialogs() override { DisposeDialog(dialog); }

    int16_t Run()
    {
        int16_t item = 0;
        ModalDialog(nullptr, &item);
        return item;
    }

    std::wstring TextOf(int16_t item) { return item_text(*dialog_item(dialog, item)); }

    DialogPtr dialog;
};

TEST_F(Dialogs, EndWithTheDefaultButtonOnReturnAndTheCancelButtonOnEscape)
{
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_EQ(Run(), kOk);
    screen.TypeKey(VK_ESCAPE, L"\x1B");
    EXPECT_EQ(Run(), kCancel);
}

TEST_F(Dialogs, EndWithTheButtonThatHasTheKeyboardOnReturn)
{
    focus_dialog_item(dialog, kCancel, 0, 0);
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_EQ(Run(), kCancel);
    focus_dialog_item(dialog, kKeep, 0, 0); // no button that could end it
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_EQ(Run(), kOk);
}

TEST_F(Dialogs, LetTheProgramDrawWhatStandsBehindThem)
{
    const DialogPtr behind = dialog;
    DialogTemplate form;
    form.bounds = {10, 10, 60, 100};
    dialog = make_dialog(form, items, nullptr);
    MacShowWindow(dialog);
    screen.RunUntilIdle();
    InvalidateRect(behind->native, nullptr, false);

    static WindowPtr drawn;
    drawn = nullptr;
    update_behind_dialogs() = [](const EventRecord& event) {
        drawn = WindowPtr(event.message);
        BeginUpdate(drawn);
        EndUpdate(drawn);
    };
    screen.WhenWaiting([&] {
        screen.TypeKey(VK_RETURN, L"\r");
        return true;
    });
    EXPECT_EQ(Run(), kOk);
    EXPECT_EQ(drawn, behind);
    update_behind_dialogs() = nullptr;
    DisposeDialog(std::exchange(dialog, behind));
}

TEST_F(Dialogs, HaveTheKeyboardAgainWhenTheOneOnTopHasGone)
{
    screen.WhenWaiting([&, done = false]() mutable {
        if (std::exchange(done, true))
            return false;
        DialogTemplate form;
        form.bounds = {10, 10, 60, 100};
        const DialogPtr message = make_dialog(form, items, nullptr);
        MacShowWindow(message);
        SetActiveWindow(message->native);
        DisposeDialog(message);
        screen.TypeKey(VK_RETURN, L"\r");
        return true;
    });
    EXPECT_EQ(Run(), kOk);
}

TEST_F(Dialogs, TakeTextAndMoveOnWithTab)
{
    screen.TypeText(L"5ö");
    EXPECT_EQ(Run(), kWidth); // the text was selected: typing replaces it
    EXPECT_EQ(Run(), kWidth);
    EXPECT_EQ(TextOf(kWidth), L"5ö");
    screen.TypeKey(VK_TAB, L"\t");
    screen.TypeText(L"7");
    EXPECT_EQ(Run(), kHeight);
    EXPECT_EQ(TextOf(kHeight), L"7");

    screen.PressKey(VK_SHIFT);
    screen.TypeKey(VK_TAB, L"\t");
    screen.ReleaseKey(VK_SHIFT);
    screen.TypeKey(VK_DELETE);
    EXPECT_EQ(Run(), kWidth);
    EXPECT_EQ(TextOf(kWidth), L"");
}

TEST_F(Dialogs, UndoAndRedoWhatWasTypedInAField)
{
    const auto press = [this](int key) {
        screen.PressKey(VK_CONTROL);
        screen.TypeKey(key);
        screen.ReleaseKey(VK_CONTROL);
        EXPECT_EQ(Run(), kWidth) << "others may depend on it";
    };
    screen.TypeText(L"64");
    screen.TypeKey(VK_BACKSPACE);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(Run(), kWidth);
    press('Z');
    EXPECT_EQ(TextOf(kWidth), L"1024");
    press('Y');
    EXPECT_EQ(TextOf(kWidth), L"6");

    focus_next_item(dialog, false);
    focus_next_item(dialog, true);
    press('Z');
    EXPECT_EQ(TextOf(kWidth), L"6") << "nothing was typed since";
}

TEST_F(Dialogs, TellWhetherKeysTypeText)
{
    focus_dialog_item(dialog, kWidth, 0, 0);
    EXPECT_TRUE(text_field_has_keyboard(dialog));
    focus_dialog_item(dialog, kKeep, 0, 0);
    EXPECT_FALSE(text_field_has_keyboard(dialog));
}

TEST_F(Dialogs, ReportAControlAfterItsReleaseInside)
{
    screen.Click(200 + 30, 100 + 90);
    EXPECT_EQ(Run(), kKeep);
    screen.MoveMouse(200 + 30, 100 + 90);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(200 + 30, 100 + 200); // let go elsewhere: nothing happens
    screen.ReleaseButton(VK_LBUTTON);
    screen.Click(200 + 260, 100 + 230);
    EXPECT_EQ(Run(), kCancel);
}

TEST_F(Dialogs, ReportAControlOnceWhenAPensTipBounces)
{
    screen.Advance(1000);
    for (const bool down : {true, false, true, false}) {
        screen.Pen({.x = 200 + 30, .y = 100 + 90, .device = PenDevice::Pen, .down = down});
        screen.Advance(20);
    }
    screen.Click(200 + 260, 100 + 230);
    EXPECT_EQ(Run(), kKeep);
    EXPECT_EQ(Run(), kCancel);
}

TEST_F(Dialogs, PressTheControlThatHasTheKeyboardWithSpace)
{
    focus_dialog_item(dialog, kKeep, 0, 0);
    screen.TypeText(L" ");
    EXPECT_EQ(Run(), kKeep);
}

TEST_F(Dialogs, HideItemsFarAwayAndBringThemBack)
{
    Rect rect, back;
    GetDialogItem(dialog, kPixels, nullptr, nullptr, &rect);
    HideDialogItem(dialog, kPixels);
    GetDialogItem(dialog, kPixels, nullptr, nullptr, &back);
    EXPECT_EQ(back.top, rect.top + 16384);
    ShowDialogItem(dialog, kPixels);
    GetDialogItem(dialog, kPixels, nullptr, nullptr, &back);
    EXPECT_EQ(back, rect);
}

TEST_F(Dialogs, TakeNoTextInAFieldThatIsHidden)
{
    SelectDialogItemText(dialog, kWidth, 0, 0);
    const std::wstring before = TextOf(kWidth);
    HideDialogItem(dialog, kWidth);
    screen.TypeText(L"7");
    screen.TypeKey(VK_ESCAPE, L"\x1B");
    EXPECT_EQ(Run(), kCancel);
    EXPECT_EQ(TextOf(kWidth), before);
    ShowDialogItem(dialog, kWidth);
    SelectDialogItemText(dialog, kWidth, 0, 0);
    screen.TypeText(L"7");
    EXPECT_EQ(Run(), kWidth);
    EXPECT_EQ(TextOf(kWidth), L"7" + before);
}

TEST_F(Dialogs, ShowTextsThatTheProgramSets)
{
    Handle text;
    GetDialogItem(dialog, kWidth, nullptr, &text, nullptr);
    uint8_t value[256] = "\3"
                         "640";
    SetDialogItemText(text, value);
    SelectDialogItemText(dialog, kWidth, 3, 3);
    screen.TypeText(L"0");
    EXPECT_EQ(Run(), kWidth);
    GetDialogItemText(text, value);
    EXPECT_EQ(pascal_to_wide(value), L"6400");
}

TEST_F(Dialogs, ClicksPlaceTheCaretAndDragsSelect)
{
    screen.Drag({200 + 130, 100 + 24}, {200 + 219, 100 + 24});
    EXPECT_EQ(Run(), kWidth);
    screen.TypeText(L"1");
    EXPECT_EQ(Run(), kWidth);
    EXPECT_EQ(TextOf(kWidth), L"1");
}

TEST_F(Dialogs, ComboBoxesOfferAMenusItems)
{
    const MenuHandle menu = NewMenu(900, reinterpret_cast<ConstPascal>(""));
    MacAppendMenu(menu, reinterpret_cast<ConstPascal>("\13One;Two;Ten"));
    Qmw_BuildComboBox(dialog, kChoice, menu, 2);
    EXPECT_EQ(Qmw_GetComboBoxSelect(dialog, kChoice), 2);
    queue_answer(Question::PopUpMenu, {3, {}});
    screen.Click(200 + 300, 100 + 150);
    EXPECT_EQ(Run(), kChoice);
    EXPECT_EQ(Qmw_GetComboBoxSelect(dialog, kChoice), 3);
    DisposeMenu(menu);
}

class ColourDialog : public testing::Test, protected ToolboxSession
{
};

TEST_F(ColourDialog, TakesNumbersAndPlacesInItsField)
{
    const RGBColor before = {0x4A4A, 0x9090, 0xC0C0};
    RGBColor colour = before;
    screen.TypeText(L"200");
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_TRUE(GetColor({100, 100}, nullptr, &before, &colour));
    EXPECT_EQ(colour, (RGBColor{200 * 257, 0x9090, 0xC0C0}));

    screen.Click(100 + 16, 100 + 16); // no saturation, full brightness
    screen.TypeKey(VK_RETURN, L"\r");
    EXPECT_TRUE(GetColor({100, 100}, nullptr, &before, &colour));
    EXPECT_EQ(colour, (RGBColor{0xFFFF, 0xFFFF, 0xFFFF}));

    screen.TypeKey(VK_ESCAPE, L"\x1B");
    EXPECT_FALSE(GetColor({100, 100}, nullptr, &before, &colour));
    EXPECT_EQ(colour, (RGBColor{0xFFFF, 0xFFFF, 0xFFFF}));
}
