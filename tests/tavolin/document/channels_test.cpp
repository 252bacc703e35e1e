#include "tavolin/document/channels.h"
#include "tavolin/masks/layer_mask_commands.h"

#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/masks/mask_transfer.h"

#include <numbers>

namespace
{

struct Channels : DocumentTest {
    std::string listed() const
    {
        std::string kinds;
        for (const channel_item& item : list_members<channel_item>(document->channel_items))
            kinds += char('0' + int(item.kind));
        return kinds;
    }

    layer* masked_layer(const Rect& area)
    {
        layer* made = add_layer(area);
        create_layer_mask_covering(made, document->bounds, 255);
        document->current_layer = made;
        return made;
    }
};

TEST_F(Channels, AreListedAsCompositeMaskLayerAndDocument)
{
    layer* current = masked_layer({0, 0, 50, 50});
    new_mask_channel(document.get(), current, "a");
    new_mask_channel(document.get(), current, "b");
    for (int i = 0; i < 3; ++i)
        new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    EXPECT_EQ(listed(), "0433222");
    EXPECT_EQ(find_channel_item(*document, ChannelKind::DocumentChannel, 0)->kind, ChannelKind::Composite);
    EXPECT_EQ(find_channel_item(*document, ChannelKind::Composite, 0), nullptr);
    EXPECT_EQ(find_channel_item(*document, ChannelKind::DocumentChannel, 4), nullptr);
    EXPECT_EQ(channel_item_index(*document, *find_channel_item(*document, ChannelKind::DocumentChannel, 2)), 2);
}

TEST_F(Channels, AreForgottenByTheLastStrokeWhenTheyGo)
{
    new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    stroke_state().edit_channel = find_channel_item(*document, ChannelKind::DocumentChannel, 1);
    ASSERT_TRUE(stroke_state().edit_channel);
    refresh_channels_palette();
    EXPECT_EQ(stroke_state().edit_channel, nullptr);
}

TEST_F(Channels, ThereAreAtMostThirtyTwoInAPicture)
{
    for (int i = 0; i < 32; ++i)
        EXPECT_NE(new_mask_channel(document.get(), document.get(), ""), nullptr);
    EXPECT_EQ(new_mask_channel(document.get(), document.get(), ""), nullptr);
}

TEST_F(Channels, NamesCountOnAfterAChannelIsGone)
{
    new_mask_channel(document.get(), document.get(), "");
    remove_mask_channel(document.get(), new_mask_channel(document.get(), document.get(), ""));
    const std::string third = new_mask_channel(document.get(), document.get(), "")->name;
    EXPECT_EQ(third.back(), '3');
}

TEST_F(Channels, OneShownChannelMayStandAloneTwoLieOverThePicture)
{
    new_mask_channel(document.get(), document.get(), "");
    new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    channel_item* composite = channel_item_at_row(document.get(), 0);
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 1), true);
    EXPECT_TRUE(document->channels_overlay);
    set_channel_item_shown(document.get(), composite, false);
    EXPECT_TRUE(document->composite_hidden && !document->channels_overlay);
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 2), true);
    EXPECT_TRUE(!document->composite_hidden && document->channels_overlay);
}

TEST_F(Channels, AreShownInTheirOwnDocument)
{
    new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    const Owned<canvas> front(new_document(40, 60, "", 0xFFFFFF, false));
    set_current_document(front.get());
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 1), true);
    EXPECT_TRUE(document->channels_shown);
    set_current_document(document.get());
}

TEST_F(Channels, RemovingTheLastItemMakesTheOneBeforeCurrent)
{
    new_mask_channel(document.get(), document.get(), "");
    refresh_channels_palette();
    select_channel_item(document.get(), channel_item_at_row(document.get(), 1));
    remove_channel_item(document.get(), channel_item_at_row(document.get(), 1));
    EXPECT_EQ(document->current_channel_item, channel_item_at_row(document.get(), 0));
}

TEST_F(Channels, StayWithTheirLayersPixels)
{
    layer* owner = add_layer({20, 20, 120, 120});
    mask_channel* channel = new_mask_channel(document.get(), owner, "");
    const uint8_t value = 77;
    channel->database->pb_put_mask_packed(30 - owner->origin_v, 40 - owner->origin_h, 1, &value);
    offset_layer(document.get(), owner, 100, 200);
    EXPECT_LT(owner->origin_v, 0); // the databases have grown upwards
    EXPECT_EQ(channel->database->GetMaskPixel(230 - owner->origin_v, 140 - owner->origin_h) >> 24, value);
}

struct Transfer {
    SelectionMode operation;
    bool view_masked;
    uint8_t channel, selection, result;
};

TEST_F(Channels, TakeOverTheSelection)
{
    mask_channel* channel = new_mask_channel(document.get(), document.get(), "");
    for (const Transfer& t :
         {Transfer{SelectionMode::Replace, true, 9, 0, 0}, Transfer{SelectionMode::Replace, false, 9, 0, 255},
          Transfer{SelectionMode::Add, true, 200, 100, 45}, Transfer{SelectionMode::Add, true, 100, 100, 0},
          Transfer{SelectionMode::Add, false, 100, 100, 155}, Transfer{SelectionMode::Intersect, true, 255, 17, 255}}) {
        channel->view_masked = t.view_masked;
        const uint32_t selected = t.selection << 24;
        document->pixels->pb_put_alpha(5, 7, 1, &selected);
        channel->database->pb_put_mask_packed(5, 7, 1, &t.channel);
        ASSERT_TRUE(mask_to_channel(*document, *channel, {0, 0, 400, 600}, t.operation));
        EXPECT_EQ(channel->database->GetMaskPixel(5, 7) >> 24, t.result) << int(t.operation) << t.view_masked;
    }
}

