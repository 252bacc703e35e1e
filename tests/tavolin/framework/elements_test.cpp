#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/pictures/picture_promise.h"
#include "tavolin/framework/palettes/brush_favourites.h"
#include "tavolin/framework/services/data_set.h"
#include "tavolin/framework/widgets/combo_box.h"
#include "tavolin/framework/widgets/flyout.h"
#include "tavolin/framework/widgets/image_list.h"
#include "tavolin/framework/widgets/label.h"
#include "tavolin/framework/widgets/list_box.h"
#include "tavolin/framework/widgets/masked_edit.h"
#include "tavolin/framework/widgets/palette.h"
#include "tavolin/framework/widgets/radio_button.h"
#include "tavolin/framework/widgets/simple_image_list.h"
#include "tavolin/framework/widgets/slider.h"
#include "tests/tavolin/framework/layout_windows.h"

using namespace Framework;
using DataBinding::DataSource;
using testing::ElementsAre;

namespace
{

constexpr int32_t fixed(double value)
{
    return int32_t(value * 65536 + 0.5);
}

// Elements in a palette, found by their tips.
struct Elements : LayoutWindows {
    void Show(const std::string& elements)
    {
        palette = Load<Palette>(R"(<palette width="400" height="300">)" + elements + "</palette>");
        palette->Show();
        screen.RunUntilIdle();
        SetFocus(program_windows().main);
    }

    template <class T>
    T& Find(const wchar_t* tip) const
    {
        return *dynamic_cast<T*>(palette->FindDescendantByToolTip(tip));
    }

    static POINT MiddleOf(Object& element)
    {
        RECT place = {};
        GetWindowRect(element.GetInnerWindow(), &place);
        return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    void Click(Object& element) { ClickAt(MiddleOf(element)); }
    void ClickAt(POINT point)
    {
        screen.Advance(2000); // no double click
        screen.Click(point.x, point.y);
        screen.RunUntilIdle();
    }
    void Type(MaskedEdit& field, const std::wstring& text)
    {
        Click(field);
        SendMessage(field.GetInnerWindow(), EM_SETSEL, 0, -1);
        screen.TypeText(text);
        screen.RunUntilIdle();
    }
    bool DocumentHasKeys() const { return GetFocus() == program_windows().main; }

    std::unique_ptr<Palette> palette;
};

struct ClickCounter : DataBinding::EventResponder {
    explicit ClickCounter(const char* name) : EventResponder(name) {}
    void OnClick(intptr_t sender, intptr_t) override
    {
        clicks++;
        value = DataBinding::event_sender<DataBinding::IClickSender>(sender)->GetValueText();
    }
    void OnClickAndHold(intptr_t, intptr_t) override { holds++; }

