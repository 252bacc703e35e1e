#include "tavolin/masks/channel_commands.h"
#include "tavolin/masks/layer_mask_commands.h"

#include "tavolin/colour/current_colours.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/masks/generated_masks.h"
#include "tavolin/masks/mask_commands.h"
#include "tavolin/selection/colour_select.h"
#include "tavolin/selection/content_selection.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"

namespace
{

class ChannelCommands : public DocumentTest
{
protected:
    ChannelCommands()
    {
        TNxStringUTF8 name;
        select_channel_item(document.get(),
                            new_channel_item(document.get(), nullptr, ChannelKind::Composite, name, nullptr));
    }
    ~ChannelCommands() override { set_current_document(nullptr); }

    void Select(const Rect& area) const { make_rectangle_selection(document.get(), area, SelectionMode::Replace); }
    int MaskAt(int h, int v) const { return int(document->pixels->GetPixel(v, h) >> 24); }
    int ChannelAt(int h, int v) const { return int(Channel().database->GetMaskPixel(v, h) >> 24); }
    mask_channel& Channel() const { return *static_cast<mask_channel*>(document->mask_channels.prev); }
    int Count() const { return list_count(&document->mask_channels); }
    channel_item* Item(int index = 1) const
    {
        return find_channel_item(*document, ChannelKind::DocumentChannel, index);
    }

    ShownPixels view{*document};
};

} // namespace

TEST_F(ChannelCommands, KeepSelectionsForLater)
{
    Select({10, 10, 50, 50});
    save_selection_to_channel(nullptr, L"Edges", document.get(), SelectionMode::Replace);
    ASSERT_EQ(Count(), 1);
    EXPECT_EQ(Item()->name, TNxStringUTF8("Edges"));
    deselect();
    EXPECT_FALSE(picture_has_selection(document.get()));

    load_selection_from_channel(document.get(), Item(), SelectionMode::Replace);
    EXPECT_TRUE(picture_has_selection(document.get()));
    EXPECT_EQ(MaskAt(20, 20), 0);
    EXPECT_EQ(MaskAt(60, 20), 255);

    Select({10, 40, 50, 90});
    load_selection_from_channel(document.get(), Item(), SelectionMode::Subtract);
    EXPECT_EQ(MaskAt(45, 20), 255);
    EXPECT_EQ(MaskAt(60, 20), 0);
    undo_last(false);
    EXPECT_EQ(MaskAt(45, 20), 0);
}

TEST_F(ChannelCommands, ChangeTheirDocumentAlsoBehindAnother)
{
    Select({10, 10, 50, 50});
    save_selection_to_channel(nullptr, {}, document.get(), SelectionMode::Replace);
    deselect();
    channel_item* const edited = Item();
    select_channel_item(document.get(), edited);
    layer* const above = add_layer({10, 10, 50, 50});
    set_current_layer(document.get(), above);

    const Owned<canvas> front(new_document(400, 600, "", white, false));
    set_current_document(front.get());
    refresh_channels_palette();
    const channel_item* const painted = front->current_channel_item;
    load_selection_from_channel(document.get(), edited, SelectionMode::Replace);
    EXPECT_EQ(front->current_channel_item, painted);
    EXPECT_EQ(document->current_channel_item, channel_item_at_row(document.get(), 0));
    EXPECT_TRUE(picture_has_selection(document.get()));
    create_layer_mask(*document);
    EXPECT_TRUE(above->layer_mask);
    new_alpha_channel(*document);
    EXPECT_EQ(Count(), 2);
    EXPECT_TRUE(list_is_empty(&front->mask_channels));
    set_current_document(document.get());
}

TEST_F(ChannelCommands, LoadLayerMasksAsTheyWereSaved)
{
    layer* const masked = add_layer({0, 0, 100, 100});
    set_current_layer(document.get(), masked);
    create_layer_mask(*document);
    Select({10, 10, 50, 50});
    channel_item* const item = find_channel_item(*document, ChannelKind::LayerMask, 1);
    ASSERT_TRUE(item);
    save_selection_to_channel(item, {}, document.get(), SelectionMode::Replace);
    deselect();
    load_layer_mask_as_selection(*document);
    EXPECT_EQ(MaskAt(20, 20), 0);
    EXPECT_EQ(MaskAt(60, 20), 255);
}

