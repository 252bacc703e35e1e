#include "platform/screen/answers.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/modified.h"
#include "tavolin/scripts/script_commands.h"
#include "tests/tavolin/io/movie_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

// A recording has painted a line in its picture, and pauses before the next one. The painter opens another picture.
// What is done is recorded meanwhile.
struct PausedScript : DocumentOnScreen {
    PausedScript()
    {
        session_init();
        document->SetFileName("First");
        recorded->live = recorded->save_without_name = true;
        playback_start(script_of("start_random 1\n" + line(50) + line(150)), PlaybackMode::Script);
        while (document->history.undo.empty())
            playback_idle_step();
        pause_playback();
        PlayOn();
        EXPECT_TRUE(is_playback_paused());
        other = new_document(300, 600, "Second", 0xFFFFFF, false);
        EXPECT_TRUE(open_document_window(other));
    }

    static std::string line(int v)
    {
        const std::string y = std::to_string(v);
        return "stroke_start\npnt x 50 y " + y + " time 0\npnt x 550 y " + y + " time 9\nstroke_end\n";
    }
    static void PlayOn()
    {
        while (is_script_playing())
            playback_idle_step();
    }

    const std::unique_ptr<ScriptSession> recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    canvas* other = nullptr;
};

} // namespace

TEST_F(PausedScript, GoesOnInItsOwnPicture)
{
    resume_playback();
    PlayOn();
    EXPECT_EQ(current_document(), document);
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(document->history.undo.size(), 2u);
    EXPECT_TRUE(other->history.undo.empty());
}

TEST_F(PausedScript, GoesOnInTheFrameThatItWasIn)
{
    const ScratchFolder folder;
    movie* const shown = make_movie(*document, folder.path / "movie.frm");
    set_current_picture(document);
    ASSERT_TRUE(movie_go_to_frame(shown, 1, true));
    resume_playback();
    PlayOn();
    EXPECT_EQ(shown->current_frame, 0);
    EXPECT_EQ(Pixel(300, 50), 0u);
    EXPECT_EQ(Pixel(300, 150), 0u);
}

TEST_F(PausedScript, PaintsItsStrokesToTheEndWhileAKeyThatClosedAMenuIsStillDown)
{
    resume_playback();
    screen.PressKey(VK_ESCAPE);
    MSG taken;
    ASSERT_TRUE(PeekMessage(&taken, nullptr, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE));
    PlayOn();
    screen.ReleaseKey(VK_ESCAPE);
    EXPECT_EQ(Pixel(300, 150), 0u);
}

TEST_F(PausedScript, LeavesOutWhatWasMeantForAClosedPicture)
{
    ASSERT_TRUE(close_document(document, false));
    document = nullptr;
    ASSERT_TRUE(open_document_window(new_document(300, 600, "Third", 0xFFFFFF, false))); // in the same memory, perhaps
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {});
    resume_playback();
    PlayOn();
    set_alerts_silenced(true);
    for (const canvas* const open : open_documents())
        EXPECT_TRUE(open->history.undo.empty());
    ASSERT_FALSE(asked_questions().empty());
    EXPECT_NE(asked_questions().back().find(L"First"), std::wstring::npos);
    clear_queued_answers();
}
