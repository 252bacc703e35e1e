#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/engine/engine_state.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{

BLTrackerItem brush_of_size(float radius, bool locked = false)
{
    BLTrackerItem item;
    item.brush = {"Tests", "Crayons & <Chalk>", "Größe " + std::to_string(int(radius))};
    item.label = item.brush.variant;
    item.variant.radius = radius;
    item.locked = locked;
    return item;
}

TEST(BrushTracker, KeepsLockedBrushesInFrontAndTheRestWithinItsRoom)
{
    BLTrackerBuddy tracker("", L"");
    for (int radius = 1; radius <= 30; ++radius)
        tracker.Insert(brush_of_size(float(radius)), 1);
    ASSERT_EQ(tracker.Count(), BLTrackerBuddy::most_items);
    EXPECT_EQ(tracker.Item(1)->variant.radius, 30);
    EXPECT_EQ(tracker.Item(0), nullptr);

    tracker.Lock(5, true);
    EXPECT_EQ(tracker.Item(1)->variant.radius, 26);
    tracker.RemoveUnlocked();
    EXPECT_EQ(tracker.Count(), 1u);
    tracker.Remove(7);
    EXPECT_EQ(tracker.Count(), 1u);
}

TEST(BrushTracker, ComesBackFromItsFile)
{
    const ScratchFolder place;
    const std::wstring file = (place.path / "tracker.xml").wstring();
    {
        BLTrackerBuddy tracker("", file);
        tracker.Insert(brush_of_size(12.5f, true), 1);
        tracker.Insert(brush_of_size(3), 2);
        ASSERT_TRUE(tracker.WriteTrackerList());
    }
    BLTrackerBuddy tracker("", file);
    ASSERT_TRUE(tracker.Load());
    ASSERT_EQ(tracker.Count(), 2u);
    EXPECT_EQ(tracker.Item(1)->brush, brush_of_size(12.5f).brush);
    EXPECT_TRUE(tracker.Item(1)->locked);
    EXPECT_NEAR(tracker.Item(2)->variant.radius, 3, 0.001);
}

TEST(BrushTracker, LeavesTheListOfAnotherProgram)
{
    const ScratchFolder place;
    const std::wstring file = (place.path / "tracker.xml").wstring();
    BLTrackerBuddy here("", file), there("", file);
    here.Load();
    there.Insert(brush_of_size(3), 1);
    ASSERT_TRUE(there.WriteTrackerList());
    EXPECT_TRUE(here.WriteTrackerList()) << "it has nothing to add";
    ASSERT_TRUE(here.Load());
    EXPECT_EQ(here.Count(), 1u);
}

TEST(BrushTracker, KeepsADamagedFileBesideTheNextOne)
{
    const ScratchFolder place;
    const std::filesystem::path file = place.path / "tracker.xml", damaged = place.path / "tracker.xml.damaged";
    std::ofstream(file) << "<daubery-tracker-list><tracker-item";
    BLTrackerBuddy tracker("", file.wstring());
    EXPECT_FALSE(tracker.Load());
    EXPECT_TRUE(tracker.WriteTrackerList());
    EXPECT_TRUE(tracker.Load());
    EXPECT_EQ(std::filesystem::file_size(damaged), 35u);
}

struct BrushTrackerOnScreen : DocumentOnScreen {
    void MoveTo(int16_t h, int16_t v)
    {
        const POINT place = OnScreen(h, v);
        screen.MoveMouse(place.x, place.y);
        screen.RunUntilIdle();
    }
};

TEST_F(BrushTrackerOnScreen, PaintsItsPicturesBetweenStrokes)
{
    BLTrackerItem item = brush_of_size(3);
    item.variant = current_variant();
    const auto has_picture = [&] { return !item.Picture(60, 20).pixels.empty(); };
    MoveTo(50, 50);
    screen.PressButton(VK_LBUTTON);
    MoveTo(100, 50);
    EXPECT_FALSE(has_picture());
    MoveTo(200, 50);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_LT(Pixel(150, 50) & 0xFF, 0x80u);
    EXPECT_TRUE(has_picture());
}

} // namespace
