#include <gtest/gtest.h>

#include "tavolin/materials/library_items.h"

#include "bristlon/wet/digital_wet.h"
#include "platform/renderer/depth.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/wet/impasto.h"
#include "tests/tavolin/document/document_fixture.h"

#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

struct LibraryItems : DocumentTest {
    std::shared_ptr<AttrLibrary> Make(OSType type)
    {
        path = fs::temp_directory_path() / ("items-" + std::to_string(getpid()));
        EXPECT_TRUE(AttrLibrary::Create(path.wstring(), type));
        return AttrLibrary::Open(path.wstring());
    }
    ~LibraryItems() override { fs::remove(path); }

    static uint32_t PixelAt(const picture& object, int h, int v) // in the document
    {
        return object.pixels->GetPixel(v - object.origin_v, h - object.origin_h);
    }

    fs::path path;
};

} // namespace

TEST_F(LibraryItems, BringLayersBackWithTheirPixelsAndAttributes)
{
    layer* const saved = add_layer({10, 20, 171, 260}, 0x00336699); // 161 by 240: two by two tiles
    fill(*saved, {170, 259, 171, 260}, 0x80112233);
    saved->opacity = 0x8000;
    saved->composite_method = 3;

    const auto library = Make(AttrLibrary::portfolio_type);
    ASSERT_TRUE(save_library_item(*library, *saved, "Leaf"));
    ASSERT_TRUE(save_library_item(*library, *saved, "Leaf"));
    EXPECT_EQ(library_item_names(*library), std::vector<std::string>{"Leaf"});
    EXPECT_EQ(library->GetItemCount(), 1);
    const std::vector<uint32_t> preview = get_item_preview(*library, "Leaf");
    ASSERT_EQ(preview.size(), 1024u);
    EXPECT_EQ(preview[0], 0xFFFFFFu);
    EXPECT_NEAR(double(preview[16 * 32 + 16] & 0xFF), (0x99 + 0xFF) / 2.0, 1) << "half covers the white";

    const Owned<cruiser> loaded(load_library_item(*library, "Leaf", {100, 50}));
    const auto* const back = dynamic_cast<layer*>(loaded.get());
    ASSERT_NE(back, nullptr);
    EXPECT_EQ(back->opacity, 0x8000);
    EXPECT_EQ(back->composite_method, 3);
    EXPECT_EQ(back->bounds.left, 50);
    EXPECT_EQ(back->bounds.bottom, 261);
    EXPECT_EQ(PixelAt(*back, 50, 100), 0x00336699u);
    EXPECT_EQ(PixelAt(*back, 289, 260), 0x80112233u);
}

TEST_F(LibraryItems, KeepTheLastMethodOfAll)
{
    layer* const saved = add_layer({0, 0, 20, 20});
    saved->composite_method = method_count - 1;
    const auto library = Make(AttrLibrary::portfolio_type);
    ASSERT_TRUE(save_library_item(*library, *saved, "Leaf"));
    const Owned<cruiser> loaded(load_library_item(*library, "Leaf", {0, 0}));
    EXPECT_EQ(dynamic_cast<layer&>(*loaded).composite_method, method_count - 1);
}

TEST_F(LibraryItems, KeepMembersOfGroupsHidden)
{
    const Owned<cruiser_group> group(new_cruiser_group());
    for (const uint32_t flags : {cruiser_flag::hidden, 0u}) {
        layer* const member = add_layer({0, 0, 10, 10});
        member->flags = flags;
        put_layer(*member, top_of(*group));
    }
    group->flags = cruiser_flag::hidden;
    const auto library = Make(AttrLibrary::portfolio_type);
    ASSERT_TRUE(save_library_item(*library, *group, "Pair"));
    const Owned<cruiser> loaded(load_library_item(*library, "Pair"));
    ASSERT_NE(loaded, nullptr);
    EXPECT_FALSE(loaded->IsHidden()) << "who places it wants to see it";
    std::vector<bool> hidden;
    for (const cruiser& member : list_members<cruiser>(static_cast<const cruiser_group&>(*loaded).members))
        hidden.push_back(member.IsHidden());
    EXPECT_EQ(hidden, (std::vector<bool>{true, false}));
}

