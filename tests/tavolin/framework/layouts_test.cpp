#include "platform/screen/memory_screen.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/widgets/container.h"
#include "tavolin/framework/widgets/group.h"
#include "tavolin/upcalls/interface_state.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <filesystem>
#include <fstream>

using namespace Framework;
using Utility::Bounds;
using Utility::kUnset;

namespace Utility
{

static void PrintTo(const Bounds& bounds, std::ostream* out)
{
    *out << bounds.x << ", " << bounds.y << ", " << bounds.width << " x " << bounds.height;
}

} // namespace Utility

namespace
{

// A main window of 400 x 300 with nothing in it.
struct Layouts : testing::Test {
    Layouts()
    {
        program_windows().main =
            CreateWindowExW(0, L"Static", L"", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, nullptr, 0, nullptr, nullptr);
    }
    ~Layouts() override
    {
        ItemFactory::Release();
        DestroyWindow(program_windows().main);
        program_windows().main = nullptr;
        std::filesystem::remove_all(folder);
    }

    std::wstring Write(const std::string& name, const std::string& elements) const
    {
        std::filesystem::create_directories(folder);
        std::ofstream(folder / name) << "<daubery-ui>\n" << elements << "\n</daubery-ui>\n";
        return (folder / name).wstring();
    }
    std::unique_ptr<Object> Load(const std::string& elements) const
    {
        return std::unique_ptr<Object>(load_layout_file(Write("layout.xml", elements), nullptr));
    }

    MemoryScreen screen{800, 600};
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("layouts-" + std::to_string(getpid()));
};

TEST_F(Layouts, ReadLengthsWithUnits)
{
    const struct {
        const wchar_t* text;
        int32_t pixels;
    } cases[] = {
        {L"12", 12},
        {L" 12px", 12},
        {L"2.5", 2},
        {L"50%aw", 200},
        {L"10%ah", 30},
        {L"wide", kUnset},
        {L"", kUnset},
        {L"minimum: 100; value: 10%aw;", 100},
        {L"minimum: 100; value: 30%aw;", 120},
        {L"minimum: 100", kUnset},
        {L"1e30", 1 << 30},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Utility::UnitValue<int32_t>::FromText(each.text).Get(), each.pixels) << w_to_utf8(each.text);

    auto half = Utility::UnitValue<int32_t>::FromText(L"50%aw");
    half.Set(7);
    MoveWindow(program_windows().main, 0, 0, 500, 300, false);
    EXPECT_EQ(half.Get(), 250) << "it follows the window";
}

TEST_F(Layouts, NameWhereTextsStand)
{
    const auto style = Utility::TextAlignment::FromText(L"v-center, h-center, ellipsis");
    EXPECT_EQ(style.bits, 0x414u);
    EXPECT_EQ(style.ToText(), L"h-center;ellipsis;v-center");
    Utility::TextAlignment merged{0x11};
    merged.Merge({0x400});
    EXPECT_EQ(merged.bits, 0x411u);
    merged.Merge({2});
    EXPECT_EQ(merged.bits, 0x412u);
}

TEST_F(Layouts, ShareOutTheRoomByWeight)
{
    const auto row = Load(R"(<container width="420" height="60" flow="equal-horizontal" indent="10" spacing="5">
                               <container/> <container weight="3"/> <container visible="false"/>
                             </container>)");
    ASSERT_TRUE(row);
    EXPECT_EQ(row->GetChildren()[0]->GetBounds(), (Bounds{15, 15, 90, 30}));
    EXPECT_EQ(row->GetChildren()[1]->GetBounds(), (Bounds{115, 15, 290, 30}));
}

TEST_F(Layouts, PlaceElementsByEdgesAndInRows)
{
    const struct {
        const char* attributes;
        Bounds place;
    } cases[] = {
        {R"(anchor="left, right" pad-left="10" pad-right="10" width="5" height="20")", {10, 0, 280, 20}},
        {R"(anchor="right, bottom" pad-right="4" width="50" height="20")", {246, 180, 50, 20}},
        {R"(anchor="h-center, v-center" width="50" height="20")", {125, 90, 50, 20}},
        {R"(anchor="left, top, right, bottom" pad-left="10" pad-top="20" pad-right="30" pad-bottom="40")",
         {10, 20, 260, 140}},
        {R"(dock="fill" pad-top="5")", {0, 5, 300, 195}},
        {R"(dock="right" width="40")", {260, 0, 40, 200}},
        {R"(dock="bottom, fill" height="40")", {0, 160, 300, 40}},
    };
    for (const auto& each : cases) {
        const auto parent =
            Load("<container width='300' height='200'><container " + std::string(each.attributes) + "/></container>");
        EXPECT_EQ(parent->GetChildren()[0]->GetBounds(), each.place) << each.attributes;
    }

    const auto row = Load(R"(<container width="300" height="40" flow="left-to-right" indent="5" spacing="2">
        <container width="20" height="10"/> <container width="30" height="10" visible="false"/>
        <container width="20" height="20"/> </container>)");
    EXPECT_EQ(row->GetChildren()[2]->GetBounds(), (Bounds{27, 10, 20, 20}));
    row->SetRect({0, 0, 300, 60});
    row->UpdateLayout();
    EXPECT_EQ(row->GetChildren()[2]->GetBounds(), (Bounds{27, 20, 20, 20}));
}

// Stands for what a layout is loaded into.
struct MainWindow : Object {
    MainWindow() : Object(nullptr) {}
    HWND GetWindow() override { return program_windows().main; }
};

TEST_F(Layouts, AddUpTheCornersOfContainers)
{
    MainWindow window;
    Object* const block = load_layout_file(Write("layout.xml", R"(<container x="5" y="5" width="90" height="90">
        <container x="20" y="30" width="50" height="50"> <group x="10" y="4" width="9" height="9"/> </container>
        </container>)"),
                                           &window);
    ASSERT_TRUE(block);
    Object* const group = block->GetChildren()[0]->GetChildren()[0];
    const auto corner = [&] {
        RECT place = {};
        GetWindowRect(group->GetWindow(), &place);
        return std::pair(place.left, place.top);
    };
    EXPECT_EQ(corner(), std::pair(35, 39));
    block->SetPosition(6, 0);
    EXPECT_EQ(corner(), std::pair(36, 34));

    const auto without_window = Load("<group width='9' height='9'/>");
    ASSERT_TRUE(without_window);
    EXPECT_EQ(without_window->GetWindow(), nullptr);
}

TEST_F(Layouts, GiveGroupsTheSizeOfTheirChildren)
{
    const auto group = Load(R"(<group flow="top-to-bottom"> <container width="10" height="20"/>
        <container width="99" height="30" visible="false"/> <container width="15" height="40"/> </group>)");
    EXPECT_EQ(group->GetBounds(), (Bounds{0, 0, 15, 60}));
    EXPECT_EQ(group->GetChildren()[2]->GetBounds(), (Bounds{0, 20, 15, 40}));
}

TEST_F(Layouts, TellWhereTheyAreWrongAndGoOn)
{
    testing::internal::CaptureStderr();
    const auto top = Load("<container flow-retry='many'>\n  <buton><container/></buton>\n"
                          "  <container os='mac'/>\n  <container id='last'/>\n</container>");
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_NE(told.find("layout.xml:2: flow-retry=\"many\" is not understood"), told.npos) << told;
    EXPECT_NE(told.find("layout.xml:3: there is no element \"buton\""), told.npos) << told;
    EXPECT_EQ(std::ranges::count(told, '\n'), 2) << told;
    ASSERT_TRUE(top);
    ASSERT_EQ(top->GetChildren().size(), 1u);
    EXPECT_EQ(top->GetChildren()[0]->GetId(), "last");

    testing::internal::CaptureStderr();
    EXPECT_FALSE(Load("<container><container/>\n</contaner>"));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("layout.xml:3:"), std::string::npos);
}

