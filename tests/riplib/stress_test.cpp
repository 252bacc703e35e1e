#include <atomic>
#include <random>
#include <thread>

#include "tests/riplib/pictures.h"

namespace
{

constexpr int side = 1200;
constexpr int thread_count = 8;

// A picture, its undo twin, and what the picture should hold.
struct Checked {
    Picture picture = make_picture(side, side);
    Picture twin;
    std::vector<uint32_t> expected = std::vector<uint32_t>(side * side, 0xFF000000);
    std::vector<uint32_t> before;

    uint32_t* place(int v, int h) { return &expected[size_t(v * side + h)]; }
};

// Writes random runs, across or down, and reads others back. Every thread has rows, or columns, of its own.
int write_and_compare(std::vector<Checked>& pictures, int thread, bool down, uint32_t seed)
{
    std::mt19937 random(seed);
    const auto below = [&](int limit) { return int(random() % uint32_t(limit)); };
    int wrong = 0;
    std::vector<uint32_t> run(side);
    for (int i = 0; i < 300; i++) {
        Checked& checked = pictures[size_t(below(int(pictures.size())))];
        const int across = below(side / thread_count) * thread_count + thread;
        const int start = below(side);
        const int count = below(side - start) + 1;
        const auto expected = [&](int k) {
            return down ? checked.place(start + k, across) : checked.place(across, start + k);
        };
        if (below(2)) {
            for (int k = 0; k < count; k++)
                *expected(k) = run[size_t(k)] = random();
            if (down)
                checked.picture->pb_put_column(start, across, count, run.data());
            else
                checked.picture->pb_put(across, start, count, run.data());
        } else {
            if (down)
                checked.picture->pb_get_column(start, across, count, run.data());
            else
                checked.picture->pb_get(across, start, count, run.data());
            for (int k = 0; k < count; k++)
                wrong += run[size_t(k)] != *expected(k);
        }
    }
    return wrong;
}

int differences(const IPictureDatabase& picture, const std::vector<uint32_t>& expected)
{
    int wrong = 0;
    for (int v = 0; v < side; v++) {
        const auto row = row_of(picture, v, 0, side);
        for (int h = 0; h < side; h++)
            wrong += row[size_t(h)] != expected[size_t(v * side + h)];
    }
    return wrong;
}

void save_for_undo(Checked& checked, bool by_cell)
{
    checked.before = checked.expected;
    checked.twin = make_picture(side, side);
    constexpr int tiles = side / tile_size;
    if (!by_cell) {
        EXPECT_TRUE(checked.picture->alias_db(true, checked.twin.get(), 0, 0, tiles - 1, tiles - 1));
        return;
    }
    for (int cell = 0; cell < tiles * tiles; cell++)
        EXPECT_TRUE(checked.picture->TouchTile(checked.twin.get(), cell % tiles, cell / tiles));
}

void undo_and_redo(Checked& checked)
{
    checked.twin->cleanup_aliased_pdb();
    Rect changed = {};
    checked.picture->SwapTileArrays(checked.twin.get(), false, changed);
    EXPECT_EQ(differences(*checked.picture, checked.before), 0) << "after undo";
    checked.picture->SwapTileArrays(checked.twin.get(), false, changed);
    EXPECT_EQ(differences(*checked.picture, checked.expected), 0) << "after redo";
}

} // namespace

TEST(ManyThreads, WriteReadAndUndoInATenthOfTheMemory)
{
    std::vector<Checked> pictures(4);
    const SmallBudget budget(14); // percent of 72 tiles, for 100
    for (int round = 0; round < 6; round++) {
        for (Checked& checked : pictures)
            save_for_undo(checked, round % 2);
        std::atomic<int> wrong = 0;
        std::vector<std::thread> threads;
        for (int i = 0; i < thread_count; i++)
            threads.emplace_back(
                [&, i] { wrong += write_and_compare(pictures, i, round % 3 == 0, uint32_t(round * 100 + i)); });
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(wrong, 0) << "in round " << round;
        for (Checked& checked : pictures)
            undo_and_redo(checked);
    }
    EXPECT_EQ(RIP_instance().GetRIPInfo().locked_tiles, 0);
}
