#include "tavolin/palettes/arrangement.h"

#include "platform/screen/region.h"
#include "tavolin/palettes/arrangement_records.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace
{

using enum PaletteId;

// Colors are 300 high, Papers 150; Layers have any height from 100 on. A title is 20 high, a grip 10 wide.
struct Desk : PaletteSizes {
    std::set<PaletteId> shown = {Toolbox, BrushSelector, Colors, Layers};

    bool IsShown(PaletteId id) const override { return shown.contains(id); }
    PaletteShape Shape(PaletteId id) const override
    {
        return id == Toolbox                              ? PaletteShape::Toolbox
               : id == BrushSelector || id == PropertyBar ? PaletteShape::Bar
                                                          : PaletteShape::Panel;
    }
    int HeightFor(PaletteId id, int) const override
    {
        return Shape(id) == PaletteShape::Bar ? 44 : id == Colors ? 300 : id == Layers ? 200 : 150;
    }
    int LeastHeight(PaletteId id) const override { return id == Layers ? 100 : 0; }
    int WidthFor(PaletteId id, int) const override
    {
        return id == Toolbox ? 40 : id == BrushSelector ? 400 : id == PropertyBar ? property_width : 0;
    }

    int UsualWidth(PaletteId id) const override { return id == wide ? 420 : 0; }
    std::vector<RECT> SeenParts() const override { return monitors; }

    PalettePlaces Places() const { return place_palettes(arrangement, {0, 0, 1280, 800}, *this); }
    PalettePlace PlaceOf(PaletteId id) const
    {
        const PalettePlaces places = Places();
        const auto found = std::ranges::find(places.palettes, id, &PalettePlace::id);
        return found == places.palettes.end() ? PalettePlace{no_palette, {}, {}, {}, false} : *found;
    }

    // Lets go of a palette there.
    void Drop(PaletteId id, POINT mouse)
    {
        const PaletteId dragged[] = {id};
        apply_drop(arrangement, dragged,
                   drop_at(Places(), dragged, *this, mouse, {mouse.x, mouse.y, mouse.x + 240, mouse.y + 20}));
    }

    PaletteArrangement arrangement = usual_arrangement();
    std::vector<RECT> monitors;
    int property_width = 700;
    static constexpr PaletteId wide{500}; // of a layout
};

struct Box {
    int left, top, right, bottom;
    bool operator==(const Box&) const = default;
};
Box box(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom};
}
void PrintTo(const Box& box, std::ostream* out)
{
    *out << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom;
}

} // namespace

TEST(PaletteArrangement, StandsAroundTheDocuments)
{
    const Desk desk;
    EXPECT_EQ(box(desk.Places().documents), (Box{40, 44, 1040, 800}));
    EXPECT_EQ(box(desk.PlaceOf(Toolbox).content), (Box{0, 54, 40, 800}));
    EXPECT_EQ(box(desk.PlaceOf(Colors).content), (Box{1040, 64, 1280, 364}));
    EXPECT_EQ(box(desk.PlaceOf(Layers).content), (Box{1040, 384, 1280, 800})) << "lists take the rest";
}

TEST(PaletteArrangement, BarsDoWithLessWhereARowIsTooNarrow)
{
    Desk desk;
    desk.shown.insert(PropertyBar);
    EXPECT_EQ(box(desk.PlaceOf(BrushSelector).content), (Box{10, 0, 410, 44}));
    desk.property_width = 900;
    EXPECT_EQ(box(desk.PlaceOf(BrushSelector).content), (Box{10, 0, 370, 44}));
    desk.property_width = 1200;
    EXPECT_EQ(box(desk.PlaceOf(BrushSelector).content), (Box{10, 0, 290, 44})) << "but not with any";
}

