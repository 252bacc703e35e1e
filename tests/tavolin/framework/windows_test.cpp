#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/framework/palettes/custom_window.h"
#include "tavolin/framework/services/dialog.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/palette.h"
#include "tests/tavolin/framework/layout_windows.h"

#include <filesystem>
#include <fstream>

using namespace Framework;

namespace
{

struct ADialog : LayoutWindows {
    ADialog()
    {
        dialog = Load<Dialog>(R"(<dialog caption="Test" width="300" height="120" ok-button="true default"
            cancel-button="true" flow="top-to-bottom"> <checkbox data-source="ticked" caption="Tick"/> </dialog>)");
    }

    // What the painter does in it, once it is open.
    Button* Run(std::function<void()> act)
    {
        screen.WhenWaiting([&] { return act ? (std::exchange(act, {})(), true) : false; });
        return dialog->Run();
    }

    DataBinding::DataSource<bool> ticked{"ticked", false};
    std::unique_ptr<Dialog> dialog;
};

TEST_F(ADialog, KeepsChangesOnlyWithItsOkButton)
{
    ASSERT_TRUE(dialog && dialog->GetOkButton() && dialog->GetCancelButton());
    const auto tick = [this](int key) {
        return Run([this, key] {
            ticked.SetValue(true);
            screen.TypeKey(key);
        });
    };
    EXPECT_EQ(tick(VK_ESCAPE), dialog->GetCancelButton());
    EXPECT_FALSE(ticked.GetValue());
    EXPECT_EQ(tick(VK_RETURN), dialog->GetOkButton());
    EXPECT_TRUE(ticked.GetValue());
    EXPECT_FALSE(IsWindowVisible(dialog->GetWindow()));
}

TEST_F(ADialog, EndsWithTheButtonThatIsClicked)
{
    RECT place = {};
    GetWindowRect(dialog->GetCancelButton()->GetWindow(), &place);
    EXPECT_EQ(Run([&] {
                  GetWindowRect(dialog->GetCancelButton()->GetWindow(), &place);
                  screen.Click((place.left + place.right) / 2, (place.top + place.bottom) / 2);
              }),
              dialog->GetCancelButton());
    RECT ok = {}, window = {};
    GetWindowRect(dialog->GetOkButton()->GetWindow(), &ok);
    GetWindowRect(dialog->GetWindow(), &window);
    EXPECT_LT(ok.right, place.left);
    EXPECT_LT(place.right, window.right);
    EXPECT_LT(place.bottom, window.bottom);
    EXPECT_GT(ok.top, (window.top + window.bottom) / 2);
}

TEST_F(LayoutWindows, ShowThePaletteThatAValueNames)
{
    DataBinding::DataSource<int16_t> shown("shown-palette", 1);
    const auto first = Load<Palette>(R"(<palette data-source="shown-palette" command-id="1" width="80" height="60"
        style="border: top, thin; resize: true; tool:true" visible="false"/>)");
    const auto second = Load<Palette>(R"(<palette data-source="shown-palette" command-id="2" width="80" height="60"
        visible="false"/>)");
    ASSERT_TRUE(first && second);
    EXPECT_EQ(first->GetWindowStyle(), Palette::ThinBorder | Palette::TopLine | Palette::Resize)
        << "the last is not ended";
    EXPECT_TRUE(IsWindowVisible(first->GetWindow()) && !IsWindowVisible(second->GetWindow()));
    shown.SetValue(2);
    EXPECT_TRUE(!IsWindowVisible(first->GetWindow()) && IsWindowVisible(second->GetWindow()));
}

TEST_F(LayoutWindows, HideAPaletteThatLosesTheKeys)
{
    DataBinding::DataSource<bool> open("panel-open", false);
    const auto panel = Load<Palette>(R"(<palette visible="data-source: panel-open;" style="auto-hide: true;" width="80"
        height="60"/>)");
    open.SetValue(true);
    screen.Advance(300);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsWindowVisible(panel->GetWindow()));
    SetFocus(program_windows().main);
    screen.Advance(300);
    screen.RunUntilIdle();
    EXPECT_FALSE(IsWindowVisible(panel->GetWindow()));
    EXPECT_FALSE(open.GetValue());
}

// Opens at the pointer, makes way for a stroke, and comes back once it is pinned.
TEST_F(LayoutWindows, ARoundPaletteComesAndGoes)
{
    DataBinding::DataSource<bool> open("round-open", false);
    const auto round = Load<CustomWindow>(R"(<custom type="TemporalPalette" aspect="square"
        visible="data-source: round-open;" scale="default: 0.3;" temporal-timeout="0.5"/>)");
    ASSERT_TRUE(round);
    round->Notify("application-loaded");
    const auto wait = [this](int milliseconds) {
        for (; milliseconds > 0; milliseconds -= 50) {
            screen.Advance(50);
            screen.RunUntilIdle();
        }
    };
    const auto shown = [&] { return IsWindowVisible(round->GetWindow()); };
    const Utility::Bounds place = round->GetBounds();
    EXPECT_EQ(place.width, place.height);

    open.SetValue(true); // pinned at first
    wait(400);
    EXPECT_TRUE(shown());
    round->OnPressedOver();
    wait(400);
    EXPECT_FALSE(shown());
    EXPECT_FALSE(open.GetValue());
    round->OnPressReleased();
    wait(2000);
    EXPECT_TRUE(shown() && open.GetValue());

    round->GetCustomType()->OnPointerUp(HitArea::Pin); // no longer
    wait(1200);
    EXPECT_FALSE(shown());
    EXPECT_FALSE(open.GetValue());
    screen.MoveMouse(400, 300);
    screen.RunUntilIdle();
    open.SetValue(true);
    const Utility::Bounds at = round->GetBounds();
    EXPECT_NEAR(at.x + at.width / 2, 400, 1);
    EXPECT_NEAR(at.y + at.height / 2, 300, 1);
}

// Each shipped layout loads without a word.
TEST_F(LayoutWindows, AreShippedWithoutMistakes)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    testing::internal::CaptureStderr();
    int count = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(program / "Resources/11.2/Framework"))
        if (entry.path().extension() == ".xml") {
            for (Object* element : load_layout(entry.path().wstring(), nullptr).elements)
                delete element;
            ++count;
        }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_GT(count, 0);
}

} // namespace
