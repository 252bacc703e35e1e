#include <csignal>
#include <filesystem>
#include <fstream>

#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "riplib/tiles/paging_file.h"
#include "tests/riplib/pictures.h"

// Pages of 16 KB, as many ARM machines have them: the system takes the last one whole.
extern "C" int getpagesize() noexcept
{
    return 16384;
}

extern "C" int madvise(void* start, size_t size, int advice) noexcept
{
    return int(syscall(SYS_madvise, start, (size + 16383) / 16384 * 16384, advice));
}

namespace
{

// Every pixel of the picture tells where it is.
void fill_with_places(IPictureDatabase& picture)
{
    std::vector<uint32_t> row(size_t(picture.GetXTiles() * tile_size));
    for (int v = 0; v < picture.GetYTiles() * tile_size; v++) {
        for (size_t h = 0; h < row.size(); h++)
            row[h] = uint32_t(v) << 16 | uint32_t(h);
        picture.pb_put(v, 0, int(row.size()), row.data());
    }
}

int wrong_pixels(const IPictureDatabase& picture)
{
    int wrong = 0;
    for (int v = 0; v < picture.GetYTiles() * tile_size; v++) {
        const auto row = row_of(picture, v, 0, picture.GetXTiles() * tile_size);
        for (size_t h = 0; h < row.size(); h++)
            wrong += row[h] != (uint32_t(v) << 16 | uint32_t(h));
    }
    return wrong;
}

// A disk with room for a few tiles.
class FullDisk
{
public:
    FullDisk()
    {
        RIP_instance().GetTileManager().cleanupTiles(); // with the paging file that earlier tests have grown
        RIP_instance().init();
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &m_usual);
        const rlimit small = {4 * tile_bytes, m_usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_usual);
        RIP_instance().SetFreeMemoryRequestCallback(nullptr);
    }

private:
    rlimit m_usual;
};

} // namespace

TEST(TileBudget, FollowsMemoryAndUsage)
{
    EXPECT_EQ(ITileManager::BudgetFor(1u << 30, 75), 3057);
    EXPECT_EQ(ITileManager::BudgetFor(128u << 20, 75), 54);
    EXPECT_EQ(ITileManager::BudgetFor(2u << 30, 100), 8736);
    EXPECT_EQ(ITileManager::BudgetFor(uint64_t(64) << 30, 100), 297637);
    EXPECT_EQ(ITileManager::BudgetFor(1u << 30, 0), 8);
}

TEST(TileBudget, LeavesMostOfASmallMachineToOtherPrograms)
{
    EXPECT_EQ(ITileManager::GrantedFor(2u << 30), 2329);
    EXPECT_EQ(ITileManager::GrantedFor(uint64_t(64) << 30), 9319);
}

TEST(TileManager, KeepsPicturesLargerThanItsBudget)
{
    const SmallBudget budget(20);
    ITileManager& tiles = RIP_instance().GetTileManager();
    const Picture picture = make_picture(2400, 1200);
    fill_with_places(*picture);
    EXPECT_LE(tiles.get_n_tiles(), tiles.get_tile_budget());
    EXPECT_TRUE(tiles.GetTempFileOpen());
    EXPECT_EQ(wrong_pixels(*picture), 0);
    EXPECT_FALSE(tiles.GetTempFileOverflow());
}

TEST(TileManager, TurnsEvenTilesIntoConstantCells)
{
    const SmallBudget budget(0);
    const Picture picture = make_picture(240, 240, 0);
    const std::vector<uint32_t> row(240, 5);
    for (int v = 0; v < 240; v++)
        picture->pb_put(v, 0, 240, row.data());
    const Picture other = make_picture(2400, 480);
    fill_with_places(*other);
    EXPECT_TRUE(picture->GetTileControl(0)->IsConstant());
    EXPECT_EQ(picture->GetPixel(100, 100), 5u);
}

