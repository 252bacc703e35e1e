#include "tavolin/io/movies/frame_stack.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tests/tavolin/app/scratch_folder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <stdlib.h>

namespace
{

struct FrameStacks : testing::Test {
    std::wstring Path(const char* name) const { return (folder.path / name).wstring(); }

    std::unique_ptr<FrameStack> Make(const char* name, const FrameFormat& format,
                                     std::initializer_list<uint32_t> frames)
    {
        EXPECT_TRUE(FrameStack::Create(Path(name), format));
        auto stack = FrameStack::Open(Path(name));
        for (const uint32_t colour : frames) {
            stack->FillFrame(colour);
            EXPECT_TRUE(stack->StoreFrame(stack->FrameCount()));
        }
        return stack;
    }

    static std::vector<uint32_t> Colours(FrameStack& stack)
    {
        std::vector<uint32_t> colours, row(size_t(stack.Format().width));
        for (int i = 0; i < stack.FrameCount(); ++i) {
            EXPECT_TRUE(stack.LoadFrame(i));
            stack.GetRow(stack.Format().height - 1, row.data());
            colours.push_back(row.back());
        }
        return colours;
    }

    std::string Bytes(const char* name) const
    {
        std::ifstream file(folder.path / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    ScratchFolder folder;
};

constexpr FrameFormat small = {3, 5, FrameKind::Full};

} // namespace

TEST_F(FrameStacks, KeepWhatTheirKindHolds)
{
    struct Case {
        FrameKind kind;
        uint32_t stored;
        uint32_t read;
        std::string bytes; // of the first pixel
    };
    const Case cases[] = {
        {FrameKind::Full, 0x12345678, 0x12345678, "\x78\x56\x34\x12"},
        {FrameKind::Thousands, 0x80FF0008, 0xFFFF0008, std::string("\x01\xFC", 2)},
        {FrameKind::Thousands, 0x7FFFFFFF, 0x00FFFFFF, "\xFF\x7F"},
        {FrameKind::Cube, 0x00FFFFFF, 0xFFFFFFFF, std::string(1, '\0')},
        {FrameKind::Cube, 0x00000000, 0xFF000000, "\xFF"},
        {FrameKind::Cube, 0x00FF3300, 0xFFFF3300, std::string(1, char(4 * 6 + 5))},
        {FrameKind::Grey, 0xFF102030, 0x00202020, "\x20"},
    };
    for (const Case& test : cases) {
        const auto stack = Make("kind.frm", {1, 1, test.kind}, {test.stored});
        EXPECT_EQ(Colours(*stack), std::vector{test.read});
        EXPECT_EQ(Bytes("kind.frm").substr(20), test.bytes);
    }
}

TEST_F(FrameStacks, StayInTheirByteOrder)
{
    const std::string header("\0\0\0\1\0\1\0\2\0\0\0\1\0\0\0\x14\0\0\0\x8", 20);
    std::ofstream(folder.path / "old.frm", std::ios::binary)
        << header << std::string("\0\x11\x22\x33\0\x44\x55\x66", 8);
    const auto old = FrameStack::Open(Path("old.frm"));
    ASSERT_TRUE(old);
    EXPECT_EQ(Colours(*old), std::vector<uint32_t>{0x00445566});
    const auto other = Make("new.frm", {1, 2, FrameKind::Full}, {0x00AABBCC});
    EXPECT_TRUE(old->Rearrange(std::vector<FrameStack::Frame>{{.index = 0, .other = other.get()}, {.index = 0}}));
    EXPECT_EQ(Colours(*old), (std::vector<uint32_t>{0x00AABBCC, 0x00445566}));
    EXPECT_EQ(Bytes("old.frm").substr(0, 24),
              std::string("\0\0\0\2", 4) + header.substr(4) + std::string("\0\xAA\xBB\xCC", 4));
}

TEST_F(FrameStacks, TakeFramesInAnyOrder)
{
    const auto stack = Make("movie.frm", small, {1, 2, 3, 4, 5});
    std::vector<FrameStack::Frame> frames = stack->Frames();
    frames.erase(frames.begin() + 1, frames.begin() + 3);
    EXPECT_TRUE(stack->Rearrange(frames));
    EXPECT_EQ(Colours(*stack), (std::vector<uint32_t>{1, 4, 5}));

    frames = stack->Frames();
    frames.insert(frames.begin() + 1, 2, {.blank = true});
    EXPECT_TRUE(stack->Rearrange(frames, 9));
    EXPECT_EQ(Colours(*stack), (std::vector<uint32_t>{1, 9, 9, 4, 5}));

    frames = stack->Frames();
    frames.push_back({.blank = true});
    EXPECT_TRUE(stack->Rearrange(frames, 7));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), (std::vector<uint32_t>{1, 9, 9, 4, 5, 7}));