TEST_F(LibraryItems, KeepPlacesWithinGroups)
{
    cruiser_group* const group = new_cruiser_group();
    for (const int left : {30, 130}) {
        layer* const member = add_layer({50, int16_t(left), 60, int16_t(left + 10)}, uint32_t(left));
        put_layer(*member, top_of(*group));
    }
    group->bounds = {50, 30, 60, 140};
    const Owned<cruiser> owner(group);

    const auto library = Make(AttrLibrary::portfolio_type);
    ASSERT_TRUE(save_library_item(*library, *group, "Pair"));
    EXPECT_EQ(library_item_names(*library).size(), 1u);
    const std::vector<uint32_t> preview = get_item_preview(*library, "Pair");
    EXPECT_EQ(std::ranges::count_if(preview, [](uint32_t pixel) { return pixel != white; }), 3 * 3 * 2);
    const Owned<cruiser> loaded(load_library_item(*library, "Pair", {0, 5}));
    const auto* const back = dynamic_cast<cruiser_group*>(loaded.get());
    ASSERT_NE(back, nullptr);
    EXPECT_EQ(back->bounds.left, 5);
    EXPECT_EQ(back->bounds.right, 115);
    const auto& second = *static_cast<const layer*>(static_cast<const cruiser*>(back->members.prev));
    EXPECT_EQ(PixelAt(second, 105, 0), 130u);

    const uintmax_t size = fs::file_size(path);
    delete_item_by_name(*library, "Pair");
    EXPECT_TRUE(library_item_names(*library).empty());
    ASSERT_TRUE(save_library_item(*library, *group, "Again"));
    EXPECT_EQ(fs::file_size(path), size);
}

TEST_F(LibraryItems, KeepTheirPlaceUnderAnotherName)
{
    const layer* const saved = add_layer({0, 0, 20, 20});
    const auto library = Make(AttrLibrary::portfolio_type);
    for (const char* const name : {"Leaf", "Stone", "Bl\xFCte"}) // the last one as older programs wrote it
        ASSERT_TRUE(save_library_item(*library, *saved, name));
    ASSERT_TRUE(rename_item(*library, "Leaf", "Лист"));
    EXPECT_EQ(library_item_names(*library), (std::vector<std::string>{"Blüte", "Stone", "Лист"}));
    for (const char* const name : {"Лист", "Blüte"}) {
        const Owned<cruiser> loaded(load_library_item(*library, name));
        ASSERT_NE(loaded, nullptr);
        EXPECT_EQ(std::string(loaded->name), name);
    }
}

TEST_F(LibraryItems, TellTheCellsOfNozzles)
{
    StructuredCloneParams cells;
    cells.width = 50;
    cells.height = 40;
    cells.rank_counts[0] = 6;
    cells.rank_counts[1] = 500; // more than there are
    cells.rank_counts[2] = 1;
    cells.rank_dimensions = 2;
    const layer* const saved = add_layer({0, 0, 80, 150});
    const auto library = Make(AttrLibrary::nozzle_type);
    ASSERT_TRUE(save_library_item(*library, *saved, "Leaves", &cells));
    StructuredCloneParams read;
    const Owned<cruiser> loaded(load_library_item(*library, "Leaves", {}, &read));
    ASSERT_NE(loaded, nullptr);
    EXPECT_EQ(read.columns, 3);
    EXPECT_EQ(read.width, 50);
    EXPECT_EQ(read.height, 40);
    EXPECT_EQ(read.rank_counts[0], 6);
    EXPECT_EQ(read.rank_counts[1], 1);
    EXPECT_TRUE(dynamic_cast<layer&>(*loaded).attachment != nullptr);

    cells.width = 0;
    ASSERT_TRUE(save_library_item(*library, *saved, "Broken", &cells));
    EXPECT_EQ(load_library_item(*library, "Broken"), nullptr);
}

