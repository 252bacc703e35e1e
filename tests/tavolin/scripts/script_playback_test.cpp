#include "tavolin/scripts/script_playback.h"

#include "platform/screen/answers.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"

#include <stdexcept>

namespace
{

// Numbers that no command of the program has.
constexpr uint16_t note_opcode = 123, layer_note_opcode = 0, quiet_note_opcode = 114;
constexpr int16_t missing_note = 99, last_note = 98; // the program is told to end

std::vector<int16_t> played;
int16_t nested_note = 0; // starts a script of its own

std::unique_ptr<ScriptSession> script_of(const std::vector<int16_t>& notes, uint16_t opcode = note_opcode)
{
    const auto written = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    for (const int16_t note : notes) {
        session_put_header(*written, {opcode, 0, 10});
        session_put_short(*written, note);
    }
    session_finish(*written);
    return session_reopen(*written);
}

bool note_command(const ScriptCall& call)
{
    int16_t note = 0;
    if (!session_get_short(*call.session, note))
        return false;
    played.push_back(note);
    if (note == missing_note)
        return false;
    if (note == last_note)
        throw std::runtime_error("told to end");
    if (note == nested_note)
        playback_start(script_of({70, 71}), PlaybackMode::Script);
    return note >= 0;
}

struct ScriptPlayback : testing::Test {
    ScriptPlayback()
    {
        InitGraf(nullptr);
        session_init();
        register_script_opcode(note_opcode, note_command, ScriptNeeds::Nothing);
        register_script_opcode(layer_note_opcode, note_command, ScriptNeeds::CurrentLayer);
        played.clear();
        nested_note = 0;
    }

    static void Dispatch(uint16_t what, uint32_t message = 0)
    {
        static IdleState idle;
        EventRecord event = {};
        event.what = what;
        event.message = message;
        MainDispatcher::Instance().DispatchEvent(event, &idle);
    }

    MemoryScreen screen{640, 480};
};

TEST_F(ScriptPlayback, PlaysARecordWheneverTheProgramIsIdle)
{
    nested_note = 2;
    ASSERT_TRUE(playback_start(script_of({1, 2, 3}), PlaybackMode::Script));
    EXPECT_TRUE(menu_bar_is_modal());
    Dispatch(nullEvent);
    EXPECT_EQ(played, std::vector<int16_t>{1});
    for (int i = 0; i < 10; ++i)
        Dispatch(nullEvent);
    EXPECT_EQ(played, (std::vector<int16_t>{1, 2, 70, 71, 3}));
    EXPECT_FALSE(is_script_playing());
    EXPECT_FALSE(menu_bar_is_modal());
}

TEST_F(ScriptPlayback, StopsForEscape)
{
    playback_start(script_of({1, 2, 3}), PlaybackMode::Script);
    Dispatch(nullEvent);
    Dispatch(keyDown, 27);
    Dispatch(nullEvent);
    EXPECT_EQ(played, std::vector<int16_t>{1});
    EXPECT_FALSE(is_script_playing());
}

TEST_F(ScriptPlayback, CanBeEndedAfterTheProgramLeftItsRecord)
{
    playback_start(script_of({last_note}), PlaybackMode::Script);
    EXPECT_THROW(Dispatch(nullEvent), std::runtime_error);
    playback_end(true);
    EXPECT_FALSE(is_script_playing());
}

TEST_F(ScriptPlayback, EndsAtWhatTheProgramCannotDoAndSaysSo)
{
    register_script_keyword("take_a_note", note_command);
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {});
    playback_start(script_of({1, missing_note, 3}), PlaybackMode::Script);
    for (int i = 0; i < 4; ++i)
        Dispatch(nullEvent);
    EXPECT_EQ(played, (std::vector<int16_t>{1, missing_note}));
    EXPECT_FALSE(is_script_playing());
    set_alerts_silenced(true);
    EXPECT_FALSE(has_queued_answer(Question::Alert));
    ASSERT_FALSE(asked_questions().empty());
    EXPECT_NE(asked_questions().back().find(L"Take A Note"), std::wstring::npos);
    clear_queued_answers();
}

TEST_F(ScriptPlayback, GoesStepByStepButNotIntoStrokes)
{
    register_script_opcode(quiet_note_opcode, note_command, ScriptNeeds::Quiet);
    playback_start(script_of({1, 2}, quiet_note_opcode), PlaybackMode::Script);
    set_single_step(true);
    Dispatch(nullEvent);
    EXPECT_TRUE(is_script_playing()) << "what steps do not count";
    playback_end(true);

    playback_start(script_of({3, 4}), PlaybackMode::Script);
    set_single_step(true);
    Dispatch(nullEvent);
    EXPECT_TRUE(is_playback_paused());
    EXPECT_FALSE(menu_bar_is_modal()) << "the painter goes on working";
    Dispatch(nullEvent);
    EXPECT_EQ(played, (std::vector<int16_t>{1, 3}));
    resume_playback();
    Dispatch(nullEvent);
    EXPECT_EQ(played, (std::vector<int16_t>{1, 3, 4}));
    playback_end(true);
    EXPECT_FALSE(menu_bar_is_modal());
}

TEST_F(ScriptPlayback, PassesOverWhatHasNothingToWorkOn)
{
    playback_start(script_of({1}), PlaybackMode::Script);
    EXPECT_TRUE(play_script_now(script_of({5, 6}, layer_note_opcode), PlaybackMode::Script)) << "without a layer";
    EXPECT_TRUE(play_script_now(script_of({8, -1, 9}), PlaybackMode::Script)) << "ends where a command fails";
    EXPECT_EQ(played, (std::vector<int16_t>{8, -1}));
    EXPECT_TRUE(is_script_playing()) << "the other one waits";
    playback_end(true);
}

} // namespace
