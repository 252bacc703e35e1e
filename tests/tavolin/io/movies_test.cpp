#include "tavolin/cloning/clone_source.h"
#include "tavolin/io/formats/gif_options.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/document/document_fixture.h"

#include <gtest/gtest.h>

namespace
{

// The document is the first frame of a movie.
struct Movies : DocumentTest {
    explicit Movies(int frames_shown = 2)
    {
        const std::wstring path = (folder.path / "movie.frm").wstring();
        EXPECT_TRUE(FrameStack::Create(path, {document->height, document->width, FrameKind::Full}));
        document->paper_color = 0xFFFFFF;
        movie_attach(std::make_unique<movie>(FrameStack::Open(path), frames_shown), *document);
        shown = document->frame_of;
        shown->clear_new_frames = true;
    }

    void Paint(uint32_t colour)
    {
        fill(*document, {0, 0, 10, 10}, colour);
        document->modified = true;
    }
    uint32_t Painted() const { return document->pixels->GetPixel(5, 5) & 0xFFFFFF; }
    uint32_t Stored(int frame) const
    {
        std::vector<uint32_t> row(size_t(document->width));
        const auto file = FrameStack::Open(shown->frames->Path());
        EXPECT_TRUE(file->LoadFrame(frame));
        file->GetRow(5, row.data());
        return row[5] & 0xFFFFFF;
    }

    ScratchFolder folder;
    movie* shown;
};

} // namespace

TEST_F(Movies, KeepEachFrameAsItWasLeft)
{
    Paint(0x112233);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    EXPECT_EQ(Painted(), 0xFFFFFFu);
    Paint(0x445566);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    EXPECT_EQ(Painted(), 0x112233u);
    EXPECT_EQ(shown->FrameCount(), 2);
    EXPECT_EQ(Stored(1), 0x445566u);
    ASSERT_TRUE(movie_go_to_frame(shown, 2, false)); // a copy
    EXPECT_EQ(Painted(), 0x112233u);
    EXPECT_FALSE(movie_go_to_frame(shown, 7));
    EXPECT_EQ(shown->current_frame, 2);
}

TEST_F(Movies, StoreNoFrameThatWasOnlyLookedAt)
{
    Paint(0x111111);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    Paint(0x222222);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    add_layer({20, 20, 30, 30}); // would be stored with the frame
    ASSERT_TRUE(movie_read_frame(shown, 1, document.get()));
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    EXPECT_EQ(Stored(0), 0x111111u);
    EXPECT_EQ(Painted(), 0x111111u);
}

TEST_F(Movies, ShowTheFrameBeforeThroughTracingPaper)
{
    Paint(0x000000);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    ShownPixels view(*document);
    view.Show(0x10000);
    EXPECT_EQ(view.At(5, 5) & 0xFFFFFF, 0xFFFFFFu);
    tracing_paper_on() = true;
    movie_refresh_current_frame();
    view.Show(0x10000);
    tracing_paper_on() = false;
    EXPECT_EQ(view.At(5, 5) & 0xFFFFFF, 0x7F7F7Fu);
    EXPECT_EQ(view.At(50, 50) & 0xFFFFFF, 0xFEFEFEu);
}

TEST_F(Movies, BecomeAnimatedGifPictures)
{
    Paint(0xFF0000);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    Paint(0x0000FF);
    ASSERT_TRUE(movie_store_current_frame(shown));
    gif_export_options options;
    options.timing = {.delay = 25, .disposal = 2};
    options.loop = true;
    options.loop_count = 3;
    std::stringstream stream;
    ASSERT_TRUE(write_gif_animation(stream, *shown, options));

    const std::string file = stream.str(), control("\x21\xF9\4\x08\x19\0\0\0\x2C", 9);
    EXPECT_EQ(file.substr(0, 6), "GIF89a");
    EXPECT_EQ(file.substr(13 + 3 * 64, 19), std::string("\x21\xFF\x0BNETSCAPE2.0\3\1\3\0\0", 19));
    const size_t first = file.find(control), second = file.find(control, first + 1);
    EXPECT_EQ(first, 13u + 3 * 64 + 19);
    ASSERT_NE(second, std::string::npos);
    EXPECT_EQ(file.find(control, second + 1), std::string::npos);
    // A file of the second picture alone
    std::istringstream last(file.substr(0, first) + file.substr(second));
    gif_reader reader(last);
    ASSERT_EQ(reader.Open(), gif_reader::state::sound);
    std::vector<uint8_t> row(size_t(reader.width()));
    ASSERT_EQ(reader.ReadRow(row), gif_reader::row::read);
    EXPECT_EQ(reader.palette()[row[5]], 0x0404FCu);
    EXPECT_EQ(reader.palette()[row[50]], 0xFFFFFFu);
    EXPECT_EQ(shown->current_frame, 1);
}