    // A frame that is not there leaves everything as it is.
    EXPECT_FALSE(stack->Rearrange(std::vector<FrameStack::Frame>{{.index = 3}, {.index = 12}}));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), (std::vector<uint32_t>{1, 9, 9, 4, 5, 7}));
}

TEST_F(FrameStacks, FinishAFrameThatACrashHasLeftHalfWritten)
{
    Make("movie.frm", small, {1, 2, 3});
    const std::string half = Bytes("movie.frm");
    std::string changed(60, '\x07'), pending = "PENDING ";
    pending += std::string("\1\0\0\0\3\0\0\0", 8);
    std::ofstream(folder.path / "movie.frm", std::ios::binary)
        << half.substr(0, 20 + 60 + 30) << std::string(30, '\x07') << half.substr(20 + 120) << changed << pending;
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), (std::vector<uint32_t>{1, 0x07070707, 3}));
    EXPECT_EQ(Bytes("movie.frm").size(), half.size());

    const auto stack = FrameStack::Open(Path("movie.frm"));
    stack->FillFrame(9);
    EXPECT_TRUE(stack->StoreFrame(0));
    EXPECT_EQ(Colours(*stack), (std::vector<uint32_t>{9, 0x07070707, 3}));
    EXPECT_EQ(Bytes("movie.frm").size(), half.size());
}

TEST_F(FrameStacks, OutliveOthersWhoRemoveOrReplaceTheirFile)
{
    const auto stack = Make("movie.frm", small, {1, 2});
    std::filesystem::remove(folder.path / "movie.frm");
    stack->FillFrame(3);
    EXPECT_TRUE(stack->StoreFrame(2));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), (std::vector<uint32_t>{1, 2, 3}));

    Make("other.frm", small, {7});
    std::filesystem::rename(folder.path / "other.frm", folder.path / "movie.frm");
    EXPECT_TRUE(stack->Rearrange(std::vector<FrameStack::Frame>{{.index = 2}, {.index = 0}}));
    EXPECT_EQ(stack->Path(), TNxStringUTF8(Path("movie 2.frm")));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie 2.frm"))), (std::vector<uint32_t>{3, 1}));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), std::vector<uint32_t>{7});
}

// The same file on another device, as a disk that was away for a moment comes back.
TEST_F(FrameStacks, FollowTheirDisk)
{
    namespace fs = std::filesystem;
    char returned[] = "/dev/shm/movies.XXXXXX";
    ASSERT_TRUE(mkdtemp(returned));
    fs::create_directory(folder.path / "before");
    fs::create_directory_symlink(folder.path / "before", folder.path / "disk");
    const auto stack = Make("disk/movie.frm", small, {1, 2});
    const auto come_back = [&](const fs::path& from, const fs::path& to) {
        fs::rename(from, from.string() + " away");
        fs::copy_file(from.string() + " away", to);
        fs::remove(folder.path / "disk");
        fs::create_directory_symlink(to.parent_path(), folder.path / "disk");
    };
    const fs::path here = folder.path / "before/movie.frm", there = fs::path(returned) / "movie.frm";
    come_back(here, there);
    stack->FillFrame(3);
    EXPECT_TRUE(stack->StoreFrame(1));
    EXPECT_EQ(Colours(*FrameStack::Open(there.wstring())), (std::vector<uint32_t>{1, 3}));

    come_back(there, here);
    EXPECT_TRUE(stack->Rearrange(std::vector<FrameStack::Frame>{{.index = 1}, {.index = 0}}));
    EXPECT_EQ(Colours(*FrameStack::Open(here.wstring())), (std::vector<uint32_t>{3, 1}));
    fs::remove_all(returned);
}