TEST(PaletteArrangement, FoldsTheOldestWhereThereIsNoRoomForAll)
{
    Desk desk;
    desk.shown.insert({Papers, Gradients});
    desk.arrangement.Find(Gradients)->rank = 2;
    desk.arrangement.Find(Papers)->rank = 1;
    EXPECT_NE(desk.PlaceOf(Gradients).content.bottom, 0);
    EXPECT_NE(desk.PlaceOf(Papers).content.bottom, 0);
    EXPECT_NE(desk.PlaceOf(Colors).content.bottom, 0);
    EXPECT_EQ(desk.PlaceOf(Layers).content.bottom, 0);
    EXPECT_FALSE(desk.arrangement.Find(Layers)->folded) << "it opens again when there is room";
}

TEST(PaletteArrangement, WhatIsOpenStaysOpenWhenAnotherCloses)
{
    Desk desk;
    desk.shown.insert({Papers, Gradients});
    for (int rank = 1; const PaletteId id : {Layers, Papers, Gradients, Colors})
        desk.arrangement.Find(id)->rank = rank++;
    for (const PaletteId id : {Patterns, Weaves, Text, Tracker}) {
        desk.shown.insert(id);
        desk.arrangement.Find(id)->folded = true;
    }
    ASSERT_EQ(desk.PlaceOf(Papers).content.bottom, 0) << "there is room for the list alone";
    ASSERT_NE(desk.PlaceOf(Layers).content.bottom, 0);

    prefer_open_palettes(desk.arrangement, desk.Places());
    desk.shown.erase(Tracker);
    EXPECT_EQ(desk.PlaceOf(Papers).content.bottom, 0);
    EXPECT_NE(desk.PlaceOf(Layers).content.bottom, 0);
}

TEST(PaletteArrangement, LandsWherePalettesAreDropped)
{
    Desk desk;
    desk.Drop(Layers, {42, 400});
    EXPECT_EQ(desk.PlaceOf(Layers).edge, PaletteEdge::Left);
    EXPECT_EQ(desk.Places().documents.left, 280);

    desk.Drop(Colors, {150, 700});
    EXPECT_EQ(box(desk.PlaceOf(Colors).title), (Box{40, 480, 280, 500})) << "below Layers";
    EXPECT_EQ(desk.Places().documents.right, 1280);

    desk.Drop(Colors, {600, 300});
    EXPECT_FALSE(desk.PlaceOf(Colors).edge);
    EXPECT_EQ(box(desk.PlaceOf(Colors).title), (Box{600, 300, 840, 320}));

    desk.Drop(Layers, {700, 500});
    EXPECT_EQ(box(desk.PlaceOf(Layers).title), (Box{600, 580, 840, 600})) << "stacks below Colors, and the whole fits";
    desk.Drop(Colors, {800, 330});
    EXPECT_EQ(desk.arrangement.floating.size(), 2u) << "one alone leaves its stack";
}

TEST(PaletteArrangement, KeepsBarsAndPanelsApart)
{
    Desk desk;
    desk.Drop(Colors, {500, 20});
    EXPECT_FALSE(desk.PlaceOf(Colors).edge);
    desk.Drop(BrushSelector, {1200, 600});
    EXPECT_FALSE(desk.PlaceOf(BrushSelector).edge);
    desk.Drop(BrushSelector, {600, 795});
    EXPECT_EQ(desk.PlaceOf(BrushSelector).edge, PaletteEdge::Bottom);
}

TEST(PaletteArrangement, ComesBackFromItsRecord)
{
    Desk desk;
    desk.shown.insert(Papers);
    desk.Drop(Papers, {500, 300});
    desk.Drop(Layers, {42, 400});
    desk.Drop(Info, {42, 400});
    desk.arrangement.Find(Colors)->folded = true;
    desk.arrangement.Find(Layers)->height = 333;

    const std::vector<int16_t> record =
        arrangement_record(desk.arrangement, [&](PaletteId id) { return desk.shown.contains(id); });
    const StoredArrangement stored = read_arrangement_record(record);
    ASSERT_TRUE(stored.arrangement);
    const PalettePlaces before = desk.Places();
    desk.arrangement = *stored.arrangement;
    const PalettePlaces after = desk.Places();
    ASSERT_EQ(after.palettes.size(), before.palettes.size());
    for (size_t i = 0; i < after.palettes.size(); ++i) {
        EXPECT_EQ(after.palettes[i].id, before.palettes[i].id);
        EXPECT_EQ(box(after.palettes[i].title), box(before.palettes[i].title));
    }
    EXPECT_EQ(desk.arrangement.Find(Layers)->height, 333);
    const auto papers = std::ranges::find(stored.palettes, Papers, &StoredArrangement::Shown::id);
    EXPECT_TRUE(papers->shown);
}