TEST(TileManager, NeverReusesLockedTiles)
{
    const SmallBudget budget(0);
    const Picture picture = make_picture(2400, 480);
    fill_with_places(*picture);
    const LockedTile locked(*picture, 0, 0, false);
    EXPECT_EQ(wrong_pixels(*picture), 0);
    EXPECT_EQ(picture->GetTileControl(0)->GetTile(), locked.get());
    EXPECT_EQ(locked->GetRow(1)[1], 0x10001u);
}

TEST(TileManager, GivesMemoryBackButNotTheLastTile)
{
    ITileManager& tiles = RIP_instance().GetTileManager();
    const Picture picture = make_picture(960, 240);
    fill_with_places(*picture);
    const int before = tiles.get_n_tiles();
    EXPECT_EQ(tiles.free_mem(1), tile_cost);
    EXPECT_EQ(tiles.get_n_tiles(), before - 1);
    EXPECT_FALSE(tiles.memory_prep(uint64_t(1) << 62));
    EXPECT_EQ(tiles.get_n_tiles(), 1);
    EXPECT_TRUE(tiles.memory_prep(tiles.GetFreeMem()));
    EXPECT_EQ(wrong_pixels(*picture), 0);
}

TEST(TileManager, GivesBackWhatNoPictureUses)
{
    ITileManager& tiles = RIP_instance().GetTileManager();
    tiles.GiveBackFreeTiles();
    const int before = tiles.get_n_tiles();
    Picture first = make_picture(720, 240), last = make_picture(960, 240);
    const Picture between = make_picture(480, 240);
    for (IPictureDatabase* const picture : {first.get(), between.get(), last.get()})
        fill_with_places(*picture);
    first.reset();
    last.reset();
    EXPECT_GE(tiles.free_tiles(), 7);
    tiles.GiveBackFreeTiles();
    EXPECT_EQ(tiles.free_tiles(), 0);
    EXPECT_EQ(tiles.get_n_tiles(), before + 2);
    EXPECT_EQ(wrong_pixels(*between), 0);
}

TEST(TileManager, CanEndBeforeItsPictures)
{
    Picture picture = make_picture(480, 240);
    fill_with_places(*picture);
    RIP_instance().GetTileManager().cleanupTiles();
    EXPECT_EQ(RIP_instance().GetRIPInfo().tiles_in_use, 0);
    picture.reset();
    RIP_instance().init();
    picture = make_picture(480, 240);
    fill_with_places(*picture);
    EXPECT_EQ(wrong_pixels(*picture), 0);
}

TEST(TileManager, LosesNothingOnAFullDiskAndTellsOnce)
{
    static Picture undo_step;
    static int requests = 0;
    const FullDisk disk;
    const SmallBudget budget(0);
    ITileManager& tiles = RIP_instance().GetTileManager();
    undo_step = make_picture(480, 240);
    fill_with_places(*undo_step);
    RIP_instance().SetFreeMemoryRequestCallback([] {
        requests++;
        return std::exchange(undo_step, nullptr) != nullptr;
    });

    const Picture picture = make_picture(2400, 960);
    fill_with_places(*picture);
    EXPECT_FALSE(undo_step) << "undo steps go first";
    EXPECT_GT(requests, 1);
    EXPECT_TRUE(tiles.GetTempFileOverflow());
    tiles.SetTempFileOverflow(false);
    EXPECT_EQ(wrong_pixels(*picture), 0);
    const Picture more = make_picture(480, 240);
    fill_with_places(*more);
    EXPECT_EQ(wrong_pixels(*more), 0);
    EXPECT_FALSE(tiles.GetTempFileOverflow()) << "the user knows already";
}

