#include "platform/screen/answers.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/save_format.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/io/movies/movie_window.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/open_by_type.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/views/closing_question.h"
#include "tests/tavolin/colour/exchanged_profile.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/failing_memory.h"
#include "tests/tavolin/io/movie_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <gtest/gtest.h>

#include <fstream>

namespace
{

// The document is the first frame of a movie.
struct Movies : DocumentTest {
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
    movie* const shown = make_movie(*document, folder.path / "movie.frm");
};

struct MovieDialogs : Movies, ShippedDialogs {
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

TEST_F(Movies, AskBeforeAKeptSelectionIsGoneThatNoFrameHolds)
{
    Feature::Instance().Add("ft_RIFF");
    EXPECT_TRUE(confirm_close_document(*document));
    new_mask_channel(document.get(), document.get(), L"Panel");
    queue_answer(Question::File, {}); // the painter thinks better of it
    EXPECT_FALSE(confirm_close_document(*document));

    const std::wstring picture = (folder.path / "frame.rif").wstring();
    const TNxStringUTF8 movie_file = document->GetFilePath();
    queue_answer(Question::File, {0, picture});
    EXPECT_TRUE(confirm_close_document(*document));
    EXPECT_EQ(document->GetFilePath(), movie_file) << "quitting may be cancelled at another picture";
    queue_answer(Question::File, {});
    EXPECT_TRUE(confirm_close_document(*document)) << "there is nothing more to save";
    clear_queued_answers();
    const Owned<canvas> read(open_document_by_type({.path = picture}));
    ASSERT_TRUE(read);
    EXPECT_EQ(list_count(&read->mask_channels), 1);
}

TEST_F(Movies, StayWhatTheyAreWhenAScriptSavesAFrame)
{
    session_init();
    const std::string file = (folder.path / "frame.rif").string();
    const TNxStringUTF8 movie_file = document->GetFilePath();
    play_text("save_as \"" + file + "\" type 1 flags 1\n");
    EXPECT_TRUE(std::filesystem::exists(file));
    EXPECT_EQ(document->GetFilePath(), movie_file);
}

TEST_F(Movies, PutFramesInAnotherOrder)
{
    for (const uint32_t frame : {0, 1, 2, 3}) {
        ASSERT_TRUE(movie_go_to_frame(shown, int(frame), true));
        Paint(frame);
    }
    move_movie_frame(0, 2);
    EXPECT_EQ(shown->current_frame, 3);
    move_movie_frame(3, 1);
    EXPECT_EQ(shown->current_frame, 1);
    EXPECT_EQ(Painted(), 3u);
    EXPECT_EQ((std::vector{Stored(0), Stored(1), Stored(2), Stored(3)}), (std::vector<uint32_t>{1, 3, 2, 0}));
}

TEST_F(MovieDialogs, AskForNothingThatAPictureOfTheFrameHas)
{
    Feature::Instance().Add("ft_RIFF");
    new_mask_channel(document.get(), document.get(), L"Panel");
    mark_document_modified(document.get(), true);
    constexpr int16_t current_frame = 3;
    Answer({current_frame}, VK_RETURN);
    queue_answer(Question::File, {0, (folder.path / "frame.rif").wstring()});
    save_movie_as();
    EXPECT_TRUE(confirm_close_document(*document));

    mark_document_modified(document.get(), true);
    queue_answer(Question::File, {});
    EXPECT_FALSE(confirm_close_document(*document));
}

TEST_F(MovieDialogs, SaveFramesInTouchModeAsElsewhere)
{
    Feature::Instance().Add("ft_RIFF");
    Paint(0x112233);
    touch_save_command();
    EXPECT_EQ(document->file_name, "movie.frm");
    EXPECT_EQ(Stored(0), 0x112233u);
    constexpr int16_t current_frame = 3;
    Answer({current_frame}, VK_RETURN);
    queue_answer(Question::File, {0, (folder.path / "frame.rif").wstring()});
    touch_save_as_command();
    EXPECT_TRUE(std::filesystem::exists(folder.path / "frame.rif"));
    EXPECT_EQ(document->file_name, "movie.frm");
}

TEST_F(MovieDialogs, ProposeTheNewFrameThatIsShown)
{
    for (const uint32_t frame : {0, 1, 2}) {
        ASSERT_TRUE(movie_go_to_frame(shown, int(frame), true));
        Paint(frame);
    }
    ASSERT_TRUE(movie_go_to_frame(shown, 3, true));
    movie_last_frame();
    EXPECT_EQ(shown->current_frame, 3) << "it is the last one already";
    screen.TypeKey(VK_RETURN);
    delete_movie_frames();
    EXPECT_EQ(shown->FrameCount(), 3);
    EXPECT_EQ(shown->current_frame, 2);
    EXPECT_EQ(Painted(), 2u);

    ASSERT_TRUE(movie_go_to_frame(shown, 3, true));
    Paint(3);
    screen.TypeKey(VK_RETURN);
    erase_movie_frames();
    EXPECT_EQ(Stored(2), 2u);
    EXPECT_EQ(Painted(), 0xFFFFFFu);
}

TEST_F(MovieDialogs, MoveTheGrainThatScriptsPutInItsPlace)
{
    session_init();
    for (const int frame : {1, 2, 0})
        ASSERT_TRUE(movie_go_to_frame(shown, frame, true));
    constexpr int16_t stationary = 3, anywhere = 4, linear = 5;
    Answer({linear}, VK_RETURN);
    set_movie_grain_position();
    std::vector<int> places;
    change_movie_frames(*shown, false, [&](int) {
        play_script_now(script_of("grain_position oper 0 row 5 column 7\n"), PlaybackMode::MovieFrames);
        places.push_back(get_current_paper().offset_h);
        return true;
    });
    EXPECT_EQ(places, (std::vector{7, 10, 13}));

    Answer({anywhere}, VK_RETURN);
    set_movie_grain_position();
    change_movie_frames(*shown, false, [&](int frame) {
        places[size_t(frame)] = get_current_paper().frame_h;
        play_script_now(script_of("start_random 5\n"), PlaybackMode::MovieFrames); // as all recordings begin
        get_current_paper().width = 500;
        return true;
    });
    get_current_paper() = {};
    EXPECT_NE(places[1], places[2]);
    Answer({stationary}, VK_RETURN);
    set_movie_grain_position();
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
    GifExportOptions options;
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
    GifReader reader(last);
    ASSERT_EQ(reader.Open(), GifReader::State::sound);
    std::vector<uint8_t> row(size_t(reader.width()));
    ASSERT_EQ(reader.ReadRow(row), GifReader::Row::read);
    EXPECT_EQ(reader.palette()[row[5]], 0x0404FCu);
    EXPECT_EQ(reader.palette()[row[50]], 0xFFFFFFu);
    EXPECT_EQ(shown->current_frame, 1);
}

TEST_F(MoviesOnScreen, AreOnlyLookedAtWhilePlaying)
{
    const MovieWindow strip;
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    const auto paint = [this](uint32_t colour) {
        document->pixels->pb_put(5, 5, 1, &colour);
        document->modified = true;
    };
    AddLayer()->opacity = 0x8000;
    Stroke({At(50, 100), At(350, 100)});
    paint(0x112233);
    const size_t steps = document->history.undo.size();
    ASSERT_GT(steps, 0u);
    ASSERT_TRUE(movie_store_current_frame(shown));
    std::filesystem::resize_file(shown->frames->Path().GetUTF8(), 20 + document->width * document->height * 4 + 9);
    movie_play(); // until a frame cannot be read
    EXPECT_NEAR(Shown(200, 100) & 0xFF, 0x7F, 2) << "the frame has the layer already, and doesn't get it twice";
    EXPECT_EQ(shown->current_frame, 0);
    EXPECT_EQ(Pixel(5, 5) & 0xFFFFFF, 0x112233u);
    EXPECT_EQ(Pixel(200, 100) & 0xFFFFFF, 0xFFFFFFu) << "the stroke is on its layer alone";
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(MoviesOnScreen, ShowTheFrameThatIsPaintedWhereMemoryRunsOut)
{
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    fill_picture_rect(document, {0, 0, 20, 20}, 0x112233, true, false);
    document->modified = true;
    const auto turn = [this] {
        try {
            movie_go_to_frame(shown, 1 - shown->current_frame);
        } catch (const std::bad_alloc&) { // which the command tells
        }
    };
    try_without_memory(turn, [this] {
        screen.RunUntilIdle();
        EXPECT_EQ(Shown(10, 10) & 0xFFFFFF, shown->current_frame == 0 ? 0xFFFFFFu : 0x112233u);
    });
    memory_ran_out() = false;
}

TEST_F(MoviesOnScreen, AreMadeOfNumberedPicturesAsTheyLook)
{
    const Owned<canvas> picture(new_document(20, 20, "", 0x0080C040, true));
    ASSERT_TRUE(colours_of(*picture).OpenProfileFromMemory(exchanged_profile()));
    for (const char* name : {"look1.png", "look2.png"}) {
        picture->SetFilePath((folder.path / name).wstring());
        save_format_of(*picture).SetType(file_type_id::png);
        ASSERT_EQ(save_document_by_type(picture.get(), {.ask = false}), SaveResult::Saved);
    }
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const int16_t dialogs = OpenResFileW((program / "Resources/11.2/EN/Tavolin.rsr").wstring(), kReadResources);
    const std::wstring made = (folder.path / "look.frm").wstring();
    queue_answer(Question::File, {0, made});
    screen.WhenWaiting([this] {
        screen.TypeKey(VK_RETURN); // in the dialog of the movie's options
        return true;
    });
    EXPECT_TRUE(open_numbered_files(L"look1.png", L"look2.png", folder.path.wstring() + L'/'));
    CloseResFile(dialogs);
    const auto frames = FrameStack::Open(made);
    ASSERT_TRUE(frames && frames->LoadFrame(1));
    std::vector<uint32_t> row(20);
    frames->GetRow(5, row.data());
    EXPECT_EQ(row[5] & 0xFFFFFF, 0x40C080u);
    close_front_document(false);
}

TEST_F(MoviesOnScreen, BecomeNozzlesWithAllTheirFrames)
{
    const auto paint = [this](uint32_t colour) {
        document->pixels->pb_put(5, 5, 1, &colour);
        document->modified = true;
    };
    paint(0x112233);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    paint(0xFF445566); // as clear as a blank frame is
    make_nozzle_from_movie();
    ASSERT_NE(current_document(), document);
    const auto pixel = [](int v, int h) {
        const auto& cells = static_cast<const layer&>(*current_document()->current_layer);
        return cells.pixels->GetPixel(v - cells.origin_v, h - cells.origin_h);
    };
    EXPECT_EQ(pixel(5, 5), 0x112233u);
    EXPECT_EQ(pixel(document->height + 5, 5), 0x445566u);
}

TEST_F(PaintedMovies, TakeTheirCloneSourceAlong)
{
    const Owned<canvas> other(new_document(50, 60, "", 0xFFFFFF, false));
    movie* const source = make_movie(*other, folder.path / "source.frm");
    for (const int frame : {1, 2, 3, 2})
        ASSERT_TRUE(movie_go_to_frame(source, frame, true));
    set_current_document(other.get());
    set_movie_clone_source();

    set_current_document(document);
    ASSERT_TRUE(movie_next_frame(true));
    EXPECT_EQ(source->current_frame, 3);
    const AlertSilence silence;
    ASSERT_TRUE(movie_next_frame(true)); // the source has no more
    EXPECT_EQ(source->current_frame, 3);
    movie_first_frame();
    EXPECT_EQ(source->current_frame, 2);
}

TEST_F(PaintedMovies, KeepTheStepsOfTheFrameThatIsAskedForAgain)
{
    for (const int frame : {1, 0})
        ASSERT_TRUE(movie_go_to_frame(shown, frame, true));
    Use(PlainBrush());
    Stroke({At(50, 100), At(350, 100)});
    const size_t steps = document->history.undo.size();
    ASSERT_GT(steps, 0u);
    movie_first_frame();
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(PaintedMovies, AreClonedAsEachFrameLooks)
{
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    Use(PlainBrush());
    Stroke({At(50, 100), At(350, 100)});
    AddLayer(); // with one, clones are taken from a picture of the whole
    clone_points().clone_source = document;
    const Owned<canvas> painted(new_document(300, 600, "", 0xFFFFFF, false));
    set_current_document(painted.get());
    const auto cloned = [] { return clone_source_look()->pixels->GetPixel(100, 200) & 0xFF; };
    EXPECT_LT(cloned(), 128u);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    EXPECT_EQ(cloned(), 0xFFu);
    set_current_document(document);
    clone_points() = {};
}

TEST_F(MoviesOnScreen, ShowOneFrameThroughAPictureThatIsTraced)
{
    movie_attach(std::make_unique<movie>(FrameStack::Open(shown->frames->Path()), 3), *document);
    movie& traced = *document->frame_of;
    traced.clear_new_frames = true;
    constexpr uint32_t colours[] = {0x0000FF, 0xFF0000, 0x00FF00};
    for (int frame = 0; frame < 3; ++frame) {
        ASSERT_TRUE(movie_go_to_frame(&traced, frame, true));
        fill_picture_rect(document, document->Whole(), colours[frame], true, false);
        mark_document_modified(document, true);
    }
    ASSERT_TRUE(movie_go_to_frame(&traced, 1));
    movie_attach_slots(traced, 1);
    quick_clone({});
    canvas* const painted = current_document();
    ASSERT_NE(painted, document);
    document = painted;
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(300, 150) & 0xFFFFFF, 0xFE7F7Fu);
    EXPECT_EQ(traced.slots[0].pixels->pixels->GetPixel(5, 5) & 0xFFFFFF, 0x00003Fu) << "as its own window shows it";
    tracing_paper_on() = false;
    clone_points() = {};
    new_tool(ToolKind::Brush);
}

// A stroke that is applied to three frames.
struct MoviesOfAStroke : PaintedMovies {
    MoviesOfAStroke()
    {
        for (const int frame : {1, 2, 0})
            EXPECT_TRUE(movie_go_to_frame(shown, frame, true));
    }

    void ApplyStroke()
    {
        recorded_stroke().list.Clear();
        for (int h = 50; h < 350; h += 5)
            recorded_stroke().list.Append(At(h, 100));
        recorded_stroke().list.Center();
        apply_stroke_to_movie();
        recorded_stroke() = {};
    }

    void ExpectOnePartInEachFrame()
    {
        EXPECT_EQ(shown->current_frame, 0);
        for (int frame = 0; frame < 3; ++frame) {
            ASSERT_TRUE(movie_go_to_frame(shown, frame));
            for (int part = 0; part < 3; ++part)
                EXPECT_EQ((Pixel(100 + 100 * part, 100) & 0xFF) < 200, part == frame) << frame << ' ' << part;
        }
    }
};

TEST_F(MoviesOfAStroke, HaveAPartInEachFrame)
{
    Use(PlainBrush());
    ApplyStroke();
    ExpectOnePartInEachFrame();
}

TEST_F(MoviesOfAStroke, KeepTheLayerAboveThemAsItWas)
{
    Use(PlainBrush());
    const layer* const above = new_layer_command(false, true);
    ApplyStroke();
    EXPECT_EQ(document->current_layer, above);
    ExpectOnePartInEachFrame();
}

TEST_F(MoviesOfAStroke, LoseTheLayerThatTheBrushMade)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainWetSubtractive;
    wash.wet = true;
    Use(wash);
    ApplyStroke();
    EXPECT_TRUE(list_is_empty(&document->members));
    ExpectOnePartInEachFrame();
}

TEST_F(MoviesOnScreen, LeaveThePaintingAsItWasThatTheyBeginWith)
{
    delete std::exchange(document->frame_of, nullptr);
    Use(PlainBrush());
    AddLayer()->opacity = 0x8000;
    Stroke({At(50, 100), At(350, 100)});
    const size_t steps = document->history.undo.size();
    ASSERT_TRUE(new_movie_of_look(*document, (folder.path / "played.frm").wstring()));
    const canvas& made = *current_document();
    ASSERT_NE(&made, document);
    ASSERT_TRUE(made.frame_of);
    EXPECT_EQ(made.frame_of->FrameCount(), 1);
    EXPECT_TRUE(list_is_empty(&made.members));
    EXPECT_NEAR(made.pixels->GetPixel(100, 200) & 0xFF, 0x7F, 1) << "as it looks, and not twice as strong";
    EXPECT_FALSE(document->frame_of);
    EXPECT_TRUE(document->modified);
    EXPECT_EQ(document->history.undo.size(), steps);
}

// A tenth of a second of each stroke goes into a frame.
struct MoviesOfScripts : PaintedMovies {
    MoviesOfScripts()
    {
        session_init();
        Use(PlainBrush());
    }
    ~MoviesOfScripts() override { playback_options() = before; }

