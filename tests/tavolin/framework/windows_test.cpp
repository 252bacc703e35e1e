#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pad.h"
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

TEST_F(LayoutWindows, ADialogLeavesTheKeysToTheFieldThatWantsThem)
{
    DataBinding::DataSource<std::wstring> name("test-name", L"Wet"); // what is typed takes its place
    const auto dialog = Load<Dialog>(R"(<dialog width="300" height="120" ok-button="true default">
        <masked-edit data-source="test-name" width="100" keyboard-focus="true"/> </dialog>)");
    screen.WhenWaiting([&, typed = false]() mutable {
        if (std::exchange(typed, true))
            return false;
        screen.TypeText(L"Dry");
        screen.TypeKey(VK_RETURN);
        return true;
    });
    EXPECT_EQ(dialog->Run(), dialog->GetOkButton());
    EXPECT_EQ(name.GetValue(), L"Dry");
}

TEST_F(LayoutWindows, SetValuesAlongAnArc)
{
    DataBinding::DataSource<int32_t> value{"arc-value", 0};
    const auto panel = Load<Palette>(R"(<palette width="300" height="300"> <curved-slider data-source="arc-value"
        caption="Size" min="0" max="100" angular-width="90" update="live"/> </palette>)");
    panel->Show();
    screen.RunUntilIdle();
    RECT place = {};
    GetWindowRect(panel->GetWindow(), &place);
    screen.Click((place.left + place.right) / 2, place.top + 16); // the middle of the arc
    screen.RunUntilIdle();
    EXPECT_NEAR(value.GetValue(), 50 * 65536, 65536);
    Object* const label = panel->GetChildren().back();
    EXPECT_EQ(label->GetCaption(), L"50.0");
    EXPECT_TRUE(IsWindowVisible(label->GetWindow()));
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

    screen.MoveMouse(790, 590);                        // it stays below the pointer
    round->GetCustomType()->OnPointerUp(HitArea::Pin); // no longer pinned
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

// A button in a part of the interface puts another one in its place.
TEST_F(LayoutWindows, ExchangePartsOfThemselves)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("parts-" + std::to_string(getpid()));
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const std::string from_layouts = folder.lexically_relative(program / "Resources/11.2/Framework").string();
    const auto write_part = [&](const std::string& name, const std::string& next) {
        std::ofstream(folder / name) << R"(<daubery-ui> <label caption=")" << name << R"(" extern="id: part; src: )"
                                     << from_layouts << "/" << next << R"(; trigger: activate;"/> </daubery-ui>)";
    };
    std::filesystem::create_directory(folder);
    write_part("first", "second");
    write_part("second", "first");
    const auto panel = Load<Palette>(R"(<palette width="200" height="50"> <container width="200" height="50"
        flow="left-to-right"> <extern id="part" src=")" +
                                     from_layouts + R"(/first"/> <container width="20" height="20"/> </container>
        </palette>)");
    const std::vector<Object*>& row = panel->GetChildren().front()->GetChildren();
    panel->Show();
    for (const wchar_t* const expected : {L"first", L"second", L"first"}) {
        screen.Advance(2000);
        screen.RunUntilIdle();
        ASSERT_EQ(row.size(), 3u);
        Object* const button = row.front();
        EXPECT_EQ(button->GetBounds().x, 0);
        EXPECT_EQ(button->GetCaption(), expected);
        RECT place = {};
        GetWindowRect(button->GetWindow(), &place);
        screen.Click((place.left + place.right) / 2, (place.top + place.bottom) / 2);
        screen.RunUntilIdle();
    }
    std::filesystem::remove_all(folder);
}

TEST_F(LayoutWindows, TakePaintFromSeveralFingers)
{
    DataBinding::DataSource<bool> pad_changes{"mixer-needs-update", false};
    const auto panel = Load<Palette>(R"(<palette width="300" height="300"> <colormixer width="200" height="200"
        data-source="mixer-needs-update"/> </palette>)");
    panel->Show();
    screen.RunUntilIdle();
    RECT place = {};
    GetWindowRect(panel->GetChildren().front()->GetWindow(), &place);
    const int32_t x = place.left, y = place.top;
    current_colors().main.rgb = 0xFF0000;
    current_colors().selected = &current_colors().main;
    CColorMixerPad::Instance().Clear();
    CColorMixerPad::Instance().SetTool(MixerTool::Oil);
    for (int32_t along = 40; along <= 140; along += 20) {
        screen.Touch(1, x + along, y + 40);
        screen.Touch(2, x + along, y + 140);
    }
    screen.LiftFinger(1);
    screen.LiftFinger(2);
    screen.RunUntilIdle();
    constexpr uint32_t clearly = 0xF0F0F0; // hairs differ a little
    EXPECT_EQ(screen.Pixel(x + 90, y + 40) & clearly, 0xF00000u);
    EXPECT_EQ(screen.Pixel(x + 90, y + 140) & clearly, 0xF00000u);
    EXPECT_EQ(screen.Pixel(x + 90, y + 90), 0xFFFFFFu);
}

TEST_F(LayoutWindows, GlideToTheEdgeWhenAFingerFlicksThem)
{
    program_windows().client = program_windows().main;
    const auto palette = Load<Palette>(R"(<palette caption="Test" x="10px" y="10px" width="100" height="80"
        style="inertia: true;"/>)");
    palette->Show();
    for (int32_t x = 40; x <= 340; x += 30) {
        screen.Touch(1, x, 30);
        screen.Advance(10);
        screen.RunUntilIdle();
    }
    RECT place = {};
    GetWindowRect(palette->GetWindow(), &place);
    EXPECT_EQ(place.left, 310) << "it follows the finger";
    screen.LiftFinger(1);
    for (int step = 0; step < 300; ++step) {
        screen.RunUntilIdle();
        screen.Advance(10);
    }
    GetWindowRect(palette->GetWindow(), &place);
    EXPECT_EQ(place.right, 800);
    EXPECT_EQ(place.top, 10);
    program_windows().client = nullptr;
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
