#include "tavolin/palettes/layers_palette.h"

#include "platform/drawing/theme.h"
#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

// Beside a document with two layers. The list begins 50 pixels below the palette's top; a row is 38 high.
struct LayersOnScreen : DocumentOnScreen {
    LayersOnScreen()
    {
        lower = AddLayer();
        upper = AddLayer();
        palette = std::make_unique<LayersPalette>();
        palette->SetBounds({left, 0, left + 240, 400});
        palette->Show(true);
        HandleEvents();
    }

    void HandleEvents()
    {
        EventRecord event;
        while (GetNextEvent(everyEvent, &event))
            MainDispatcher::Instance().DispatchEvent(event, nullptr);
    }

    static POINT InRow(int row, int x) { return {left + x, 50 + row * 38 + 19}; }

    void ClickRow(int row, int x)
    {
        const POINT place = InRow(row, x);
        screen.Click(place.x, place.y);
        HandleEvents();
    }

    cruiser* RowItem(int row) { return listed_layers(*document)[size_t(row)].item; }

    static constexpr int left = 700, eye = 18, name = 120;
    layer* lower;
    layer* upper;
    std::unique_ptr<LayersPalette> palette;
};

} // namespace

TEST_F(LayersOnScreen, AreChosenByTheirRows)
{
    ClickRow(1, name);
    EXPECT_EQ(document->current_layer, lower);
    ClickRow(2, name);
    EXPECT_EQ(document->current_layer, nullptr) << "the document itself";
    EXPECT_FALSE(lower->selected);
}

TEST_F(LayersOnScreen, AreLeftBySelectingOneOfThem)
{
    ClickRow(0, name);
    upper->selected = lower->selected = true;
    ClickRow(0, name);
    EXPECT_TRUE(upper->selected);
    EXPECT_FALSE(lower->selected);
}

TEST_F(LayersOnScreen, HideByTheirEyes)
{
    ClickRow(0, eye);
    EXPECT_TRUE(upper->IsHidden());
    EXPECT_FALSE(lower->IsHidden());
    ClickRow(0, eye);
    EXPECT_FALSE(upper->IsHidden());
    screen.Drag(InRow(0, eye), InRow(1, eye));
    HandleEvents();
    EXPECT_TRUE(upper->IsHidden() && lower->IsHidden()) << "drawn over both";
}

TEST_F(LayersOnScreen, LockByTheLockOfTheChosenOne)
{
    const int lock = 240 - 8 - theme::scroll_bar_width - 10;
    const auto press_lock = [&](int row) {
        const POINT place = InRow(row, lock);
        screen.Click(place.x, place.y + 10);
        HandleEvents();
    };
    ClickRow(0, name);
    press_lock(1);
    EXPECT_FALSE(lower->flags & cruiser_flag::locked) << "only chooses it";
    press_lock(1);
    EXPECT_TRUE(lower->flags & cruiser_flag::locked);
    ClickRow(0, name);
    press_lock(1);
    EXPECT_FALSE(lower->flags & cruiser_flag::locked);
    EXPECT_EQ(document->current_layer, upper);
}

TEST_F(LayersOnScreen, HideAndLockOnceWhenAPensTipBounces)
{
    const auto tap = [&](POINT place) {
        screen.Advance(1000);
        for (const bool down : {true, false, true, false}) {
            screen.Pen({.x = double(place.x), .y = double(place.y), .device = PenDevice::Pen, .down = down});
            screen.Advance(20);
        }
        HandleEvents();
    };
    ClickRow(0, name);
    tap(InRow(0, eye));
    EXPECT_TRUE(upper->IsHidden());
    tap({left + 240 - 8 - theme::scroll_bar_width - 10, InRow(0, 0).y + 10});
    EXPECT_TRUE(upper->flags & cruiser_flag::locked);
}

TEST_F(LayersOnScreen, AreNotLeftCurrentInAFolderThatCloses)
{
    cruiser_group* const group = new_cruiser_group();
    group->open = true;
    put_layer(*group, top_of(*document));
    put_layer(*upper, top_of(*group));
    ClickRow(1, name);
    ASSERT_EQ(document->current_layer, upper);
    constexpr int folder = 56;
    ClickRow(0, folder);
    EXPECT_FALSE(group->open);
    EXPECT_EQ(document->current_layer, group);
    EXPECT_FALSE(upper->selected);

    set_layer_thumbnail_setting(ThumbnailSetting::None);
    screen.Click(left + 47, 50 + 12);
    HandleEvents();
    set_layer_thumbnail_setting(ThumbnailSetting::Small);
    EXPECT_TRUE(group->open) << "also where there are no thumbnails";
}

