#include "bristlon/host/canvas_reach.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/effects/pattern_shift.h"
#include "tavolin/layers/drop_shadow.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/document/wet_area.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <functional>

namespace
{

// A document that stands for an endless cloth, whose columns are shifted.
struct PatternRolls : DocumentTest {
    PatternRolls()
    {
        session_init();
        document->wrap_on = true;
        document->wrap_kind = WrapKind::ShiftedColumns;
        document->wrap_shift = 130;
        fill(*document, {370, 20, 400, 90}, 0x2080C0);
    }

    using Look = std::vector<uint32_t>;
    Look Seen()
    {
        Look look(size_t(document->width) * size_t(document->height));
        for (int v = 0; v < document->height; ++v)
            composite_row(document.get(), v, 0, document->width, &look[Place(0, v)]);
        for (uint32_t& pixel : look)
            pixel &= 0xFFFFFF;
        return look;
    }
    size_t Place(int h, int v) const { return size_t(v) * size_t(document->width) + size_t(h); }

    void ExpectMoved(const Look& before, int dh, int dv)
    {
        const Look now = Seen();
        int different = 0;
        for (int v = 0; v < document->height; ++v)
            for (int h = 0; h < document->width; ++h) {
                const Point from = bristlon::place_in_pattern(*document, h - dh, v - dv);
                different += now[Place(h, v)] != before[Place(from.h, from.v)];
            }
        EXPECT_EQ(different, 0) << dh << ' ' << dv;
    }

    // Half of the tile is hardly seen.
    void Mask(layer& object)
    {
        ASSERT_TRUE(create_layer_mask_covering(&object, document->bounds, 255));
        const std::vector<uint8_t> hidden(300, 60);
        const Rect covered = mask_channel_get_bounds(*object.layer_mask);
        for (int v = 0; v < document->height; ++v)
            object.layer_mask->database->pb_put_mask_packed(v - covered.top, 300 - covered.left, int(hidden.size()),
                                                            hidden.data());
        object.layer_mask->mask_enabled = true;
    }

    cruiser_group& AddGroup()
    {
        cruiser_group* const group = new_cruiser_group();
        put_layer(*group, top_of(*document));
        put_layer(*add_layer({100, 480, 260, 600}, 0x00A0A020), top_of(*group));
        put_layer(*add_layer({240, 420, 400, 560}, 0x0020A0A0), top_of(*group));
        update_group_bounds(*group);
        return *group;
    }

    ShownPixels view{*document};
};

} // namespace

