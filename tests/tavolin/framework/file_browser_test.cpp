#include "platform/toolbox/paths.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/framework/widgets/file_browser.h"
#include "tavolin/framework/widgets/palette.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/framework/layout_windows.h"

#include <cstdlib>

using namespace Framework;

namespace
{

// A home with the folder "Trees" among its pictures.
struct BrowsedPictures : LayoutWindows {
    BrowsedPictures()
    {
        setenv("HOME", scratch.path.c_str(), 1);
        std::filesystem::create_directories(scratch.path / "Pictures/Trees");
    }
    ~BrowsedPictures() override { setenv("HOME", home.c_str(), 1); }

    std::unique_ptr<Palette> Browse()
    {
        auto panel = Load<Palette>(R"(<palette width="600" height="400">
            <file-browser width="600" height="400" path-data-source="test-folder"/> </palette>)");
        panel->Show();
        screen.RunUntilIdle();
        return panel;
    }
    static void GoBack(const Palette& panel)
    {
        dynamic_cast<FileBrowser*>(panel.GetChildren().front())->NavigateBack();
    }

    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    const ScratchFolder scratch;
    const std::wstring pictures = to_wide(scratch.path / "Pictures/"), trees = pictures + L"Trees/";
    DataBinding::DataSource<std::wstring> folder{"test-folder", L""};
};

TEST_F(BrowsedPictures, OpenAFolderByTwoTapsOfAFinger)
{
    const auto panel = Browse();
    EXPECT_EQ(folder.GetValue(), pictures);
    RECT place = {};
    GetWindowRect(panel->GetWindow(), &place);
    const POINT entry = {place.left + 80, place.top + 80};
    for (int flick = 0; flick < 2; ++flick)
        screen.Drag(entry, {entry.x, entry.y + 40});
    screen.RunUntilIdle();
    EXPECT_EQ(folder.GetValue(), pictures) << "it was only pushed";
    for (const bool down : {true, false, true, false}) {
        screen.Pen({.x = double(entry.x), .y = double(entry.y), .device = PenDevice::Pen, .down = down});
        screen.Advance(20);
    }
    screen.RunUntilIdle();
    EXPECT_EQ(folder.GetValue(), pictures) << "a pen's tip that bounces has not tapped twice";
    screen.Advance(3000);

    screen.Click(entry.x, entry.y);
    screen.RunUntilIdle();
    screen.Advance(GetDoubleClickTime() * 3 / 2);
    screen.Click(entry.x + 16, entry.y + 12);
    screen.RunUntilIdle();
    EXPECT_EQ(folder.GetValue(), trees);
    GoBack(*panel);
    EXPECT_EQ(folder.GetValue(), pictures);
}

TEST_F(BrowsedPictures, BeginWhereThePictureLies)
{
    folder.SetValue(trees);
    const auto panel = Browse();
    EXPECT_EQ(folder.GetValue(), trees);
    GoBack(*panel);
    EXPECT_EQ(folder.GetValue(), pictures);
    folder.SetValue(to_wide(scratch.path) + L"/"); // no way leads back from there
    Browse();
    EXPECT_EQ(folder.GetValue(), pictures);
}

} // namespace