struct LayerMasks : Channels {
    uint8_t value_at(const layer& owner, int h, int v) const
    {
        uint8_t value = 0;
        read_layer_mask_block(*owner.layer_mask, {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + 1)}, &value);
        return value;
    }
    void set_value(const layer& owner, int h, int v, uint8_t value) const
    {
        const Rect covered = mask_channel_get_bounds(*owner.layer_mask);
        owner.layer_mask->database->pb_put_mask_packed(v - covered.top, h - covered.left, 1, &value);
    }
};

TEST_F(LayerMasks, CoverTheLayerAndTheDocument)
{
    const layer* owner = masked_layer({-50, -50, 50, 50});
    EXPECT_EQ(mask_channel_get_bounds(*owner->layer_mask), (Rect{-50, -50, 400, 600}));
    EXPECT_EQ(owner->layer_mask->mask_area, (Rect{0, 0, 450, 650}));
}

TEST_F(LayerMasks, FollowAMovedLayerAndKeepCoveringTheDocument)
{
    layer* owner = masked_layer({20, 20, 120, 120});
    set_value(*owner, 30, 40, 77);
    owner->bounds = {320, 120, 420, 220};
    ASSERT_TRUE(sync_layer_mask_geometry(owner, document->bounds, false));
    EXPECT_EQ(value_at(*owner, 130, 340), 77);
    EXPECT_EQ(value_at(*owner, 30, 40), 255);
    const Rect covered = mask_channel_get_bounds(*owner->layer_mask);
    EXPECT_TRUE(covered.top <= 0 && covered.left <= 0 && covered.bottom >= 400 && covered.right >= 600);
}

TEST_F(LayerMasks, FollowALayerFarAwayAndStayAsLargeAsTheirPaint)
{
    layer* owner = masked_layer({20, 20, 120, 120});
    set_value(*owner, 30, 40, 77);
    set_value(*owner, 599, 399, 78);
    for (const int dh : {17000, -34000}) {
        offset_layer(document.get(), owner, dh, 0);
        EXPECT_EQ(value_at(*owner, owner->bounds.left + 10, 40), 77) << dh;
        EXPECT_EQ(value_at(*owner, 30, 40), 255);
    }
    offset_layer(document.get(), owner, 17000, 0);
    EXPECT_EQ(value_at(*owner, 30, 40), 77);
    EXPECT_EQ(value_at(*owner, 599, 399), 78);
    EXPECT_EQ(mask_channel_get_bounds(*owner->layer_mask), document->bounds);
}

TEST_F(LayerMasks, FollowALayerThatReachesFurtherThanItsPaint)
{
    layer* owner = masked_layer({20, 20, 120, 120});
    owner->bounds = document->bounds; // as of one that was empty
    set_value(*owner, 40, 30, 77);
    offset_layer(document.get(), owner, 253, 7);
    ASSERT_EQ(owner->bounds.right, 853);
    EXPECT_EQ(value_at(*owner, 293, 37), 77);
    offset_layer(document.get(), owner, -253, -7);
    EXPECT_EQ(value_at(*owner, 40, 30), 77);
}

TEST_F(LayerMasks, KeepTheirValuesWhenTheLayerGrows)
{
    layer* owner = masked_layer({20, 20, 120, 120});
    set_value(*owner, 30, 40, 77);
    owner->bounds = {-300, -500, 900, 1200};
    ASSERT_TRUE(sync_layer_mask_geometry(owner, document->bounds, false));
    EXPECT_EQ(value_at(*owner, 30, 40), 77);
    EXPECT_EQ(value_at(*owner, -400, -200), 255);
}

TEST_F(LayerMasks, ScaleTheOpacityWhenTheyAreApplied)
{
    layer* owner = masked_layer({0, 0, 4, 4});
    set_value(*owner, 1, 1, 0);
    ASSERT_TRUE(apply_layer_mask_pixels(owner));
    EXPECT_EQ(owner->pixels->GetPixel(owner->content_v, owner->content_h) >> 24, 0u);
    EXPECT_EQ(owner->pixels->GetPixel(owner->content_v + 1, owner->content_h + 1) >> 24, 255u);
}

TEST_F(LayerMasks, TakeUpTheTransparencyOfALayer)
{
    layer* owner = add_layer({0, 0, 4, 4}, 0x40112233);
    ASSERT_TRUE(layer_mask_from_transparency(owner, owner, document->bounds, true));
    EXPECT_EQ(value_at(*owner, 2, 2), 0xBF);
    EXPECT_EQ(value_at(*owner, 5, 5), 0);
    EXPECT_EQ(owner->pixels->GetPixel(owner->content_v, owner->content_h), 0x00112233u);
}

TEST_F(LayerMasks, TurnWithTheirLayer)
{
    layer* owner = masked_layer({0, 0, 400, 600});
    layer_mask_channel& mask = *owner->layer_mask;
    set_value(*owner, 10, 20, 77);
    flip_layer_mask_horizontal(mask, 300);
    EXPECT_EQ(value_at(*owner, 589, 20), 77);
    flip_layer_mask_vertical(mask, 200);
    EXPECT_EQ(value_at(*owner, 589, 379), 77);
    flip_layer_mask_horizontal(mask, 500);
    EXPECT_EQ(value_at(*owner, 410, 379), 77);

    Rect area = mask_channel_get_bounds(mask);
    const int height = area.bottom - area.top, width = area.right - area.left;
    rotate_layer_mask(mask, std::numbers::pi, area, 3);
    EXPECT_GE(mask.database->GetXTiles() * tile_mask_width, width + 1);
    EXPECT_EQ(mask.database->GetMaskPixel(height, 0) >> 24, 3u);
}

} // namespace