TEST_F(LibraryItems, KeepNamesOfAnyScriptWhole)
{
    layer* const saved = add_layer({0, 0, 10, 10}, 0x00336699);
    const auto library = Make(AttrLibrary::pattern_type);
    std::string longest;
    for (int letter = 0; letter < 30; ++letter)
        longest += "\u68EE";
    std::vector<std::string> names = {longest + "\u5DDD", longest + "\u5C71", "Bl\u00FCte"};
    for (const std::string& name : names)
        ASSERT_TRUE(save_library_item(*library, *saved, name));
    std::ranges::reverse(names); // new ones stand first
    EXPECT_EQ(library_item_names(*library), names) << "also where they differ in their last letters alone";
    ASSERT_TRUE(rename_item(*library, names[1], "Short") && rename_item(*library, "Short", longest));
    EXPECT_EQ(library_item_names(*library)[1], longest);
}

// The original leaves the document.
TEST_F(LibraryItems, KeepThickAndWetPaint)
{
    layer* const saved = add_layer({10, 20, 171, 260}, clear_pixel);
    ASSERT_TRUE(ensure_impasto_depth_database(saved));
    saved->depth_method = 2;
    const uint32_t height = 0x9000;
    saved->depth_plane->pb_put(150 - saved->origin_v, 200 - saved->origin_h, 1, &height);
    saved->digital_wet = new DigitalWet(saved, 0, true);
    ASSERT_TRUE(database_ref_is_valid(saved->digital_wet_plane));
    const uint32_t wet = 0x40112233;
    saved->digital_wet_plane->pb_put(30 - saved->origin_v, 40 - saved->origin_h, 1, &wet);
    saved->digital_wet->SetWetRect(saved);
    uint32_t seen = clear_pixel;
    apply_wet_paint(*saved, 30 - saved->origin_v, 40 - saved->origin_h, 1, &seen);
    ASSERT_NE(seen, clear_pixel);

    const auto library = Make(AttrLibrary::portfolio_type);
    for (int time = 0; time < 3; ++time)
        ASSERT_TRUE(save_library_item(*library, *saved, "Paint"));
    const auto pages = fs::file_size(path);
    ASSERT_TRUE(save_library_item(*library, *saved, "Paint"));
    EXPECT_EQ(fs::file_size(path), pages) << "what is replaced gives its room";

    const Owned<cruiser> loaded(load_library_item(*library, "Paint", {10, 20}));
    const auto* const back = dynamic_cast<layer*>(loaded.get());
    ASSERT_TRUE(back && database_ref_is_valid(back->depth_plane));
    EXPECT_EQ(back->depth_method, 2);
    EXPECT_EQ(back->depth_plane->GetPixel(150 - back->origin_v, 200 - back->origin_h), height);
    EXPECT_EQ(back->depth_plane->GetPixel(151 - back->origin_v, 200 - back->origin_h), flat_depth);
    EXPECT_EQ(PixelAt(*back, 40, 30), seen);
}

TEST_F(LibraryItems, KeepFloatersOfLayers)
{
    layer* const saved = add_layer({10, 20, 110, 120}, 0x00112233);
    layer* const floater = add_layer({60, 100, 90, 200}, 0x00445566); // reaches beyond
    put_layer(*floater, top_of(*saved));
    saved->selected = true;
    saved->opacity = 0x8000;
    saved->composite_method = 4;
    EXPECT_EQ(document->CollectSelectedLayers().size(), 2u);
    const auto library = Make(AttrLibrary::portfolio_type);
    ASSERT_TRUE(save_library_item(*library, *saved, "Both"));
    const Owned<cruiser> loaded(load_library_item(*library, "Both", {10, 20}));
    const auto* const back = dynamic_cast<layer*>(loaded.get());
    ASSERT_NE(back, nullptr);
    EXPECT_EQ(PixelAt(*back, 30, 20), 0x00112233u);
    EXPECT_EQ(PixelAt(*back, 105, 70), 0x00445566u);
    EXPECT_EQ(PixelAt(*back, 190, 70), 0x00445566u);
    EXPECT_EQ(PixelAt(*back, 190, 20) >> 24, 0xFFu);
    EXPECT_EQ(back->opacity, 0x8000);
    EXPECT_EQ(back->composite_method, 4);
    EXPECT_EQ(saved->opacity, 0x8000);
}