TEST(TileManager, RefusesChangesOnAFullDiskButReadsAllThatItHas)
{
    const FullDisk disk;
    const SmallBudget budget(0);
    ITileManager& tiles = RIP_instance().GetTileManager();
    const Picture kept = make_picture(480, 240);
    fill_with_places(*kept);
    const Picture filler = make_picture(2400, 960); // sends the first to disk
    fill_with_places(*filler);
    const uint32_t failures = tiles.GetFailures();
    tiles.SetPixelsLost(false);

    Picture too_large = make_picture(4800, 2400);
    fill_with_places(*too_large);
    EXPECT_GT(tiles.GetFailures(), failures);
    EXPECT_TRUE(tiles.GetPixelsLost());
    EXPECT_TRUE(too_large->HasLostPixels());
    EXPECT_GT(wrong_pixels(*too_large), 0);
    EXPECT_FALSE(kept->HasLostPixels());
    EXPECT_FALSE(filler->HasLostPixels());
    EXPECT_EQ(wrong_pixels(*kept), 0);
    EXPECT_EQ(wrong_pixels(*filler), 0);

    too_large = make_picture(240, 240);
    fill_with_places(*too_large);
    EXPECT_FALSE(too_large->HasLostPixels()) << "closing a picture makes room";
}

TEST(TileManager, UndoBringsBackWhatAFullDiskHasRuined)
{
    const FullDisk disk;
    const SmallBudget budget(0);
    const Picture picture = make_picture(240, 240);
    fill_with_places(*picture);
    const Picture before = make_picture(240, 240);
    ASSERT_TRUE(picture->TouchTile(before.get(), 0, 0));
    const Picture filler = make_picture(4800, 2400);
    fill_with_places(*filler);
    picture->pb_put(0, 0, 1, std::vector<uint32_t>{5}.data());
    EXPECT_TRUE(picture->HasLostPixels());
    Rect changed = {};
    picture->SwapTileArrays(before.get(), false, changed);
    EXPECT_FALSE(picture->HasLostPixels());
    EXPECT_EQ(wrong_pixels(*picture), 0);
}

TEST(PagingFile, CannotBeOpenedByOthersAndSparesForeignFiles)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "paging_file_test";
    std::filesystem::create_directory(folder);
    std::ofstream(folder / "dbry.temp") << "somebody's work";
    {
        PagingFile file;
        file.SetFolder(folder);
        const std::vector<uint32_t> pixels(tile_words, 3);
        const int64_t slot = file.TakeSlot();
        EXPECT_EQ(slot, tile_bytes);
        EXPECT_TRUE(file.Write(slot, pixels.data()));
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
    }
    EXPECT_EQ(std::filesystem::file_size(folder / "dbry.temp"), 15u);
    std::filesystem::remove_all(folder);
}

TEST(PagingFile, KeepsSharedSlotsUntilTheLastUserLeaves)
{
    PagingFile file;
    const int64_t first = file.TakeSlot();
    file.ShareSlot(first);
    EXPECT_TRUE(file.IsShared(first));
    file.LeaveSlot(first);
    EXPECT_FALSE(file.IsShared(first));
    EXPECT_NE(file.TakeSlot(), first);
    file.LeaveSlot(first);
    EXPECT_EQ(file.TakeSlot(), first);
}

TEST(PagingFile, GivesTheDiskBackWhatNobodyUses)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    const auto free_bytes = [&] { return int64_t(std::filesystem::space(folder).available); };
    PagingFile file;
    file.SetFolder(folder);
    std::vector<int64_t> slots;
    for (int i = 0; i < 1000; i++)
        slots.push_back(file.TakeSlot());
    const int64_t before = free_bytes();
    for (size_t i = 1; i < slots.size(); i++)
        file.LeaveSlot(slots[i]);
    file.ReturnFreeRoom();
    EXPECT_GT(free_bytes(), before + 500 * tile_bytes);
    EXPECT_EQ(file.TakeSlot(), slots[1]);
    const std::vector<uint32_t> pixels(tile_words, 3);
    EXPECT_TRUE(file.Write(slots[1], pixels.data()));
}