    int clicks = 0, holds = 0;
    std::wstring value;
};

// --- Buttons

TEST_F(Elements, ButtonsThatShareAValueAreChoicesOfOneGroup)
{
    DataSource<int16_t> tool("test-tool", 2);
    ClickCounter counter("test-click");
    Show(R"(<button tool-tip="one" width="60" height="30" image-button-type="iconic" behaviour="toggle"
                    command-id="1" data-source="test-tool" onClick="event-responder: test-click"/>
            <button tool-tip="two" x="70" width="60" height="30" image-button-type="iconic" behaviour="toggle"
                    command-id="2" data-source="test-tool"/>)");
    auto &one = Find<Button>(L"one"), &two = Find<Button>(L"two");
    EXPECT_TRUE(!one.IsPushed() && two.IsPushed());
    Click(one);
    EXPECT_EQ(tool.GetValue(), 1);
    EXPECT_TRUE(one.IsPushed() && !two.IsPushed());
    EXPECT_EQ(counter.clicks, 1);
    EXPECT_TRUE(DocumentHasKeys());
    one.Disable();
    two.Enable();
    tool.SetValue(2);
    Click(one);
    EXPECT_EQ(tool.GetValue(), 2);
    EXPECT_EQ(counter.clicks, 1);
}

TEST_F(Elements, ASwitchFollowsItsButtonAndItsBox)
{
    DataSource<bool> on("test-switch", false);
    Show(R"(<button tool-tip="button" width="60" height="30" caption="On" behaviour="toggle"
                    data-source="test-switch"/>
            <checkbox tool-tip="box" y="40" caption="On" data-source="test-switch"/>)");
    Click(Find<Button>(L"button"));
    EXPECT_TRUE(on.GetValue());
    EXPECT_EQ(SendMessage(Find<Object>(L"box").GetInnerWindow(), BM_GETCHECK, 0, 0), BST_CHECKED);
    Click(Find<Object>(L"box"));
    EXPECT_FALSE(on.GetValue());
    EXPECT_FALSE(Find<Button>(L"button").IsPushed());
}

TEST_F(Elements, ATipThatBouncesSwitchesAButtonOnce)
{
    DataSource<bool> on("test-switch", false);
    Show(R"(<button tool-tip="button" width="60" height="30" image-button-type="iconic" behaviour="toggle"
                    data-source="test-switch"/>)");
    auto& button = Find<Button>(L"button");
    const POINT place = MiddleOf(button);
    for (const bool switched : {true, false}) {
        screen.Advance(1000);
        for (const bool down : {true, false, true, false}) {
            screen.Pen({.x = double(place.x), .y = double(place.y), .device = PenDevice::Pen, .down = down});
            screen.Advance(20);
        }
        screen.RunUntilIdle();
        EXPECT_EQ(on.GetValue(), switched);
        EXPECT_EQ(button.IsPushed(), switched);
    }
}

TEST_F(Elements, AButtonHasAPictureForEachState)
{
    const auto folder = std::filesystem::temp_directory_path() / ("states-" + std::to_string(getpid()));
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    std::filesystem::create_directory(folder);
    const auto paint = [&](const char* name, uint32_t colour) {
        NativeBitmap picture(20, 12);
        std::ranges::fill_n(picture.Row(0), 20 * 12, colour);
        ASSERT_TRUE(save_png(picture, (folder / name).wstring()));
    };
    constexpr uint32_t red = 0xFFFF0000, blue = 0xFF0000FF;
    for (const char* const state : {"Star-normal.png", "Star-over.png", "Star-pressed.png"})
        paint(state, red);
    paint("Star-inactive.png", blue);
    DataSource<TNxStringUTF8> name("test-picture", L"Star");
    DataSource<bool> on("test-switch", true);
    Show(R"(<button tool-tip="star" style="size-to-fit" image-button-type="iconic" enabled="data-source: test-switch;"
                    image-file="data-source: test-picture; type: 4-State; location: )" +
         folder.lexically_relative(program / "Resources/11.2/Framework/Images").string() + R"(;"/>)");
    auto& button = Find<Button>(L"star");
    EXPECT_EQ(button.GetBounds(), (Utility::Bounds{0, 0, 20, 12}));
    const POINT place = MiddleOf(button);
    EXPECT_EQ(screen.Pixel(place.x, place.y), red & 0xFFFFFF);
    on.SetValue(false);
    screen.RunUntilIdle();
    EXPECT_EQ(screen.Pixel(place.x, place.y), blue & 0xFFFFFF);
    std::filesystem::remove_all(folder);
}

TEST_F(Elements, AHeldButtonRepeats)
{
    ClickCounter counter("test-hold");
    Show(R"(<button tool-tip="held" width="60" height="30" image-button-type="iconic" hold-time="300"
                    interval-time="100"/>)");
    auto& button = Find<Button>(L"held");
    button.ClickAndHoldEvent().AddResponder(&counter);
    const POINT place = MiddleOf(button);
    screen.MoveMouse(place.x, place.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    for (int tick = 0; tick < 5; ++tick) {
        screen.Advance(100);
        screen.RunUntilIdle();
    }
    EXPECT_GE(counter.holds, 3);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    const int held = counter.holds;
    screen.Advance(500);
    screen.RunUntilIdle();
    EXPECT_EQ(counter.holds, held);
}

TEST_F(Elements, ALabelIsClickedByAPressWithinIt)
{
    ClickCounter counter("test-label");
    Show(R"(<label tool-tip="text" caption="Press" onClick="event-responder: test-label"/>)");
    auto& label = Find<Label>(L"text");
    const POINT place = MiddleOf(label);
    screen.Drag({place.x, place.y + 60}, place); // released over it
    screen.RunUntilIdle();
    EXPECT_EQ(counter.clicks, 0);
    Click(label);
    EXPECT_EQ(counter.clicks, 1);
}

TEST_F(Elements, RadioButtonsWriteTheirText)
{
    DataSource<std::wstring> choice("test-choice", L"b");
    Show(R"(<radio tool-tip="a" caption="A" command-id="a" data-source="test-choice"/>
            <radio tool-tip="b" y="30" caption="B" command-id="b" data-source="test-choice"/>)");
    EXPECT_TRUE(!Find<RadioButton>(L"a").IsChecked() && Find<RadioButton>(L"b").IsChecked());
    Click(Find<Object>(L"a"));
    EXPECT_EQ(choice.GetValue(), L"a");
    EXPECT_TRUE(Find<RadioButton>(L"a").IsChecked() && !Find<RadioButton>(L"b").IsChecked());
}

// --- Values

TEST_F(Elements, ASliderChangesNothingByShowingAValue)
{
    DataSource<int32_t> share("test-share", 0);
    Show(R"(<slider tool-tip="share" data-source="test-share" min="0" max="1" format="percent" caption="Share"/>)");
    for (int percent = 0; percent <= 100; ++percent) {
        const int32_t value = fixed(percent / 100.0);
        share.SetValue(value);
        EXPECT_EQ(share.GetValue(), value) << percent;
    }
}

TEST_F(Elements, ASliderMovesItsValueWhenTheDragEnds)
{
    DataSource<int32_t> size("test-size", fixed(1));
    Show(R"(<slider tool-tip="size" width="240" data-source="test-size" min="0" max="10" edit="false"/>)");
    auto& slider = Find<Slider>(L"size");
    RECT track = {};
    GetWindowRect(slider.GetInnerWindow(), &track);
    const int middle = (track.top + track.bottom) / 2;
    screen.MoveMouse(track.left + 20, middle);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(track.right - 1, middle);
    screen.RunUntilIdle();
    EXPECT_EQ(size.GetValue(), fixed(1));
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_EQ(size.GetValue(), fixed(10));
    EXPECT_TRUE(DocumentHasKeys());
}

TEST_F(Elements, AFieldTakesNumbersWithinItsLimits)
{
    DataSource<int32_t> size("test-size", fixed(12.5));
    Show(R"(<masked-edit tool-tip="size" data-source="test-size" format="float" min="1" max="100" step="0.5"/>)");
    auto& field = Find<MaskedEdit>(L"size");
    EXPECT_EQ(field.GetText(), L"12.5");
    Type(field, L"3x7");
    EXPECT_EQ(field.GetText(), L"37"); // a letter is refused
    EXPECT_EQ(size.GetValue(), fixed(12.5));
    screen.TypeKey(VK_RETURN, L"\r");
    screen.RunUntilIdle();
    EXPECT_EQ(size.GetValue(), fixed(37));
    EXPECT_TRUE(DocumentHasKeys());
    Type(field, L"500");
    screen.TypeKey(VK_UP);
    SetFocus(program_windows().main);
    EXPECT_EQ(size.GetValue(), fixed(100));
    EXPECT_EQ(field.GetText(), L"100.0");
    Type(field, L"5");
    screen.TypeKey(VK_ESCAPE);
    screen.RunUntilIdle();
    EXPECT_EQ(size.GetValue(), fixed(100));
    EXPECT_TRUE(DocumentHasKeys());
}

TEST_F(Elements, AFieldThatIsLeftAsItWasKeepsTheExactValue)
{
    DataSource<int32_t> size("test-size", fixed(12.3456));
    Show(R"(<masked-edit tool-tip="size" data-source="test-size" format="float" min="1" max="100"/>)");
    Click(Find<Object>(L"size"));
    SetFocus(program_windows().main);
    EXPECT_EQ(size.GetValue(), fixed(12.3456));
}

// Not all characters of a name can be typed into such a field.
TEST_F(Elements, AFieldThatIsLeftAsItWasKeepsEveryCharacter)
{
    DataSource<std::wstring> name("test-name", L"it's red.png");
    Show(R"(<masked-edit tool-tip="name" width="200" data-source="test-name" format="path"/>)");
    Click(Find<Object>(L"name"));
    SetFocus(program_windows().main);
    EXPECT_EQ(name.GetValue(), L"it's red.png");
}

TEST_F(Elements, AListThatDropsDownStoresTheEntryThatWasChosen)
{
    DataSource<int16_t> place("test-place", 3);
    DataSource<std::wstring> text("test-text", L"none of them");
    Show(R"(<combo tool-tip="place" items="a;b;-;c;d" data-source="test-place"/>
            <combo tool-tip="text" y="60" items="a;b;c" data-source="test-text"/>)");
    auto &list = Find<ComboBox>(L"place"), &other = Find<ComboBox>(L"text");
    EXPECT_EQ(list.GetSelectedText(), L"c");
    EXPECT_EQ(other.GetSelectedIndex(), -1);
    Click(other); // opening it chooses nothing
    screen.TypeKey(VK_ESCAPE);
    screen.RunUntilIdle();
    EXPECT_EQ(text.GetValue(), L"none of them");
    EXPECT_TRUE(DocumentHasKeys());
    Click(list);
    screen.TypeKey(VK_DOWN);
    screen.TypeKey(VK_RETURN);
    screen.RunUntilIdle();
    EXPECT_EQ(place.GetValue(), 4);
    EXPECT_TRUE(DocumentHasKeys());
}

TEST_F(Elements, AFilteredListTellsPlacesAmongAllItems)
{
    DataSource<int32_t> chosen("test-chosen", 2);
    DataSource<std::wstring> filter("test-filter", L"");
    Show(R"(<list tool-tip="list" items="Blue;-;Green;Red" selected="data-source: test-chosen;"
                  filter="data-source: test-filter;"/>)");
    auto& list = Find<ListBox>(L"list");
    EXPECT_EQ(list.GetSelection(), 2);
    filter.SetValue(L"re");
    EXPECT_EQ(SendMessage(list.GetInnerWindow(), LB_GETCOUNT, 0, 0), 2);
    EXPECT_EQ(chosen.GetValue(), 2);
    filter.SetValue(L"RED");
    EXPECT_EQ(chosen.GetValue(), 3);
}

TEST_F(Elements, ACancelledDialogGivesBackEveryBit)
{
    DataSource<float> share("test-float", 0.1F + 0.2F);
    DataSource<std::vector<std::wstring>> texts("test-texts", {L"a", L"b"});
    Show(R"(<label data-source="test-float" format="float"/> <list items="data-source: test-texts;"/>)");
    DialogValueSnapshot before(*palette);
    before.Take();
    share.SetValue(7);
    texts.SetValue({});
    before.Restore();
    EXPECT_EQ(share.GetValue(), 0.1F + 0.2F);
    EXPECT_THAT(texts.GetValue(), ElementsAre(L"a", L"b"));
}

// --- Pictures

struct Swatches : NativePicturePromiseKeeper {
    std::wstring GetDisplayName(const std::wstring& key) const override { return L"Swatch " + key; }
    std::shared_ptr<NativePicture> Produce(const std::wstring& key) override
    {
        NativeBitmap bitmap(32, 32);
        std::fill_n(bitmap.Row(0), 32 * 32, 0xFF000000 | uint32_t(key[0] * 0x123457));
        return std::make_shared<NativePicture>(std::move(bitmap));
    }
};

struct PictureLists : Elements {
    PictureLists()
    {
        const auto keeper = std::make_shared<Swatches>();
        std::vector<NativePicturePromise> all;
        for (const wchar_t key : std::wstring(L"abcdefghij"))
            all.emplace_back(std::wstring(1, key), keeper);
        swatches.SetValue(all);
    }

    std::wstring Order() const
    {
        std::wstring keys;
        for (const NativePicturePromise& entry : swatches.GetValue())
            keys += entry.GetKey();
        return keys;
    }

    DataSource<std::vector<NativePicturePromise>> swatches{"test-swatches", {}};
    DataSource<TNxStringUTF8> chosen{"test-key", TNxStringUTF8(L"a")};
    ClickCounter clicked{"test-swatch-click"};
};

TEST_F(PictureLists, StandInColumnsAndTellWhichOneWasClicked)
{
    Show(R"(<imagelist tool-tip="grid" width="200" height="160" numCols="4" content-source="test-swatches"
                       data-source="test-key" onClick="event-responder:test-swatch-click"/>)");
    auto& list = Find<ImageListControl>(L"grid");
    ASSERT_EQ(list.Buttons().size(), 10U);
    EXPECT_EQ(list.Buttons()[5]->GetBounds(), (Utility::Bounds{53, 53, 45, 45}));
    EXPECT_TRUE(list.Buttons()[0]->IsPushed());
    Click(*list.Buttons()[5]);
    EXPECT_EQ(clicked.value, L"f");
    EXPECT_EQ(chosen.GetValue(), TNxStringUTF8(L"f"));
    EXPECT_TRUE(!list.Buttons()[0]->IsPushed() && list.Buttons()[5]->IsPushed());
}

TEST_F(PictureLists, ScrollToTheChosenEntry)
{
    Show(R"(<imagelist tool-tip="strip" width="50" height="280" numCols="1" scrolling="top" numInView="4"
                       content-source="test-swatches" data-source="test-key"
                       onClick="event-responder:test-swatch-click"/>)");
    auto& list = Find<ImageListControl>(L"strip");
    EXPECT_EQ(list.FirstVisible(), 0);
    EXPECT_FALSE(list.UpButton()->IsEnabled());
    chosen.SetValue(TNxStringUTF8(L"j"));
    EXPECT_EQ(list.FirstVisible(), 6);
    EXPECT_FALSE(list.DownButton()->IsEnabled());
    Click(*list.UpButton());
    EXPECT_EQ(list.FirstVisible(), 5);
    EXPECT_TRUE(list.DownButton()->IsEnabled());
    const POINT arrow = MiddleOf(*list.DownButton());
    screen.Touch(1, arrow.x, arrow.y);
    screen.LiftFinger(1);
    screen.RunUntilIdle();
    EXPECT_EQ(list.FirstVisible(), 6);
    Click(*list.UpButton());
    EXPECT_FALSE(IsWindowVisible(list.Buttons()[0]->GetWindow()));
    EXPECT_TRUE(IsWindowVisible(list.Buttons()[5]->GetWindow()));
}

TEST_F(PictureLists, AreSortedByDragging)
{
    Show(R"(<imagelist tool-tip="grid" width="200" height="160" numCols="4" content-source="test-swatches"
                       data-source="test-key" onClick="event-responder:test-swatch-click" drag-drop="7"/>)");
    auto& list = Find<ImageListControl>(L"grid");
    screen.Drag(MiddleOf(*list.Buttons()[2]), MiddleOf(*list.Buttons()[5]), 8);
    screen.RunUntilIdle();
    EXPECT_EQ(Order(), L"abdefcghij");
    EXPECT_EQ(clicked.clicks, 0);
    EXPECT_EQ(list.Buttons().size(), 10U);
}

// From each place to each, also to the first and the last.
TEST_F(Elements, FavouriteBrushesAreSortedByDragging)
{
    BLTrackerBuddy& favourites = *get_tracker_buddy("favorites");
    const auto order = [&] {
        std::string labels;
        for (int i = 1; i <= int(favourites.Count()); ++i)
            labels += favourites.Item(i)->label;
        return labels;
    };
    Show(R"(<brush-mru tool-tip="brushes" width="48" height="290"/>)");
    auto& column = Find<Brush_MRU>(L"brushes");
    RECT place = {};
    GetWindowRect(column.GetInnerWindow(), &place);
    const auto place_of = [&](int favourite) { // the button for new ones stands below the last
        const int step = column.GetButtonSize() + 5;
        return POINT{(place.left + place.right) / 2, place.bottom - (5 - favourite) * step - step / 2};
    };
    for (int from = 1; from <= 4; ++from)
        for (int to = 1; to <= 4; ++to) {
            if (from == to)
                continue;
            while (favourites.Count())
                favourites.Remove(1);
            for (const char* const label : {"4", "3", "2", "1"}) {
                BLTrackerItem brush;
                brush.label = label;
                brush.variant.radius = float(*label);
                favourites.Insert(brush, 1);
            }
            std::string expected = "1234";
            const char dragged = expected[size_t(from - 1)];
            expected.erase(size_t(from - 1), 1).insert(size_t(to - 1), 1, dragged);
            screen.Advance(2000); // no double click
            screen.Drag(place_of(from), place_of(to), 8);
            screen.RunUntilIdle();
            EXPECT_EQ(order(), expected) << from << " to " << to;
        }
    while (favourites.Count())
        favourites.Remove(1);
}

TEST_F(PictureLists, FillTheirElement)
{
    const auto grid = SimpleImageListControl::FindGrid(400, 300, 12, 4);
    ASSERT_TRUE(grid);
    EXPECT_EQ(grid->rows, 3);
    EXPECT_FLOAT_EQ(grid->gap, 5);
    EXPECT_FLOAT_EQ(grid->cell, 280 / 3.0F);
    const auto automatic = SimpleImageListControl::FindGrid(100, 100, 10, 0);
    ASSERT_TRUE(automatic);
    EXPECT_EQ(automatic->rows, 4);
    EXPECT_EQ(automatic->columns, 3);
    EXPECT_FALSE(SimpleImageListControl::FindGrid(2, 2, 100, 0));
}

TEST_F(PictureLists, AFlyoutLooksLikeTheToolThatWasChosenInIt)
{
    DataSource<int16_t> tool("test-tool", 1);
    Show(R"(<flyout tool-tip="family" data-source="test-tool" hold-time="200">
              <button tool-tip="one" command-id="1" data-source="test-tool" behaviour="toggle" caption="1"
                      image-button-type="iconic" width="24" height="24"/>
              <button tool-tip="two" command-id="2" data-source="test-tool" behaviour="toggle" caption="2"
                      image-button-type="iconic" width="24" height="24"/>
            </flyout>)");
    auto& flyout = Find<Flyout>(L"family");
    EXPECT_EQ(flyout.GetClientRect().width, 60);
    EXPECT_EQ(flyout.GetClientRect().height, 30);
    ASSERT_TRUE(flyout.GetButton());
    EXPECT_EQ(flyout.GetButton()->GetToolTip(), L"one");
    EXPECT_FALSE(IsWindowVisible(flyout.GetWindow()));

    const POINT place = MiddleOf(*flyout.GetButton());
    screen.MoveMouse(place.x, place.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    screen.Advance(250);
    screen.RunUntilIdle();
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    ASSERT_TRUE(IsWindowVisible(flyout.GetWindow()));
    Click(*flyout.GetChildren()[1]);
    EXPECT_EQ(tool.GetValue(), 2);
    EXPECT_EQ(flyout.GetButton()->GetToolTip(), L"two");
    EXPECT_FALSE(IsWindowVisible(flyout.GetWindow()));
    EXPECT_TRUE(DocumentHasKeys());
}

} // namespace
