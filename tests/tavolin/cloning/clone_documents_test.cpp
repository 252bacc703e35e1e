#include "tavolin/cloning/clone_documents.h"
#include "tavolin/engine/clone_points.h"

#include "riplib/picture_database.h"
#include "tavolin/document/documents.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

struct ClonedDocument : DocumentOnScreen {
    ClonedDocument()
    {
        document->SetFileName("photo.jpg");
        document->resolution = 300;
        const std::vector<uint32_t> line(600, 0x204060);
        for (int v = 0; v < 40; ++v)
            document->pixels->pb_put(v, 0, 600, line.data());
    }
    ~ClonedDocument() override
    {
        new_tool(ToolKind::Brush);
        tracing_paper_on() = false;
        clone_points() = {};
    }

    static uint32_t ClonePixel(int h, int v)
    {
        uint32_t pixel = 0;
        current_document()->pixels->pb_get(v, h, 1, &pixel);
        return pixel;
    }
};

TEST_F(ClonedDocument, LooksLikeItsSource)
{
    do_clone();
    ASSERT_NE(current_document(), document);
    EXPECT_EQ(clone_points().clone_source, document);
    EXPECT_STREQ(current_document()->file_name.GetUTF8(), "Clone of photo.jpg");
    EXPECT_EQ(current_document()->resolution, 300);
    EXPECT_EQ(ClonePixel(300, 10), 0x204060u);
    EXPECT_EQ(ClonePixel(300, 40), 0xFFFFFFu);
    EXPECT_TRUE(current_document()->modified);
}

TEST_F(ClonedDocument, IsBlankUnderTracingPaperToBeginWith)
{
    quick_clone({});
    ASSERT_NE(current_document(), document);
    EXPECT_EQ(clone_points().clone_source, document);
    EXPECT_EQ(ClonePixel(300, 10), 0xFFFFFFu);
    EXPECT_TRUE(tracing_paper_on());
    EXPECT_EQ(current_tool_kind(), ToolKind::Cloner);
    EXPECT_FALSE(current_document()->modified);
}

TEST_F(ClonedDocument, ShowsItsSourceNoLongerWhenThatIsClosed)
{
    quick_clone({.clear_image = 1, .tracing_paper = 1});
    canvas* const clone = current_document();
    screen.RunUntilIdle();
    ASSERT_TRUE(close_document(document, false));
    document = clone;
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(300, 10) & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(ClonedDocument, LiesOverItsSourceWhateverWasClonedBefore)
{
    current_variant().clone_type = CloneType::NormalClone1;
    clone_points().point_count = 1;
    clone_points().clone_source = document;
    add_clone_point({10, 20});
    set_next_clone_destination({90, 200});
    quick_clone({.clear_image = 1, .tracing_paper = 1, .switch_brush = 0, .clone_color = 1});
    EXPECT_TRUE(tracing_paper_on());
    EXPECT_TRUE(current_variant().clone_sample);
    Stroke({At(250, 20), At(300, 20), At(350, 20)});
    EXPECT_EQ(ClonePixel(300, 20) & 0xFFFFFF, 0x204060u);
}

TEST_F(ClonedDocument, AloneLiesUnderTracingPaper)
{
    quick_clone({.clear_image = 1, .tracing_paper = 1});
    canvas* const clone = current_document();
    screen.RunUntilIdle();
    const uint32_t traced = Shown(300, 10) & 0xFFFFFF;
    EXPECT_NE(traced, 0xFFFFFFu);
    ASSERT_TRUE(open_document_window(new_document(300, 600, L"", 0xFFFFFF, false)));
    screen.RunUntilIdle();
    document = current_document();
    EXPECT_EQ(Shown(300, 10) & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_FALSE(tracing_paper_shown());
    show_tracing_paper(false); // it is so already
    EXPECT_TRUE(tracing_paper_shown(clone));

    quick_clone({.clear_image = 1, .tracing_paper = 1});
    EXPECT_TRUE(tracing_paper_shown());
    EXPECT_FALSE(tracing_paper_shown(clone)) << "it would show another source";
}

// Several points belong to other pictures than one of the same size.
TEST_F(ClonedDocument, LiesOverItsSourceWhateverTheBrushDidWithOthers)
{
    set_clone_type(uint8_t(CloneType::ScaleClone2), true, true);
    quick_clone({.clear_image = 1, .tracing_paper = 1, .switch_brush = 0, .clone_color = 1});
    EXPECT_EQ(current_variant().clone_type, CloneType::NoOffsetClone0);
    EXPECT_TRUE(tracing_paper_on());
}

// As on another day: the last stroke copied from elsewhere.
TEST_F(ClonedDocument, GoesOnWithTheSourceThatIsChosen)
{
    canvas* const painting = new_document(300, 600, L"", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(painting));
    set_clone_type(uint8_t(CloneType::NormalClone1), true, true);
    clone_points().clone_source = document;
    add_clone_point({10, 20});
    set_next_clone_destination({90, 200});
    choose_clone_source(*document);
    EXPECT_EQ(clone_points().base_offset_h, 0);
    EXPECT_TRUE(tracing_paper_available());
}

TEST_F(ClonedDocument, OfARecordingIsPaintedFromItsOwnSource)
{
    session_init();
    const auto recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    recorded->live = true;
    record_start_time();
    quick_clone({});
    recorded->live = false;
    session_finish(*recorded);
    ASSERT_EQ(clone_points().clone_source, document);

    canvas* const other = new_document(200, 400, L"", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(other));
    ASSERT_TRUE(play_script_now(session_reopen(*recorded), PlaybackMode::Script));
    EXPECT_EQ(current_document()->width, 400);
    EXPECT_EQ(clone_points().clone_source, other);
    EXPECT_TRUE(tracing_paper_on());
}

TEST_F(ClonedDocument, KeepsBothEndsOfALongName)
{
    const std::string name = std::string(40, 'a') + std::string(40, 'b');
    document->SetFileName(name);
    do_clone();
    const std::string title = current_document()->file_name.GetUTF8();
    EXPECT_EQ(title, "Clone of " + std::string(21, 'a') + "..." + std::string(30, 'b'));
}

} // namespace