// Masks count what they show, and channels may count what they protect.
TEST_F(ChannelCommands, SelectWhatTheCopiedMaskShows)
{
    layer* const masked = add_layer({0, 0, 100, 100});
    set_current_layer(document.get(), masked);
    create_layer_mask(*document);
    Select({10, 10, 50, 50});
    // A change makes the items anew.
    const auto mask = [&] { return find_channel_item(*document, ChannelKind::LayerMask, 1); };
    save_selection_to_channel(mask(), {}, document.get(), SelectionMode::Replace);
    select_channel_item(document.get(), mask());
    copy_channel(*document, nullptr);
    load_selection_from_channel(document.get(), Item(), SelectionMode::Replace);
    EXPECT_EQ(MaskAt(20, 20), 0);
    EXPECT_EQ(MaskAt(60, 20), 255);

    ChannelAttributes protection = attributes_of(*Item());
    protection.view_masked = true;
    set_channel_attributes(*document, *Item(), protection);
    invert_current_mask();
    select_channel_item(document.get(), Item());
    copy_channel(*document, mask());
    load_layer_mask_as_selection(*document);
    EXPECT_EQ(MaskAt(20, 20), 0);
    EXPECT_EQ(MaskAt(60, 20), 255);
}

TEST_F(ChannelCommands, AreTakenBack)
{
    new_alpha_channel(*document);
    ASSERT_EQ(Count(), 1);
    EXPECT_EQ(document->current_channel_item, Item());
    clear_current_mask();
    EXPECT_EQ(ChannelAt(5, 5), 255);
    copy_channel(*document, nullptr);
    ASSERT_EQ(Count(), 2);
    EXPECT_EQ(ChannelAt(5, 5), 255);
    delete_channel(*document, Item());
    EXPECT_EQ(Count(), 1);
    undo_last(false);
    EXPECT_EQ(Count(), 2);
    undo_last(false);
    EXPECT_EQ(Count(), 1);
    undo_last(false);
    EXPECT_EQ(ChannelAt(5, 5), 0);
    undo_last(false);
    EXPECT_EQ(Count(), 0);
}

TEST_F(ChannelCommands, TurnStoredValuesRoundWithTheirMeaning)
{
    Select({10, 10, 50, 50});
    save_selection_to_channel(nullptr, {}, document.get(), SelectionMode::Replace);
    ChannelAttributes wanted = attributes_of(*Item());
    wanted.view_masked = true;
    wanted.name = L"Sky";
    set_channel_attributes(*document, *Item(), wanted);
    EXPECT_EQ(ChannelAt(20, 20), 0);
    EXPECT_EQ(ChannelAt(60, 60), 255);
    load_selection_from_channel(document.get(), Item(), SelectionMode::Replace);
    EXPECT_EQ(MaskAt(20, 20), 0);
    undo_last(false);
    undo_last(false);
    EXPECT_FALSE(Channel().view_masked);
    EXPECT_EQ(ChannelAt(20, 20), 255);
    EXPECT_FALSE(Item()->name == TNxStringUTF8("Sky"));
}

TEST_F(ChannelCommands, InvertOnlyWhatIsSelected)
{
    new_alpha_channel(*document);
    Select({10, 10, 50, 50});
    invert_current_mask();
    EXPECT_EQ(ChannelAt(20, 20), 255);
    EXPECT_EQ(ChannelAt(60, 60), 0);
    invert_current_mask();
    EXPECT_EQ(ChannelAt(20, 20), 0);
}

TEST_F(ChannelCommands, TakeTheTransparencyOfALayerFromAChannel)
{
    layer* const target = add_layer({20, 10, 60, 90});
    Select({0, 0, 40, 40});
    save_selection_to_channel(nullptr, {}, document.get(), SelectionMode::Replace);
    set_current_layer(document.get(), target);
    select_channel_item(document.get(), Item());
    copy_channel_to_layer(*document);
    const auto at = [&](int h, int v) { return target->pixels->GetPixel(v - target->origin_v, h - target->origin_h); };
    EXPECT_EQ(at(15, 25), 0xFFFF0000u);
    EXPECT_EQ(at(50, 50), 0x00FF0000u);
    undo_last(false);
    EXPECT_EQ(at(15, 25), 0x00FF0000u);
}

TEST_F(ChannelCommands, MakeMasksFromWhatPicturesLookLike)
{
    fill(*document, {0, 0, 400, 300}, 0x00102030);
    current_colors().main.rgb = 0x102030;
    generate_selection(*document, MaskSource::ColourDistance, false);
    EXPECT_EQ(MaskAt(100, 100), 0);
    EXPECT_EQ(MaskAt(400, 100), 255);
    EXPECT_TRUE(picture_has_selection(document.get()));
    deselect();

    generate_mask(*document, MaskSource::CloneDifference, true); // there is no clone source: by luminance
    ASSERT_EQ(Count(), 1);
    EXPECT_EQ(ChannelAt(400, 100), 0);
    EXPECT_EQ(ChannelAt(100, 100), 255 - (30 * 0x10 + 59 * 0x20 + 11 * 0x30) / 100);
    undo_last(false);
    EXPECT_EQ(Count(), 0);
}