TEST_F(PatternRolls, TakeAllLayersWithTheHand)
{
    layer* const masked = add_layer({350, 250, 400, 600});
    Mask(*masked);
    masked->flags |= cruiser_flag::locked;
    AddGroup();
    layer* const holder = add_layer({0, 0, 90, 130}, 0x00806020);
    select_layer(document.get(), holder);
    make_rectangle_selection(document.get(), {0, 0, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(float_selection_to_layer(document.get(), holder, {}));
    wet_area(*add_layer({200, 0, 260, 70}), {210, 0, 250, 70});
    new_shape_from_rect(*document, {20, 30, 90, 200}, ShapeKind::Oval);
    const Look before = Seen();

    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    {
        PatternShift hand(*document);
        hand.MoveBy(-100, 60);
        hand.MoveBy(-200, 55);
    }
    recorded->live = false;
    ExpectMoved(before, -300, 115);
    const Look after = Seen();
    undo_last(false);
    EXPECT_EQ(Seen(), before);
    redo_last();
    EXPECT_EQ(Seen(), after);
    undo_last(false);
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(Seen(), after);
    undo_last(false);
    play_text("shift_pattern dx -300 dy 115\n"); // as older scripts have it
    EXPECT_EQ(masked->bounds, Rect(350, 250, 400, 600));
}

TEST_F(PatternRolls, LeaveMovedPaintWhole)
{
    fill(*document, document->Whole(), white);
    const auto move = [this](cruiser& moved) {
        select_layer(document.get(), &moved);
        const Look before = Seen();
        move_selected_layers(*document, 170, 140);
        ExpectMoved(before, 170, 140);
        for (int i = 0; i < 4; ++i) // while an arrow key is held
            move_selected_layers(*document, -90, 0, true);
        ExpectMoved(before, -190, 140);
        const Look after = Seen();
        undo_last(false);
        EXPECT_EQ(Seen(), before);
        redo_last();
        EXPECT_EQ(Seen(), after);
        undo_last(false);
        play_text("float_move_delta x 170 y 0\n"); // as older scripts have it
        EXPECT_EQ(Seen()[Place(10, 250)], white);
        undo_last(false);
    };
    layer* const painted = add_layer({100, 450, 160, 600});
    Mask(*painted);
    move(*painted);
    painted->flags |= cruiser_flag::hidden;
    move(AddGroup());
}

// As the same paint does in the middle of the tile.
TEST_F(PatternRolls, BringInWhatIsTurnedOrScaledOverAnEdge)
{
    fill(*document, document->Whole(), white);
    layer* const painted = add_layer({150, 250, 190, 350});
    select_layer(document.get(), painted);
    const std::function<void()> commands[] = {[] { rotate_selected_layers(90); },
                                              [] { scale_selected_layers(150, 300); }};
    for (const auto& command : commands) {
        command();
        const Look in_the_middle = Seen();
        undo_last(false);
        move_selected_layers(*document, -240, -140); // into the corner
        const Look before = Seen();
        const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        command();
        recorded->live = false;
        ExpectMoved(in_the_middle, -240, -140);
        const Look after = Seen();
        undo_last(false);
        EXPECT_EQ(Seen(), before);
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        EXPECT_EQ(Seen(), after);
        undo_last(false);
        EXPECT_EQ(Seen(), before);
        undo_last(false);
    }
}

TEST_F(PatternRolls, LetShadowsFallOverTheEdges)
{
    const DropShadow shadow = {.across = 200, .down = -170, .softness = 30};
    for (const WrapKind kind : {WrapKind::Plain, WrapKind::ShiftedRows, WrapKind::ShiftedColumns}) {
        document->wrap_kind = kind;
        fill(*document, document->Whole(), white);
        layer* const painted = add_layer({180, 200, 220, 300});
        select_layer(document.get(), painted);
        const DropShadow near_by = {.across = 20, .down = 10, .softness = 30};
        ASSERT_TRUE(add_drop_shadow(*document, near_by));
        painted->flags |= cruiser_flag::hidden;
        const Look in_the_middle = Seen();
        painted->flags &= ~cruiser_flag::hidden;
        undo_last(false);
        select_layer(document.get(), painted);
        ASSERT_TRUE(add_drop_shadow(*document, shadow));
        painted->flags |= cruiser_flag::hidden;
        ExpectMoved(in_the_middle, shadow.across - near_by.across, shadow.down - near_by.down);
        undo_last(false);
    }
}

// It would dry there as a rim.
TEST_F(PatternRolls, LeaveWatercolorFlowingOverTheEdges)
{
    document->wrap_kind = WrapKind::Plain;
    document->wrap_shift = 0;
    auto* const painted = static_cast<water_color_layer*>(new_water_color_layer(document.get(), nullptr));
    put_layer(*painted, top_of(*document));
    const auto water_at = [&](int h, int v) {
        return painted->Water()->GetPixel(v - painted->origin_v, h - painted->origin_h);
    };
    constexpr uint32_t wet = 0x3F800000; // 1, as a float
    for (int v = 100; v < 120; ++v)
        painted->Water()->pb_put(v - painted->origin_v, 300 - painted->origin_h, 1, &wet);
    PatternShift(*document).MoveBy(290, 0);
    EXPECT_EQ(water_at(590, 110), wet);
    EXPECT_EQ(water_at(-10, 110), wet);
}

// Its edges would be cut off for good.
TEST_F(PatternRolls, LeaveAPictureWholeThatIsLargerThanTheTile)
{
    layer* const pasted = add_layer({-100, -100, 500, 700}, clear_pixel);
    fill(*pasted, {-90, -90, -80, -80}, 0x00FFFF00);
    select_layer(document.get(), pasted);
    move_selected_layers(*document, 200, 200);
    EXPECT_EQ(Seen()[Place(115, 115)], 0xFFFF00u);
}