TEST_F(Layouts, AreFoundWhateverTheProgramsFolderIsCalled)
{
    const ScratchFolder scratch;
    setenv("TAVOLIN_PROGRAM_FOLDER", (scratch.path / "Иван 絵").c_str(), 1);
    scratch.Write("Иван 絵/Resources/11.2/Framework/Top.xml", "<daubery-ui><container id='top'/></daubery-ui>");
    load_all_layouts();
    ASSERT_EQ(ItemFactory::Instance().TopLevelElements().size(), 1u);
    EXPECT_FALSE(framework_resource_path(L"Top.xml").empty());
}

TEST_F(Layouts, AskAgainForCommandsWhenADialogHasClosed)
{
    set_menu_bar_modal(true);
    const auto top = Load(R"(<container enabled="proxy-dispatcher: MenuFile|Open;"/>)");
    EXPECT_FALSE(top->IsEnabled());
    set_menu_bar_modal(false);
    top->Notify("close-modal");
    EXPECT_TRUE(top->IsEnabled());
}

TEST_F(Layouts, LeaveSharedValuesAloneWhileADialogIsOpen)
{
    DataBinding::DataSource<bool> may("may-click", false);
    const auto top = Load(R"(<container> <container enabled="data-source: may-click;"/>
        <container enabled="data-source: may-click;"/> <container respect-modal-state="false"/>
        <container enabled="data-source: comes-later;"/> </container>)");
    const std::vector<Object*>& children = top->GetChildren();
    top->Notify("show-modal");
    EXPECT_TRUE(children[2]->IsEnabled());
    EXPECT_FALSE(top->IsEnabled());
    top->Notify("close-modal");
    EXPECT_FALSE(may.GetValue());
    EXPECT_FALSE(children[0]->IsEnabled());
    EXPECT_TRUE(top->IsEnabled());
    may.SetValue(true);
    EXPECT_TRUE(children[0]->IsEnabled() && children[1]->IsEnabled());
    children[1]->Disable();
    EXPECT_FALSE(children[0]->IsEnabled()) << "one value for both";

    EXPECT_FALSE(children[3]->IsEnabled());
    DataBinding::DataSource<bool> later("comes-later", true);
    EXPECT_TRUE(children[3]->IsEnabled());
}

} // namespace