TEST_F(ChannelCommands, SelectColoursNearAnother)
{
    fill(*document, {0, 0, 100, 100}, 0x00C02010);
    fill(*document, {0, 100, 100, 200}, 0x00C03010); // a little further round the circle of hues
    fill(*document, {0, 200, 100, 300}, 0x001020C0);
    ColourRange range;
    range.colour = 0xC02010;
    range.hue = {0x10000 / 10, 0};
    select_colour_range(*document, range, false);
    EXPECT_EQ(MaskAt(50, 50), 0);
    EXPECT_EQ(MaskAt(150, 50), 0);
    EXPECT_EQ(MaskAt(250, 50), 255);
    select_colour_range(*document, range, true);
    EXPECT_EQ(MaskAt(50, 50), 255);
    EXPECT_EQ(MaskAt(250, 50), 0);
    mask_colour_range(*document, range, false);
    EXPECT_EQ(ChannelAt(50, 50), 0);
    EXPECT_EQ(ChannelAt(250, 50), 255);
}

TEST_F(ChannelCommands, MaskTheColoursOfAWholeLayerWhateverIsSelected)
{
    layer* const strokes = add_layer({20, 10, 60, 90}, 0x00202020);
    fill(*strokes, {20, 50, 60, 90}, 0xFF202020); // clear, with the same colour left in it
    set_current_layer(document.get(), strokes);
    Select({200, 200, 250, 250});
    ColourRange range;
    range.colour = 0x202020;
    mask_colour_range(*document, range, false);
    EXPECT_EQ(ChannelAt(30, 40), 0);
    EXPECT_EQ(ChannelAt(70, 40), 255);
    EXPECT_EQ(ChannelAt(300, 100), 255) << "beside the paint";
    EXPECT_EQ(ChannelAt(220, 220), 255);
    EXPECT_FALSE(picture_has_selection(document.get()));
    undo_last(false);
    EXPECT_EQ(Count(), 0);
    EXPECT_TRUE(picture_has_selection(document.get()));
}

TEST_F(ChannelCommands, NeverSelectWhereALayerIsClear)
{
    layer* const target = add_layer({20, 10, 60, 90}, 0x00000000);
    set_current_layer(document.get(), target);
    fill(*target, {20, 10, 30, 90}, 0xFF000000);
    generate_selection(*document, MaskSource::Luminance, false);
    EXPECT_EQ(MaskAt(50, 25), 255);
    EXPECT_EQ(MaskAt(50, 50), 0);
    EXPECT_EQ(MaskAt(200, 200), 255);
}

TEST_F(ChannelCommands, AreKeptInScripts)
{
    session_init();
    constexpr const char* lines[] = {
        "save_selection mask_type 2 index 0 op 0 record_name_code 1 \"Edges\"",
        "load_selection mask_type 2 index 1 op 2",
        "select_mask mask_type 4 index 1",
        "copy_mask src_mask_type 2 index 1 dest_mask_type 2 index 0",
        "mask_attributes \"A\" mask_type 2 index 1 red 255 green 0 blue 0 opacity 16384 visibility 1 viewMasked 0 "
        "enabled 1",
        "generate_selection 4 inverted",
        "color_mask hf    0.20000 he    1.00000 sf    1.00000 se    0.50000 vf    1.00000 ve    1.00000 red 1 green 2 "
        "blue 3 inv 1",
        "paste left -20 top 30",
    };
    for (const char* const line : lines)
        EXPECT_EQ(text_of(*script_of(line)), std::string(line) + "\n");
}

TEST_F(ChannelCommands, ShowAMaskOnlyWhileItIsPainted)
{
    set_current_layer(document.get(), add_layer({20, 10, 60, 90}, 0x00000000));
    create_layer_mask(*document);
    set_channel_item_shown(document.get(), find_channel_item(*document, ChannelKind::LayerMask, 1), true);
    for (const ChannelKind painted : {ChannelKind::LayerMask, ChannelKind::Composite}) {
        view.invalid.clear();
        paint_channel_item(*document, find_channel_item(*document, painted, 1));
        EXPECT_FALSE(view.invalid.empty());
    }
    view.invalid.clear();
    set_current_layer(document.get(), nullptr);
    EXPECT_FALSE(view.invalid.empty());
}

