#pragma once

#include "tavolin/io/movies/movie.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <filesystem>

// The document becomes the first frame of a movie, whose new frames are blank.
inline movie* make_movie(canvas& first_frame, const std::filesystem::path& file, FrameKind kind = FrameKind::Full)
{
    EXPECT_TRUE(FrameStack::Create(file.wstring(), {first_frame.height, first_frame.width, kind}));
    first_frame.paper_color = 0xFFFFFF;
    movie_attach(std::make_unique<movie>(FrameStack::Open(file.wstring()), 2), first_frame);
    first_frame.frame_of->clear_new_frames = true;
    return first_frame.frame_of;
}

struct MoviesOnScreen : DocumentOnScreen {
    ScratchFolder folder;
    movie* const shown = make_movie(*document, folder.path / "movie.frm");
};

struct PaintedMovies : Painter {
    ScratchFolder folder;
    movie* const shown = make_movie(*document, folder.path / "movie.frm");
};
