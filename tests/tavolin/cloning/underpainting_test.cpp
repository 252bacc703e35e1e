#include "tavolin/cloning/underpainting.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_library.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/platform/temporary_folder.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <algorithm>
#include <array>

namespace
{

struct UnderpaintingOfDocument : DocumentOnScreen {
    UnderpaintingOfDocument()
    {
        std::vector<uint32_t> row(size_t(document->width));
        for (int v = 0; v < document->height; ++v) {
            for (int h = 0; h < document->width; ++h)
                row[size_t(h)] = uint32_t(h * 255 / document->width) << 16 | uint32_t(v * 255 / document->height) << 8;
            document->pixels->pb_put(v, 0, document->width, row.data());
        }
        before = Pixels(*document);
    }
    ~UnderpaintingOfDocument() override { get_underpainting().Commit(); }

    std::vector<uint32_t> before;
    Underpainting& underpainting = get_underpainting();
};

TEST_F(UnderpaintingOfDocument, BeginsEveryTryWithThePictureAsItWas)
{
    underpainting.values.brightness = 80;
    underpainting.Refresh();
    EXPECT_NE(Pixels(*document), before);
    underpainting.values.brightness = 50;
    underpainting.values.saturation = 0.5;
    underpainting.Refresh();
    EXPECT_EQ(document->history.undo.size(), 1u);
    underpainting.values.saturation = 0;
    underpainting.Refresh();
    EXPECT_EQ(Pixels(*document), before);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(UnderpaintingOfDocument, IsFinalOnceThePainterGoesOn)
{
    underpainting.values.contrast = 70;
    underpainting.Refresh();
    ASSERT_TRUE(underpainting.IsPending());
    Stroke({At(100, 100), At(200, 100)});
    const std::vector<uint32_t> painted = Pixels(*document);
    underpainting.Settle();
    EXPECT_EQ(underpainting.values, UnderpaintingValues{});
    underpainting.Revert();
    EXPECT_EQ(Pixels(*document), painted);
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(Pixels(*document), before);
}

TEST_F(UnderpaintingOfDocument, TakesOneColourForAll)
{
    underpainting.scheme = 1;
    underpainting.Refresh();
    const std::vector<uint32_t> pixels = Pixels(*document);
    EXPECT_EQ(std::ranges::count(pixels, pixels.front()), std::ptrdiff_t(pixels.size()));
    underpainting.Revert();
    EXPECT_EQ(Pixels(*document), before);
}

TEST_F(UnderpaintingOfDocument, FadesIntoThePaperAtItsEdges)
{
    for (const FadedEdge edge : {FadedEdge::Rectangle, FadedEdge::Oval, FadedEdge::Jagged}) {
        underpainting.edge = edge;
        underpainting.edge_amount = 0.5;
        underpainting.Refresh();
        EXPECT_EQ(Pixel(0, 0) & 0xFFFFFF, document->paper_color) << int(edge);
        EXPECT_EQ(Pixel(300, 150), before[size_t(150 * document->width + 300)]) << int(edge);
    }
}

TEST_F(UnderpaintingOfDocument, KeepsWhatIsSelectedWhenItsEdgesFade)
{
    select_shape(document, Path().Ellipse({200, 50, 200, 200}), SelectionMode::Replace);
    underpainting.edge = FadedEdge::Rectangle;
    underpainting.edge_amount = 0.2;
    underpainting.Refresh();
    EXPECT_EQ(Pixel(300, 150), before[size_t(150 * document->width + 300)]);
    EXPECT_EQ(Pixel(100, 150), document->paper_color);
    EXPECT_EQ(document->pixels->GetPixel(150, 100) >> 24, 255u) << "the selection stays";
}

TEST_F(UnderpaintingOfDocument, FadesALayerIntoNothing)
{
    layer* const painted = AddLayer();
    const std::vector<uint32_t> row(size_t(painted->width), 0x808080);
    for (int v = 0; v < painted->height; ++v)
        painted->pixels->pb_put(v, 0, painted->width, row.data());
    painted->bounds = document->Whole();
    underpainting.edge = FadedEdge::Rectangle;
    underpainting.Refresh();
    const std::vector<uint32_t> pixels = Pixels(*painted);
    EXPECT_GT(pixels.front() >> 24, 200u);
    EXPECT_EQ(pixels[size_t(150 * painted->width + 300)], 0x808080u);
    EXPECT_EQ(Pixels(*document), before);
}

// Effects work within the bounds of a layer: with a try that is taken back they return, whether scripts know it or not.
TEST_F(UnderpaintingOfDocument, TakesTriesBackWithTheBoundsOfTheirLayer)
{
    session_init();
    layer* const painted = AddLayer();
    const std::vector<uint32_t> row(100, 0x808080);
    painted->pixels->pb_put(150, 200, 100, row.data());
    for (const bool is_told : {false, true}) {
        painted->bounds = document->Whole();
        underpainting.values.brightness = 80;
        underpainting.Refresh();
        if (is_told)
            write_held_records();
        underpainting.values.brightness = UnderpaintingValues().brightness;
        underpainting.Refresh();
        EXPECT_EQ(painted->bounds, document->Whole());
    }
}

TEST_F(UnderpaintingOfDocument, IsPlayedAsItWasLeft)
{
    session_init();
    write_held_records(); // of what was done before
    const std::unique_ptr<ScriptSession> recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    underpainting.values = {.brightness = 61.7, .hue = 0.1234567, .smart_blur = 0.31};
    underpainting.Refresh();
    underpainting.scheme = 3;
    underpainting.edge = FadedEdge::Jagged;
    underpainting.Refresh();
    write_held_records(); // as when a colour is chosen, which ends no try
    underpainting.edge_amount = 0.4321;
    underpainting.Refresh();
    write_held_records();
    recorded->live = false;
    session_finish(*recorded);
    const std::vector<uint32_t> prepared = Pixels(*document);
    undo_last(false);
    ASSERT_EQ(Pixels(*document), before);
    underpainting.Commit();
    underpainting.values.contrast = 80; // which the painter only tries
    underpainting.Refresh();

    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(Pixels(*document), prepared);
    EXPECT_EQ(document->history.undo.size(), 1u);
}

// It does not hold the try before, and could not take it back where it plays.
TEST_F(UnderpaintingOfDocument, IsFinalOnceARecordingBegins)
{
    session_init();
    const TemporaryFolder folder;
    current_script_library() = ScriptLibrary::Open(std::filesystem::path(folder / "Scripts").wstring());
    underpainting.values.brightness = 80;
    underpainting.Refresh();
    ASSERT_TRUE(start_script_recording(false));
    underpainting.Settle();
    underpainting.values.contrast = 70;
    underpainting.Refresh();
    EXPECT_EQ(document->history.undo.size(), 2u);
    write_held_records();
    const std::string recorded = text_of(*open_script(list_scripts(current_script_place()).front().script));
    EXPECT_NE(recorded.find("\nunderpainting "), recorded.npos) << recorded;
    EXPECT_EQ(recorded.find("undo"), recorded.npos) << recorded;
    finish_script_recording();
    current_script_library().reset();
}

TEST_F(UnderpaintingOfDocument, PlaysTheColoursOfAPictureThatIsGone)
{
    session_init();
    canvas* const painted = document;
    canvas* const model = new_document(40, 40, L"", 0x804020, false);
    model->pixels->pb_put(0, 0, 4, std::array<uint32_t, 4>{0x102030, 0x90E0F0, 0xFFFFFF, 0x112200}.data());
    ASSERT_TRUE(open_document_window(model));
    set_current_picture(painted);
    write_held_records();
    const std::unique_ptr<ScriptSession> recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    underpainting.model = model;
    underpainting.Refresh();
    write_held_records();
    recorded->live = false;
    session_finish(*recorded);
    const std::vector<uint32_t> prepared = Pixels(*document);
    ASSERT_NE(prepared, before);
    undo_last(false);
    model->modified = false;
    close_document(model, false);
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(Pixels(*document), prepared);
}

} // namespace