TEST_F(ChannelCommands, ShowThePictureAgainWhenItIsPainted)
{
    set_current_layer(document.get(), add_layer({20, 10, 60, 90}, 0x00000000));
    create_layer_mask(*document);
    new_alpha_channel(*document);
    const auto picture = [this] { return channel_item_at_row(document.get(), 0); };
    for (const ChannelKind alone : {ChannelKind::DocumentChannel, ChannelKind::LayerMask}) {
        for (const bool in_channels : {false, true}) {
            select_channel_item(document.get(), picture());
            for (const ChannelKind kind : {ChannelKind::DocumentChannel, ChannelKind::LayerMask})
                set_channel_item_shown(document.get(), find_channel_item(*document, kind, 1), kind == alone);
            set_channel_item_shown(document.get(), picture(), false);
            ASSERT_FALSE(channel_item_is_shown(*document, *picture()));
            if (in_channels)
                click_channel_item(*document, picture(), false);
            else
                paint_channel_item(*document, picture());
            EXPECT_TRUE(channel_item_is_shown(*document, *picture())) << int(alone) << in_channels;
        }
    }
}

TEST_F(ChannelCommands, AreSeenWhileTheCanvasIsHidden)
{
    Select({10, 10, 50, 50});
    save_selection_to_channel(nullptr, {}, document.get(), SelectionMode::Replace);
    deselect();
    document->flags |= cruiser_flag::hidden;
    const auto shown = [this] {
        view.Show(0x10000);
        return std::pair(view.At(20, 20) & 0xFFFFFF, view.At(100, 20) & 0xFFFFFF);
    };
    set_channel_item_shown(document.get(), Item(), false);
    const auto nothing = shown();
    set_channel_item_shown(document.get(), Item(), true);
    EXPECT_EQ(shown().first, nothing.first);
    EXPECT_NE(shown().second, nothing.second);
    set_channel_item_shown(document.get(), channel_item_at_row(document.get(), 0), false);
    EXPECT_EQ(shown(), std::pair(white, 0u));
}

TEST_F(ChannelCommands, RecordThatAMaskIsPainted)
{
    session_init();
    set_current_layer(document.get(), add_layer({20, 10, 60, 90}, 0x00000000));
    create_layer_mask(*document);
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto recorded(*recording);
        paint_channel_item(*document, find_channel_item(*document, ChannelKind::LayerMask, 1));
    }
    session_finish(*recording);
    select_channel_item(document.get(), channel_item_at_row(document.get(), 0));
    const size_t steps = document->history.undo.size();

    play_script_now(session_reopen(*recording), PlaybackMode::Script);
    EXPECT_EQ(document->current_channel_item, find_channel_item(*document, ChannelKind::LayerMask, 1));
    EXPECT_FALSE(document->current_layer->layer_mask->shown);
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(ChannelCommands, RecordThatAMaskIsSwitchedOff)
{
    session_init();
    set_current_layer(document.get(), add_layer({20, 10, 60, 90}, 0x00000000));
    create_layer_mask(*document);
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto recorded(*recording);
        toggle_layer_mask_enabled(*document);
    }
    session_finish(*recording);
    const layer_mask_channel& mask = *document->current_layer->layer_mask;
    EXPECT_FALSE(mask.mask_enabled);
    toggle_layer_mask_enabled(*document);
    play_script_now(session_reopen(*recording), PlaybackMode::Script);
    EXPECT_FALSE(mask.mask_enabled);
}

TEST_F(ChannelCommands, RecordWhatALayerSelects)
{
    session_init();
    layer* const covering = add_layer({20, 10, 60, 90}, 0x00000000);
    auto* const group = new_cruiser_group(); // has no pixels of its own
    put_layer(*group, top_of(*document));
    new_alpha_channel(*document);
    for (cruiser* const chosen : {static_cast<cruiser*>(covering), static_cast<cruiser*>(group)}) {
        if (chosen == group) {
            put_layer(*covering, top_of(*group));
            update_group_bounds(*group);
        }
        select_layer(document.get(), chosen);
        const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recording->live = true;
        select_layer_content_command();
        recording->live = false;
        session_finish(*recording);
        EXPECT_EQ(MaskAt(50, 40), 0);
        deselect();

        play_script_now(session_reopen(*recording), PlaybackMode::Script);
        EXPECT_EQ(MaskAt(50, 40), 0);
        EXPECT_EQ(MaskAt(50, 70), 255);
        EXPECT_EQ(document->current_channel_item, Item()) << "the channel stays the one to paint on";
        deselect();
    }
}
