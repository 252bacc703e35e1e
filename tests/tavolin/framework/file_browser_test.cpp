#include "platform/toolbox/paths.h"
#include "platform/windows/window.h"
#include "tavolin/framework/widgets/file_browser.h"
#include "tavolin/framework/widgets/palette.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/framework/layout_windows.h"

#include <cstdlib>

using namespace Framework;

TEST_F(LayoutWindows, OpenAFolderByADoubleClick)
{
    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    const ScratchFolder scratch;
    setenv("HOME", scratch.path.c_str(), 1);
    std::filesystem::create_directories(scratch.path / "Pictures/Trees");
    DataBinding::DataSource<std::wstring> folder("test-folder", L"");
    const auto panel = Load<Palette>(R"(<palette width="600" height="400">
        <file-browser width="600" height="400" path-data-source="test-folder"/> </palette>)");
    panel->Show();
    screen.RunUntilIdle();
    const std::wstring pictures = to_wide(scratch.path / "Pictures/");
    EXPECT_EQ(folder.GetValue(), pictures);

    RECT place = {};
    GetWindowRect(panel->GetWindow(), &place);
    for (int click = 0; click < 2; ++click)
        screen.Click(place.left + 80, place.top + 80);
    screen.RunUntilIdle();
    EXPECT_EQ(folder.GetValue(), pictures + L"Trees/");
    dynamic_cast<FileBrowser*>(panel->GetChildren().front())->NavigateBack();
    EXPECT_EQ(folder.GetValue(), pictures);
    setenv("HOME", home.c_str(), 1);
}
