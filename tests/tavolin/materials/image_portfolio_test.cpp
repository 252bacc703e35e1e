#include "tavolin/materials/image_portfolio.h"

#include "platform/renderer/depth.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/portfolio_naming.h"
#include "tavolin/scripts/held_pictures.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <filesystem>
#include <unistd.h>

using ImagePortfolio = DocumentOnScreen;

TEST_F(ImagePortfolio, PlacesWhatItKeepsAroundAPoint)
{
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("portfolio-" + std::to_string(getpid()));
    ASSERT_TRUE(AttrLibrary::Create(path.wstring(), AttrLibrary::portfolio_type));
    ASSERT_TRUE(use_portfolio_library(path.wstring()));
    layer* const kept = AddLayer();
    kept->bounds = {100, 200, 120, 260};
    const uint32_t colour = 0x123456;
    kept->pixels->pb_put(100 - kept->origin_v, 200 - kept->origin_h, 1, &colour);
    ASSERT_TRUE(ensure_impasto_depth_database(kept));
    const uint32_t height = flat_depth + 40;
    kept->depth_plane->pb_put(100 - kept->origin_v, 200 - kept->origin_h, 1, &height);
    ASSERT_TRUE(store_in_image_portfolio(*kept, "Leaf"));
    EXPECT_EQ(library_item_names(*portfolio_library()), std::vector<std::string>{"Leaf"});

    EXPECT_FALSE(place_portfolio_item(*document, "Missing", {50, 50}));
    ASSERT_TRUE(place_portfolio_item(*document, "Leaf", {50, 130}));
    const auto* const placed = dynamic_cast<layer*>(document->current_layer);
    ASSERT_TRUE(placed && placed != kept);
    EXPECT_EQ(placed->bounds, (Rect{40, 100, 60, 160}));
    EXPECT_EQ(placed->pixels->GetPixel(40 - placed->origin_v, 100 - placed->origin_h), colour);
    undo_last(false);
    EXPECT_EQ(document->current_layer, kept);

    // Where the portfolio has another image of that name, a script brings its own.
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(place_portfolio_item(*document, "Leaf", {50, 130}));
    recorded->live = false;
    EXPECT_EQ(pictures_in_script(*session_reopen(*recorded)), "Leaf");
    const uint32_t other_colour = 0x654321, other_height = flat_depth;
    kept->depth_plane->pb_put(100 - kept->origin_v, 200 - kept->origin_h, 1, &other_height);
    kept->pixels->pb_put(100 - kept->origin_v, 200 - kept->origin_h, 1, &other_colour);
    ASSERT_TRUE(store_in_image_portfolio(*kept, "Leaf"));
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
        const auto* const played = dynamic_cast<layer*>(document->current_layer);
        ASSERT_TRUE(played);
        EXPECT_EQ(
            played->pixels->GetPixel(played->bounds.top - played->origin_v, played->bounds.left - played->origin_h),
            colour);
        ASSERT_TRUE(database_ref_is_valid(played->depth_plane));
        EXPECT_EQ(played->depth_plane->GetPixel(played->bounds.top - played->origin_v,
                                                played->bounds.left - played->origin_h),
                  height);
    }
    EXPECT_EQ(library_item_names(*portfolio_library()).size(), 2u);
    close_material_libraries();
    std::filesystem::remove(path);
}

TEST_F(ImagePortfolio, RecordingsBringTheGroupsThatTheyPlaced)
{
    Feature::Instance().Add("LayerGroups");
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("portfolio-" + std::to_string(getpid()));
    ASSERT_TRUE(AttrLibrary::Create(path.wstring(), AttrLibrary::portfolio_type));
    ASSERT_TRUE(use_portfolio_library(path.wstring()));
    const OwnedCruiser<cruiser_group> group(new_cruiser_group());
    for (const int16_t left : {100, 140}) {
        layer* const member = new_layer_for_rect(document, {50, left, 70, to_short(left + 20)}, 0x123456);
        put_layer(*member, top_of(*group));
    }
    update_group_bounds(*group);
    ASSERT_TRUE(store_in_image_portfolio(*group, "Two Leaves"));

    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    ASSERT_TRUE(place_portfolio_item(*document, "Two Leaves", {100, 200}));
    recorded->live = false;
    EXPECT_EQ(pictures_in_script(*session_reopen(*recorded)), "Two Leaves");
    const Rect bounds = document->current_layer->bounds;
    undo_last(false);
    ASSERT_TRUE(delete_item_by_name(*portfolio_library(), "Two Leaves"));

    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    auto* const played = dynamic_cast<cruiser_group*>(document->current_layer);
    ASSERT_TRUE(played);
    EXPECT_EQ(list_count(&played->members), 2);
    EXPECT_EQ(played->bounds, bounds);
    EXPECT_EQ(document->history.undo.size(), 1u);
    close_material_libraries();
    std::filesystem::remove(path);
}

struct NamedForPortfolio : DocumentTest, ShippedDialogs {
    ~NamedForPortfolio() override { set_current_document(nullptr); }
};

// Strokes leave layers as large as the picture.
TEST_F(NamedForPortfolio, GroupsAreAsLargeAsTheirPaint)
{
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("portfolio-" + std::to_string(getpid()));
    ASSERT_TRUE(AttrLibrary::Create(path.wstring(), AttrLibrary::portfolio_type));
    ASSERT_TRUE(use_portfolio_library(path.wstring()));
    auto* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    auto* const inner = new_cruiser_group();
    put_layer(*inner, top_of(*group));
    const Rect figures[] = {{10, 20, 30, 40}, {25, 50, 35, 80}, {}};
    for (const Rect& figure : figures) {
        layer* const member = add_layer(document->Whole(), clear);
        fill(*member, figure, 0x123456);
        put_layer(*member, top_of(is_empty_rect(figure) ? *group : *inner));
    }
    update_group_bounds(*group);
    group->name = L"Figures";
    group->selected = true;
    screen.TypeKey(VK_RETURN);
    ASSERT_TRUE(add_layer_to_portfolio(document.get(), group));
    EXPECT_EQ(inner->bounds, document->Whole()) << "as Undo brings it back";

    ASSERT_TRUE(place_portfolio_item(*document, "Figures", {200, 300}));
    EXPECT_EQ(document->current_layer->bounds, (Rect{188, 270, 213, 330}));
    close_material_libraries();
    std::filesystem::remove(path);
}
