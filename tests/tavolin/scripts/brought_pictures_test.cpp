#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/held_pictures.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "riplib/picture_database.h"

namespace
{

// What a recording used is gone, or another picture, by the time that it is played.
struct BroughtPictures : DocumentOnScreen {
    BroughtPictures()
    {
        session_init();
        Feature::Instance().Remove("SDIApplication"); // several documents
        get_clipboard_contents().Clear();
    }
    ~BroughtPictures() override { get_clipboard_contents().Clear(); }

    void Record()
    {
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        recorded->storage->begins_with_all_in_hand = true;
        record_start_random();
        record_picture_name();
    }

    void TakeEverythingBack()
    {
        steps = document->history.undo.size();
        recorded->live = false;
        session_finish(*recorded);
        while (!document->history.undo.empty())
            undo_last(false);
    }

    void Play() { play_script_now(session_reopen(*recorded), PlaybackMode::Script); }

    std::string PictureFile(const std::string& name, uint32_t colour) const
    {
        const OwnedCruiser<canvas> picture(new_document(40, 60, L"", colour, false));
        std::ofstream file(folder.path / name, std::ios::binary);
        EXPECT_EQ(write_png_document(file, *picture, {}), SaveResult::Saved);
        return folder.path / name;
    }

    std::vector<uint32_t> Look() const
    {
        reset_impasto_row_cache();
        std::vector<uint32_t> look(size_t(document->width) * size_t(document->height));
        for (int v = 0; v < document->height; ++v)
            composite_row(document, v, 0, document->width, &look[size_t(v) * size_t(document->width)]);
        return look;
    }

    void Copy(uint32_t colour, const Rect& area)
    {
        fill_picture_rect(current_document(), area, colour, true, false);
        make_rectangle_selection(current_document(), area, SelectionMode::Replace);
        ASSERT_TRUE(copy_selection());
        undo_last(false);
        fill_picture_rect(current_document(), area, 0xFFFFFF, true, false);
    }