TEST_F(FrameStacks, KeepWhatOtherProgramsAdd)
{
    const auto ours = Make("movie.frm", small, {1, 2, 3}), theirs = FrameStack::Open(Path("movie.frm"));
    const auto store = [](FrameStack& stack, int index, uint32_t colour) {
        stack.FillFrame(colour);
        EXPECT_TRUE(stack.StoreFrame(index));
    };
    std::vector<FrameStack::Frame> frames = theirs->Frames();
    frames.insert(frames.end(), 2, {.blank = true});
    EXPECT_TRUE(theirs->Rearrange(frames, 4));
    store(*ours, 0, 5);
    EXPECT_EQ(Colours(*ours), (std::vector<uint32_t>{5, 2, 3, 4, 4}));
    store(*theirs, 5, 6);
    store(*ours, 5, 7); // the number that it would have had
    EXPECT_EQ(Colours(*ours), (std::vector<uint32_t>{5, 2, 3, 4, 4, 6, 7}));

    frames = theirs->Frames();
    frames.erase(frames.begin() + 1, frames.begin() + 5);
    EXPECT_TRUE(theirs->Rearrange(frames));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("movie.frm"))), (std::vector<uint32_t>{5, 6, 7}));
}

TEST_F(FrameStacks, CountOnlyWhatIsThere)
{
    Make("cut.frm", small, {1, 2, 3});
    std::filesystem::resize_file(folder.path / "cut.frm", 20 + 2 * 60 + 59);
    const auto cut = FrameStack::Open(Path("cut.frm"));
    ASSERT_TRUE(cut);
    EXPECT_EQ(Colours(*cut), (std::vector<uint32_t>{1, 2}));
    cut->FillFrame(8);
    EXPECT_TRUE(cut->StoreFrame(2));
    EXPECT_EQ(Colours(*FrameStack::Open(Path("cut.frm"))), (std::vector<uint32_t>{1, 2, 8}));
}

TEST_F(FrameStacks, AreRefusedWhenDamaged)
{
    Make("whole.frm", small, {1});
    struct Damage {
        size_t place;
        std::string bytes;
    };
    const Damage damages[] = {
        {0, "\xFF\xFF\xFF\xFF"},            // frames
        {0, std::string("\0\x80\0\0", 4)},  // too many
        {4, std::string("\0\0", 2)},        // height
        {6, "\xFF\x7F"},                    // width
        {8, std::string("\1\0", 2)},        // byte order
        {10, std::string("\5\0", 2)},       // kind
        {12, std::string("\x13\0\0\0", 4)}, // place of the first frame
        {16, std::string("\x3B\0\0\0", 4)}, // bytes of a frame
    };
    for (const Damage& damage : damages) {
        std::ofstream(folder.path / "damaged.frm", std::ios::binary)
            << Bytes("whole.frm").replace(damage.place, damage.bytes.size(), damage.bytes);
        EXPECT_FALSE(FrameStack::Open(Path("damaged.frm"))) << damage.place;
    }
    EXPECT_FALSE(FrameStack::Open(folder.path.wstring()));
}

TEST(NumberedFiles, CountByTheLastDigitsOfTheirNames)
{
    EXPECT_EQ(numbered_names_count(L"shot_0007.png", L"shot_0012.png"), 6);
    EXPECT_EQ(numbered_names_count(L"shot7.png", L"shot12.png"), 0);
    EXPECT_EQ(numbered_names_count(L"shot12.png", L"shot07.png"), 0);
    EXPECT_EQ(numbered_names_count(L"one.png", L"two.png"), 0);
    EXPECT_FALSE(numbered_name_has_room(L"f00.jpg", 150));
    EXPECT_TRUE(numbered_name_has_room(L"f000.jpg", 150));
    EXPECT_FALSE(numbered_name_has_room(L"pic9.tif", 2));
    EXPECT_FALSE(numbered_name_has_room(L"pic.tif", 1));
    std::wstring name = L"a2frame099.tif";
    EXPECT_TRUE(increment_numbered_name(name));
    EXPECT_EQ(name, L"a2frame100.tif");
    name = L"f99.tif";
    EXPECT_FALSE(increment_numbered_name(name));
}

TEST(MovieNozzles, StandInNearlySquareGrids)
{
    const int grids[][3] = {{1, 1, 1}, {2, 2, 1}, {3, 2, 2}, {7, 2, 4}, {12, 3, 4}, {24, 4, 6}, {30, 5, 6}};
    for (const auto& [frames, rows, columns] : grids) {
        EXPECT_EQ(nozzle_grid_for(frames).rows, rows) << frames;
        EXPECT_EQ(nozzle_grid_for(frames).columns, columns) << frames;
    }
}

TEST(MovieStrokes, GoOnFromFrameToFrame)
{
    const size_t parts[][2] = {{0, 27}, {23, 51}, {47, 75}, {71, 100}};
    for (int frame = 0; frame < 4; ++frame) {
        EXPECT_EQ(stroke_part_of_frame(100, 4, frame).first, parts[frame][0]);
        EXPECT_EQ(stroke_part_of_frame(100, 4, frame).end, parts[frame][1]);
    }
}
