#include "platform/windows/input.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/palettes/custom_window.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/framework/widgets/palette.h"
#include "tests/tavolin/framework/layout_windows.h"

using namespace Framework;

namespace
{

// What becomes of elements when the main window gets another size.
struct ResizedWindows : LayoutWindows {
    void ResizeMainWindow(int32_t width, int32_t height)
    {
        screen.Resize(width, height);
        screen.RunUntilIdle();
        ItemFactory::Instance().BroadcastNotification("main-frame-resize");
        screen.RunUntilIdle();
    }
    static RECT PlaceOf(Object& element)
    {
        RECT place = {};
        GetWindowRect(element.GetWindow(), &place);
        return place;
    }
};

struct ColorDisc : ResizedWindows {
    ColorDisc()
    {
        disc = dynamic_cast<CustomWindow*>(ItemFactory::Instance().CreateChild(
            "custom", nullptr,
            {{"type", "TemporalPalette"}, {"aspect", "square"}, {"scale", "default: 0.3; maximum: 0.9;"}}));
        ItemFactory::Instance().CreateChild("colorwheel", disc, {{"data-source", "test-hue"}, {"thickness", "24"}});
        disc->Notify("application-loaded");
        disc->SetPosition(500, 300);
        screen.RunUntilIdle();
    }
    // On the ring of hues, at its right.
    POINT OnRing() const
    {
        const RECT wheel = PlaceOf(*disc->GetChildren().front());
        return {wheel.right - 12, (wheel.top + wheel.bottom) / 2};
    }

    DataBinding::DataSource<uint32_t> hue{"test-hue", 0x00FF8000};
    CustomWindow* disc;
};

TEST_F(ColorDisc, StaysWholeInTheWindow)
{
    const auto is_whole = [&] {
        const RECT place = PlaceOf(*disc);
        const Utility::Bounds main = get_main_window_rect();
        return place.left >= 0 && place.top >= 0 && place.right <= main.width && place.bottom <= main.height;
    };
    ResizeMainWindow(500, 400);
    EXPECT_TRUE(is_whole());
    disc->Hide();
    ResizeMainWindow(300, 200);
    disc->Show();
    EXPECT_TRUE(is_whole()) << "with less room than it had";
}

TEST_F(ColorDisc, TakesClicksAllOverInItsNewSize)
{
    const Utility::Bounds place = disc->GetBounds();
    disc->SetBounds(100, 20, place.width * 2, place.height * 2);
    disc->ArrangeChildren();
    screen.RunUntilIdle();
    screen.Click(OnRing().x, OnRing().y);
    screen.RunUntilIdle();
    EXPECT_NE(hue.GetValue() >> 24, 0u);
}

TEST_F(ColorDisc, LetsGoWhenTheButtonGoesElsewhere)
{
    const POINT ring = OnRing();
    screen.MoveMouse(ring.x, ring.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    const uint32_t chosen = hue.GetValue();
    EXPECT_NE(chosen >> 24, 0u);
    SetCapture(nullptr); // another program takes the keys, and the release
    screen.MoveMouse(ring.x - 40, ring.y - 60);
    screen.RunUntilIdle();
    EXPECT_EQ(hue.GetValue(), chosen);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}

TEST_F(ResizedWindows, KeepDialogsThatFillThem)
{
    const auto dialog = Load<Palette>(R"(<palette x="0" y="0" width="100%aw" height="100%ah">
        <button caption="Close" image-button-type="tactiva" x="40%aw" y="80%ah" width="20%aw" height="10%ah"/>
        </palette>)");
    dialog->Show();
    ResizeMainWindow(400, 300);
    EXPECT_EQ(PlaceOf(*dialog).right, 400);
    const RECT button = PlaceOf(*dialog->GetChildren().front());
    EXPECT_EQ(button.left, 160);
    EXPECT_EQ(button.right, 240);
    EXPECT_EQ(button.top, 240);
}

TEST_F(ResizedWindows, ShowTheWholeTitleOfAPageOnAnUprightScreen)
{
    const auto page = Load<Palette>(R"(<palette x="0" y="0" width="100%aw" height="100%ah" style="border: tactiva;"
        indent="x: 5%aw; y: 5%ah;" caption="What would you like to do?"/>)");
    page->Show();
    ResizeMainWindow(450, 800);
    const auto title = [&] {
        page->Invalidate();
        screen.RunUntilIdle();
        std::vector<uint32_t> pixels;
        for (int v = 5; v < 100; ++v)
            for (int h = 5; h < 445; ++h)
                pixels.push_back(screen.Pixel(h, v));
        return pixels;
    };
    const std::vector<uint32_t> before = title();
    page->SetCaption(L"What would you like to do!");
    EXPECT_NE(title(), before) << "its last letter shows";
}

// Turned upright, a screen has less room at its right.
TEST_F(ResizedWindows, KeepFloatingPalettesInReach)
{
    program_windows().client = CreateWindowExW(0, L"Static", L"", WS_CHILD | WS_VISIBLE, 100, 50, 300, 500,
                                               program_windows().main, 0, nullptr, nullptr);
    const auto palette = Load<Palette>(R"(<palette x="650px" y="20px" width="120" height="80"
        style="border: tactiva; inertia: true; moveable: true;"/>)");
    palette->Show();
    ResizeMainWindow(500, 600);
    const RECT place = PlaceOf(*palette);
    EXPECT_EQ(place.right, 400);
    EXPECT_EQ(place.top, 50);
    EXPECT_EQ(palette->GetBounds().x, 280);
    program_windows().client = nullptr;
}

// The pages of a sketchbook stand between the strip and the documents.
TEST_F(ResizedWindows, KeepADrawerLeftOfWhatIsDockedThere)
{
    HWND const client = CreateWindowExW(0, L"Static", L"", WS_CHILD | WS_VISIBLE, 168, 52, 500, 500,
                                        program_windows().main, 0, nullptr, nullptr);
    program_windows().client = client;
    auto* const drawer = dynamic_cast<Drawer*>(
        ItemFactory::Instance().CreateChild("drawer", nullptr, {{"width", "300"}, {"closed-width", "56"}}));
    ItemFactory::Instance().CreateChild("palette", nullptr, {{"dock", "left"}, {"width", "112"}, {"pad-left", "56px"}});
    drawer->Notify("drawer-resize");
    EXPECT_EQ(drawer->GetBounds().x, 0);
    ItemFactory::Release();
    program_windows().client = nullptr;
}

} // namespace