    ScratchFolder folder;
    AlertSilence silence;
    std::unique_ptr<ScriptSession> recorded;
    size_t steps = 0;
};

TEST_F(BroughtPictures, PhotographsAreThoseThatWerePlaced)
{
    const std::string path = PictureFile("harbour.png", 0x4060C0);
    const Placement where = {transform_at({0, 0}, {100 * 65536, 50 * 65536})};
    Record();
    place_file_by_path(*document, path, where);
    place_file_by_path(*document, path, where);
    const std::vector<uint32_t> painted = Look();
    TakeEverythingBack();
    ASSERT_NE(Look(), painted);

    for (const bool another : {false, true}) {
        another ? void(PictureFile("harbour.png", 0xFF0000)) : void(std::filesystem::remove(path));
        Play();
        EXPECT_EQ(Look(), painted) << another;
        EXPECT_EQ(document->history.undo.size(), steps);
        while (!document->history.undo.empty())
            undo_last(false);
    }
    EXPECT_EQ(pictures_in_script(*session_reopen(*recorded)), "harbour.png");
    const std::string text = text_of(*session_reopen(*recorded));
    const size_t brought = text.find("carried_file");
    EXPECT_EQ(brought, text.rfind("carried_file")) << "once";
    const std::string record = text.substr(brought, text.find("place", brought) - brought);
    EXPECT_EQ(text_of(*script_of(record)), record);
    std::filesystem::remove(path);
}

// Its file is nearer to it than the earlier version that came along.
TEST_F(BroughtPictures, ALaterVersionIsReadFromItsFileWhenTheRecordingIsFull)
{
    const std::string path = PictureFile("harbour.png", 0x4060C0);
    const Placement where = {transform_at({0, 0}, {100 * 65536, 50 * 65536})};
    Record();
    place_file_by_path(*document, path, where);
    PictureFile("harbour.png", 0xFF0000);
    recorded->storage->carried_size = INT64_MAX / 2;
    place_file_by_path(*document, path, where);
    const std::vector<uint32_t> painted = Look();
    TakeEverythingBack();
    Play();
    EXPECT_EQ(Look(), painted);
}

TEST_F(BroughtPictures, SourceImagesAreThoseThatWereChosen)
{
    const std::string path = PictureFile("harbour.png", 0x4060C0);
    Record();
    play_text("source_image \"" + path + "\" opened 0\n");
    ASSERT_TRUE(has_source_image(*document));
    TakeEverythingBack();
    ASSERT_FALSE(has_source_image(*document));
    EXPECT_EQ(steps, 1u);

    std::filesystem::remove(path);
    Play();
    EXPECT_EQ(document->history.undo.size(), steps);
    const layer* const source = source_image(*document);
    ASSERT_TRUE(source);
    uint32_t pixel = 0;
    source->pixels->pb_get(document->height / 2 - source->origin_v, document->width / 2 - source->origin_h, 1, &pixel);
    EXPECT_EQ(pixel, 0x4060C0u);
}

// With no picture open, a photograph is opened and becomes a painting of itself. The painter's own stay as they are.
TEST_F(BroughtPictures, PhotographsThatWereOpenedToBePainted)
{
    const std::string path = PictureFile("harbour.png", 0x4060C0);
    Record();
    play_text("source_image \"" + path + "\" opened 1\n");
    canvas* const painting = current_document();
    ASSERT_NE(painting, document);
    run_negative();
    recorded->live = false;
    session_finish(*recorded);
    ASSERT_TRUE(close_document(painting, false));

    std::filesystem::remove(path);
    Play();
    ASSERT_NE(current_document(), document);
    EXPECT_EQ(current_document()->width, 60);
    EXPECT_TRUE(has_source_image(*current_document()));
    EXPECT_EQ(current_document()->history.undo.size(), 2u);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(BroughtPictures, WhatWasCopiedBeforeIsPasted)
{
    Copy(0x208040, {10, 20, 60, 90});
    Record();
    ASSERT_TRUE(paste_at(100, 100));
    ASSERT_TRUE(paste_at(200, 100));
    const std::vector<uint32_t> painted = Look();
    TakeEverythingBack();

    Copy(0xFF0000, {0, 0, 30, 30});
    const std::string text = text_of(*session_reopen(*recorded));
    EXPECT_EQ(text.find("copied_before"), text.rfind("copied_before")) << "once";
    Play();
    EXPECT_EQ(Look(), painted);
    EXPECT_EQ(document->history.undo.size(), steps);
}

// Its databases begin elsewhere than those of the program's own layers, and strokes count from there.
TEST_F(BroughtPictures, StrokesStayWhereTheyWereOnWhatOtherProgramsCopied)
{
    layer* const copied = new_layer_for_rect(nullptr, {0, 0, 100, 200}, 0xFF000000);
    fill_picture_rect(copied, copied->bounds, 0xF0E0D0, true, false);
    copied->masking_on = copied->extendable = true;
    copied->opacity = 0xFFFF;
    get_clipboard_contents().Take(copied, nullptr);
    Record();
    ASSERT_TRUE(paste_at(200, 100));
    new_tool(ToolKind::Brush);
    Drag({230, 120}, {350, 180});
    const std::vector<uint32_t> painted = Look();
    TakeEverythingBack();
    get_clipboard_contents().Clear();
    Play();
    EXPECT_EQ(Look(), painted);
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_EQ(steps, 2u);
}

// Without the state that it began in, a recording is played with whatever is in hand.
TEST_F(BroughtPictures, OtherRecordingsPasteWhatIsCopiedNow)
{
    Copy(0x208040, {10, 20, 60, 90});
    Record();
    recorded->storage->begins_with_all_in_hand = false;
    ASSERT_TRUE(paste_at(100, 100));
    TakeEverythingBack();
    Copy(0xFF0000, {10, 20, 60, 90});
    Play();
    const auto* const pasted = dynamic_cast<layer*>(document->current_layer);
    ASSERT_TRUE(pasted);
    uint32_t pixel = 0;
    pasted->pixels->pb_get(110 - pasted->origin_v, 110 - pasted->origin_h, 1, &pixel);
    EXPECT_EQ(pixel, 0xFF0000u);
}

TEST_F(BroughtPictures, NothingElseIsPastedWhereThereWasNoRoomForTheCopy)
{
    Copy(0x208040, {10, 20, 60, 90});
    Record();
    recorded->save_without_name = true;
    recorded->storage->carried_size = int64_t(1) << 27;
    ASSERT_TRUE(paste_at(100, 100));
    TakeEverythingBack();
    const std::vector<uint32_t> empty = Look();

    Copy(0xFF0000, {10, 20, 60, 90});
    Play();
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_EQ(Look(), empty);
    const auto* const stand_in = dynamic_cast<layer*>(document->current_layer);
    ASSERT_TRUE(stand_in);
    EXPECT_EQ(stand_in->opacity, 0xFFFF) << "what the script paints there is seen";
}

TEST_F(BroughtPictures, CopiesOfAPictureThatIsClosedByThen)
{
    canvas* const other = new_document(100, 100, L"Other", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(other));
    set_current_picture(document);
    Record();
    recorded->save_without_name = true; // the program's own: it brings copies, but no whole pictures
    set_current_picture(other);
    Copy(0x208040, {10, 20, 60, 90});
    set_current_picture(document);
    ASSERT_TRUE(paste_at(100, 100));
    const std::vector<uint32_t> painted = Look();
    TakeEverythingBack();

    set_current_picture(other);
    fill_picture_rect(other, {10, 20, 60, 90}, 0xFF0000, true, false);
    set_current_picture(document);
    Play();
    EXPECT_EQ(Look()[size_t(110 * document->width + 110)], 0xFF0000u) << "it is still there";
    undo_last(false);

    set_current_picture(other);
    mark_document_modified(other, false);
    ASSERT_TRUE(close_front_document());
    set_current_picture(document);
    Play();
    EXPECT_EQ(Look(), painted);
}

// One is as its file, the other has been painted on, and was open before.
TEST_F(BroughtPictures, OtherPicturesOpenWhereTheyAreNot)
{
    const std::string path = PictureFile("harbour.png", 0x4060C0);
    canvas* const study = new_document(100, 100, L"Study", 0xFFFFFF, false);
    study->SetFileName("../Study");
    ASSERT_TRUE(open_document_window(study));
    fill_picture_rect(study, {10, 10, 50, 50}, 0x208040, true, false);
    mark_document_modified(study, true);
    set_current_picture(document);
    Record();
    set_current_picture(study);
    run_negative();
    ASSERT_TRUE(open_document_by_path(to_wide(path)));
    canvas* const harbour = current_document();
    run_negative();
    const std::vector<uint32_t> painted = Pixels(*study), photograph = Pixels(*harbour);
    set_current_picture(document);
    run_negative();
    set_current_picture(study);
    run_negative();
    run_negative();
    recorded->live = false;
    session_finish(*recorded);
    std::filesystem::remove(path);
    ASSERT_TRUE(close_document(study, false) && close_document(harbour, false));
    ASSERT_EQ(open_documents().size(), 1u);
    EXPECT_NE(text_of(*session_reopen(*recorded)).find("open file: harbour.png"), std::string::npos);
    EXPECT_EQ(pictures_in_script(*session_reopen(*recorded)), "../Study, harbour.png");

    Play();
    ASSERT_EQ(open_documents().size(), 3u);
    EXPECT_EQ(Pixels(*open_documents()[1]), painted);
    EXPECT_EQ(open_documents()[1]->file_name, L"..-Study") << "its folder is the painter's choice";
    EXPECT_EQ(Pixels(*open_documents()[2]), photograph);
    EXPECT_FALSE(open_documents()[2]->from_file) << "no file here is replaced";
    EXPECT_EQ(document->history.undo.size(), 2u);
}

TEST_F(BroughtPictures, OfAScriptThatIsPlayedMeanwhile)
{
    canvas* const study = new_document(100, 100, L"Study", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(study));
    fill_picture_rect(study, {10, 10, 50, 50}, 0x208040, true, false);
    set_current_picture(document);
    const auto end = [this](canvas& closed) {
        set_current_picture(document);
        recorded->live = false;
        session_finish(*recorded);
        ASSERT_TRUE(close_document(&closed, false));
    };
    Record();
    set_current_picture(study);
    run_negative();
    const std::vector<uint32_t> painted = Pixels(*study);
    end(*study);

    const std::unique_ptr<ScriptSession> first = session_reopen(*recorded);
    Record();
    play_script_now(session_reopen(*first), PlaybackMode::Script);
    ASSERT_EQ(open_documents().size(), 2u);
    end(*open_documents()[1]);
    Play();
    ASSERT_EQ(open_documents().size(), 2u);
    EXPECT_EQ(Pixels(*open_documents()[1]), painted);
}

// Scripts can be played with another source, so one that is there stays.
TEST_F(BroughtPictures, CloneSourcesWhereThereIsNone)
{
    const auto open = [this](const wchar_t* name, uint32_t colour) {
        canvas* const opened = new_document(300, 600, name, colour, false);
        EXPECT_TRUE(open_document_window(opened));
        set_current_picture(document);
        return opened;
    };
    canvas* const study = open(L"Study", 0x208040);
    Record();
    choose_clone_source(*study);
    play_text("opac_fill_3 with 2 opacity 1");
    TakeEverythingBack();
    ASSERT_TRUE(close_document(study, false));
    ASSERT_FALSE(clone_points().clone_source);
    Play();
    EXPECT_EQ(current_document(), document);
    EXPECT_EQ(Look()[0], 0x208040u);
    undo_last(false);

    ASSERT_TRUE(close_document(open_documents().back(), false));
    choose_clone_source(*open(L"Another", 0xFF0000));
    Play();
    EXPECT_EQ(Look()[0], 0xFF0000u);
}

const std::string stroke = "stroke_start\npnt x 5 y 20 time 0\npnt x 55 y 20 time 9\nstroke_end\n";

TEST_F(BroughtPictures, WhatWasMeantForAMissingOneIsLeftOutAfterTheKnownOneWasClosed)
{
    canvas* const known = new_document(300, 600, L"Alpha", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(known));
    play_text("picture_name \"Alpha\"\nclose\nchange_file \"Beta\"\n" + stroke);
    EXPECT_EQ(open_documents(), std::vector{document});
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(BroughtPictures, AFileThatIsInFrontAlreadyIsPaintedAfterAMissingOne)
{
    const std::string path = PictureFile("harbour.png", 0xFFFFFF);
    const std::string open = "open \"" + path + "\"\n";
    play_text(open);
    canvas* const harbour = current_document();
    ASSERT_NE(harbour, document);
    play_text("picture_name \"Alpha\"\nchange_file \"Beta\"\n" + stroke + open + stroke);
    EXPECT_EQ(current_document(), harbour);
    EXPECT_EQ(harbour->history.undo.size(), 1u);
}

TEST_F(BroughtPictures, ThePainterGoesOnTracing)
{
    Record();
    set_clone_source_at_click({document, {10, 10}});
    TakeEverythingBack();
    canvas* const study = new_document(300, 600, L"Study", 0x208040, false);
    ASSERT_TRUE(open_document_window(study));
    set_current_picture(document);
    choose_clone_source(*study);
    toggle_tracing_paper(true);
    ASSERT_TRUE(tracing_paper_on());
    Play();
    EXPECT_EQ(clone_points().clone_source, study);
    EXPECT_TRUE(tracing_paper_on());
    toggle_tracing_paper(false);
}

} // namespace