TEST_F(LayersOnScreen, StayWhereTheyAreWhenTheyAreChosen)
{
    constexpr int first = 3, cut_off = 8; // the last row that is seen, and little of it
    for (int i = 0; i < 20; ++i)
        AddLayer();
    HandleEvents();
    document->first_visible_layer_row = first;
    RedrawObjects(objects::layer_list, true);
    HandleEvents();
    ASSERT_EQ(document->first_visible_layer_row, first);
    screen.Click(left + name, 50 + cut_off * 38 + 3);
    HandleEvents();
    EXPECT_EQ(document->current_layer, RowItem(first + cut_off));
    EXPECT_EQ(document->first_visible_layer_row, first) << "or a second click would meet the next row";

    screen.PressKey(VK_SHIFT);
    ClickRow(cut_off - 1, name);
    const std::vector<cruiser*> chosen = selected_layer_rows(*document);
    EXPECT_EQ(chosen.size(), 2u);
    document->first_visible_layer_row = 100;
    RedrawObjects(objects::layer_list, true);
    HandleEvents();
    ClickRow(22 - document->first_visible_layer_row, name); // the document itself
    screen.ReleaseKey(VK_SHIFT);
    HandleEvents();
    EXPECT_EQ(selected_layer_rows(*document), chosen);

    const int last = document->first_visible_layer_row;
    const OwnedCruiser<canvas> other(new_document(100, 100, "", 0xFFFFFF, false));
    for (canvas* const shown : {other.get(), document}) {
        set_current_document(shown);
        RedrawObjects(objects::layer_list, true);
        HandleEvents();
    }
    EXPECT_EQ(document->first_visible_layer_row, last) << "after another document";
}

TEST_F(LayersOnScreen, ChangePlacesWhenDragged)
{
    ASSERT_EQ(RowItem(0), upper);
    screen.Drag(InRow(0, name), InRow(2, name), 6);
    HandleEvents();
    EXPECT_EQ(RowItem(1), upper);
    EXPECT_EQ(RowItem(0), lower);
}

TEST_F(LayersOnScreen, StayInTheirGroupsWhenClicksSlip)
{
    cruiser_group* const group = new_cruiser_group();
    group->open = true;
    put_layer(*group, top_of(*document));
    put_layer(*upper, top_of(*group));
    HandleEvents();
    const POINT middle = InRow(1, name), edge = {middle.x, middle.y + 17}, next = InRow(2, name);
    screen.Drag({middle.x, middle.y + 8}, {middle.x, middle.y + 15});
    HandleEvents();
    EXPECT_EQ(upper->holder, group);
    screen.Drag(edge, {edge.x, edge.y + 4});
    HandleEvents();
    EXPECT_EQ(upper->holder, group);
    screen.MoveMouse(middle.x, middle.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(next.x, next.y);
    screen.MoveMouse(edge.x, edge.y);
    screen.ReleaseButton(VK_LBUTTON);
    HandleEvents();
    EXPECT_EQ(upper->holder, group) << "brought back";
    screen.Drag(middle, {next.x, next.y - 8});
    HandleEvents();
    EXPECT_EQ(upper->holder, document) << "dragged out";

    const POINT eye_edge = {left + eye, 50 + 38 - 2};
    screen.Drag(eye_edge, {eye_edge.x, eye_edge.y + 4});
    HandleEvents();
    EXPECT_TRUE(group->IsHidden());
    EXPECT_FALSE(upper->IsHidden());
}

TEST_F(LayersOnScreen, AreCopiedAsATransformLeavesThem)
{
    ClickRow(0, name);
    fill_picture_rect(upper,
                      {int16_t(100 - upper->origin_v), int16_t(100 - upper->origin_h), int16_t(150 - upper->origin_v),
                       int16_t(200 - upper->origin_h)},
                      0x00FF0000, true, false);
    new_tool(ToolKind::Transform);
    screen.RunUntilIdle();
    Drag({110, 110}, {110, 210});
    screen.Click(left + 56, 381); // duplicates; silenced questions answer yes
    HandleEvents();
    ASSERT_EQ(listed_layers(*document).size(), 3u);
    for (const int row : {0, 1}) {
        auto& shown = static_cast<layer&>(*RowItem(row));
        EXPECT_EQ(shown.pixels->GetPixel(120 - shown.origin_v, 250 - shown.origin_h), 0x00FF0000u);
    }
    new_tool(ToolKind::Brush);
}