    static std::string Across(int v, int start)
    {
        std::string lines = "stroke_start\n";
        for (int i = 0; i < 12; ++i)
            lines += "pnt x " + std::to_string(50 + 20 * i) + " y " + std::to_string(v) + " time " +
                     std::to_string(start + 3 * i) + "\n";
        return lines + "stroke_end\n";
    }
    bool IsPainted(int v) const { return (Pixel(150, v) & 0xFF) < 128; }

    // Its rows begin 50 above the document.
    const std::string new_layer_text = "create_floater x 0 y 0 width 600 height 300\n";

    const PlaybackOptions before = std::exchange(playback_options(), {.step_movie = true, .frame_ticks = 6});
};

TEST_F(MoviesOfScripts, LackWhatThePainterHadTakenBack)
{
    play_text(Across(50, 1000) + Across(100, 2000) + "undo\n" + Across(150, 3000));
    EXPECT_GT(shown->FrameCount(), 10);
    EXPECT_TRUE(IsPainted(50));
    EXPECT_FALSE(IsPainted(100));
    EXPECT_TRUE(IsPainted(150));
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(MoviesOfScripts, KeepTheirFramesWhenTheScriptMadeLayers)
{
    play_text(new_layer_text + Across(100, 1000) + Across(150, 2000));
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_TRUE(IsPainted(50) && IsPainted(100));
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    EXPECT_FALSE(IsPainted(100));
}

TEST_F(MoviesOfScripts, HaveTheLayersOfAScriptInEachFrameOnce)
{
    for (const int frame : {1, 2, 0})
        ASSERT_TRUE(movie_go_to_frame(shown, frame, true));
    layer* const kept = AddLayer();
    set_current_layer(document, nullptr);
    change_movie_frames(*shown, false, [this](int) {
        return play_script_now(script_of(new_layer_text + Across(100, 1000) + "floating_opacity 0.5\n"),
                               PlaybackMode::MovieFrames);
    });
    EXPECT_EQ(document->members.next, kept);
    EXPECT_EQ(document->members.prev, kept);
    for (const int frame : {1, 2, 0}) {
        ASSERT_TRUE(movie_go_to_frame(shown, frame));
        EXPECT_NEAR(Pixel(150, 50) & 0xFF, 0x7F, 1) << frame;
    }
}

TEST_F(PaintedMovies, KeepALayerThatAScriptMakesAnew)
{
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    set_current_layer(document, AddLayer());
    change_movie_frames(*shown, false, [](int) { return collapse_layers(); });
    EXPECT_FALSE(list_is_empty(&document->members));
}

TEST_F(PaintedMovies, ShowHowAScriptPaints)
{
    session_init();
    Use(PlainBrush());
    const std::filesystem::path text = folder.path / "script.txt";
    std::ofstream lines(text);
    lines << "stroke_start\n";
    for (int i = 0; i < 12; ++i)
        lines << "pnt x " << 50 + 20 * i << " y 100 time " << 1000 + 3 * i << "\n"; // a twentieth of a second
    lines << "stroke_end\n";
    lines.close();
    const auto script = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    ASSERT_TRUE(script_import_text(*script, text.wstring()));
    session_finish(*script);

    const PlaybackOptions before = std::exchange(playback_options(), {.step_movie = true, .frame_ticks = 12});
    play_script_now(session_reopen(*script), PlaybackMode::Script);
    playback_options() = before;

    EXPECT_EQ(shown->current_frame, 3) << "33 ticks of painting, and what is left";
    for (int frame = 0; frame < 4; ++frame) {
        ASSERT_TRUE(movie_go_to_frame(shown, frame));
        EXPECT_LT(Pixel(60, 100) & 0xFF, 128u) << frame;
        EXPECT_EQ((Pixel(150, 100) & 0xFF) < 128, frame > 0) << frame;
        EXPECT_EQ((Pixel(260, 100) & 0xFF) < 128, frame > 1) << frame;
    }
}