TEST(PaletteArrangement, LetsFloatWhatIsTooWideForAColumn)
{
    Desk desk;
    desk.shown.insert(Desk::wide);
    add_to_arrangement(desk.arrangement, Desk::wide, PaletteShape::Panel, desk.UsualWidth(Desk::wide));
    const PalettePlace place = desk.PlaceOf(Desk::wide);
    EXPECT_FALSE(place.edge);
    EXPECT_EQ(place.content.right - place.content.left, 420);
}

TEST(PaletteArrangement, StandsWhereMonitorsOfDifferentSizesShowIt)
{
    constexpr RECT all = {0, 0, 1280, 800};
    const std::vector<RECT> cases[] = {
        {{0, 0, 800, 800}, {800, 0, 1280, 480}},    {{0, 0, 800, 800}, {800, 320, 1280, 800}},
        {{0, 0, 480, 480}, {480, 0, 1280, 800}},    {{0, 320, 480, 800}, {480, 0, 1280, 800}},
        {{0, 0, 800, 320}, {0, 320, 1280, 800}},    {{480, 0, 1280, 320}, {0, 320, 1280, 800}},
        {{0, 0, 1280, 480}, {480, 480, 1280, 800}},
    };
    for (const std::vector<RECT>& monitors : cases) {
        NativeRegion unseen(all);
        for (const RECT& monitor : monitors)
            unseen.Subtract(NativeRegion(monitor));
        for (const POINT corner : {POINT{0, 0}, {1100, 0}, {0, 750}, {1100, 750}}) {
            Desk desk;
            desk.monitors = monitors;
            desk.shown.insert(Papers);
            const PaletteId floating[] = {Papers};
            apply_drop(desk.arrangement, floating, {PaletteLanding::Floating, {}, {}, corner});
            for (const PalettePlace& place : desk.Places().palettes)
                EXPECT_FALSE(unseen.Touches(whole_place(place)))
                    << int(place.id) << " at " << testing::PrintToString(box(whole_place(place))) << ", case "
                    << &monitors - cases;
        }
    }
    Desk desk;
    desk.monitors = {{0, 0, 1190, 800}, {1190, 0, 1280, 480}};
    EXPECT_EQ(desk.PlaceOf(Layers).content.bottom, 800) << "a little over the edge";
}

// Records of earlier versions tell nothing but what was shown; damaged ones tell less.
TEST(PaletteArrangement, KeepsTheSectionsOfBrushControls)
{
    PaletteArrangement arrangement = usual_arrangement();
    add_to_arrangement(arrangement, BrushControls, PaletteShape::Panel);
    std::vector<int16_t> record = arrangement_record(arrangement, [](PaletteId) { return true; });
    EXPECT_EQ(stored_brush_sections(record), std::nullopt);
    store_brush_sections(record, int32_t(0x80018002));
    EXPECT_EQ(stored_brush_sections(record), int32_t(0x80018002));
    EXPECT_TRUE(read_arrangement_record(record).arrangement->Find(BrushControls));
}

TEST(PaletteArrangement, TakesNoPlacesFromRecordsWithoutThem)
{
    std::vector<int16_t> old(17 + 2 * 246);
    old[0] = 2;
    old[17] = int16_t(Layers);
    old[17 + 246] = int16_t(Papers);
    old[17 + 246 + 1] = 1;
    const StoredArrangement stored = read_arrangement_record(old);
    EXPECT_FALSE(stored.arrangement);
    ASSERT_EQ(stored.palettes.size(), 2u);
    EXPECT_TRUE(stored.palettes[1].shown);

    old[0] = 20000;
    EXPECT_EQ(read_arrangement_record(old).palettes.size(), 2u);
    EXPECT_TRUE(read_arrangement_record({old.data(), 5}).palettes.empty());
}
