#pragma once

#include "tavolin/scripts/rect_mapping.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

struct ScriptSession;
struct canvas;
class LayersAboveMovie;

enum class PlaybackMode : int16_t {
    Script = 1,
    Look = 2,
    MovieFrames = 3,
    Hand = 4, // what a recording had in hand before it paused
};

// What this program writes into its scripts. Versions 2 to 7 are those of older programs, and count as older.
inline constexpr int16_t written_script_version = 1, newest_script_version = 100;

// One script that is being played. A script may start another, which runs to its end first.
struct ScriptPlaybackNode {
    ScriptPlaybackNode();
    ~ScriptPlaybackNode();

    std::unique_ptr<ScriptSession> session;
    PlaybackMode mode = PlaybackMode::Script;
    canvas* document = nullptr; // that the script works on
    RectMapping mapping;
    const canvas* mapped_picture = nullptr;  // that the mapping was made for
    bool is_recording = false;               // of a painter's work, and not written to change something
    std::map<std::string, bool> may_replace; // files that it saves: its own, and what the painter was asked about
    std::map<std::string, canvas*> pictures; // by the names that they had when it was recorded; null: could not be made
    std::optional<std::string> missing_picture; // that it works on now; no name: it could not be made
    bool copy_is_missing = false; // what it copied last could not be copied here: the clipboard holds something else
    bool works_in_front = false;  // instead of on the missing one
    int16_t script_version = 0;   // of the program that recorded it, newest_script_version for ours; 0: not told
    std::optional<Point> painted_from; // that the next places count from; none: where the target's pixels begin here
    TNxPoint way_left = {}, way_left_before = {}; // by this record and the last one: see played_way

    // The movie that it plays onto
    std::shared_ptr<const LayersAboveMovie> layers_before;
    uint32_t last_frame_ticks = 0;
    int64_t painted_ticks = 0; // in this frame
    std::optional<int32_t> last_point_ticks;

    // The stroke that is being painted
    bool stroke_open = false;
    bool first_point_pending = false;
    bool skip_points = false;

    std::vector<canvas*> undo_groups; // that it has begun and not ended
};
void end_played_undo_group(ScriptPlaybackNode& node); // the innermost one

struct ScriptCall;
const RectMapping& playback_mapping(const ScriptCall& call);    // inactive for a command that no script plays
std::optional<Point> take_painted_from(const ScriptCall& call); // which was told for this command alone
Point played_way(const ScriptCall& call, int across, int down); // how far something moves here, as one of several steps
const RectMapping& current_picture_mapping(const ScriptCall& call); // others, such as those cloned, keep their size

// Playing a script does again what was recorded, on the current document: one record whenever the event loop has
// nothing else to do, so that the user sees it and can stop it.

// False: the script cannot be opened.
bool playback_start(std::unique_ptr<ScriptSession> script, PlaybackMode mode);

bool is_script_playing();  // and does not pause
void playback_idle_step(); // the event loop's
void request_playback_stop();
int running_playbacks(); // that started each other

// The painter may go on working while a playback pauses. It waits for the end of a stroke.
void pause_playback();
void resume_playback();
bool is_playback_paused();
void set_single_step(bool on); // pauses after each record, but not inside of a stroke
bool is_single_step();

// Scripts whose own document was closed go on with this one, which shows the same.
void go_on_with_document(canvas& document);

// Of the script that plays, or pauses; null: none does.
const ScriptPlaybackNode* current_playback();

// The open picture that had this name when that script was recorded, else one that has it now; null: it is missing.
canvas* picture_in_script(const std::string& name);

// What the script does now is meant for a picture that is not here, and has to be left out. The painter is told.
bool leave_out_for_missing_picture();

// Plays a whole script at once, apart from those that play already. False: it cannot be opened, or was stopped.
bool play_script_now(std::unique_ptr<ScriptSession> script, PlaybackMode mode);

// Whoever has something of the painter's to keep apart from what scripts do names both steps once, in a static object:
// they run before the first script begins, and after the last of those that started each other has ended. Recordings
// leave what is the painter's as it was; other scripts are played to change it.
class PlaybackWatcher
{
public:
    PlaybackWatcher(void (*begins)(PlaybackMode mode), void (*ended)(bool was_recording));
};

// Settings that commands change on their way, and that are the painter's again afterwards. One static object keeps
// them.
template <auto read, auto write>
class KeptWhilePlaying : PlaybackWatcher
{
public:
    KeptWhilePlaying() : PlaybackWatcher(Keep, BringBack) {}

private:
    // What else comes back may be played while this still waits.
    static void Keep(PlaybackMode)
    {
        if (depth++ == 0)
            kept = read();
    }
    static void BringBack(bool was_recording)
    {
        if (--depth > 0)
            return;
        if (was_recording)
            write(*kept);
        kept.reset();
    }

    static inline int depth = 0;
    static inline std::optional<std::remove_cvref_t<decltype(read())>> kept;
};

// Ends the newest playback, or all; not from inside a record, which asks for a stop instead. False: a stop was asked
// for.
bool playback_end(bool all);
