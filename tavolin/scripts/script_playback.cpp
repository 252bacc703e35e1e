#include "tavolin/scripts/script_playback.h"

#include "platform/toolbox/text.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/paused_work.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/scripts/value_descriptors.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/ended_pictures.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

namespace
{

enum PlaybackMessage : int16_t { kNeedsDocument = 173, kNotForMovies = 307, kNotOntoMovies = 404 };

struct Playback {
    std::vector<std::unique_ptr<ScriptPlaybackNode>> running; // the last one plays
    bool stop_requested = false;
    bool busy = false; // a record is being played, or a playback ended
    bool pause_requested = false, paused = false;
    PausedWork before_pause;
    bool played_recording = false; // whichever of them it was
    bool single_step = false;
    bool quiet = false; // the last record was one that steps do not count
};

Playback& playback()
{
    static Playback& state = *new Playback; // pictures that end with the program still ask for it
    return state;
}

// The program may be told to end while a record asks the user something.
struct BusyPlayback {
    BusyPlayback() { playback().busy = true; }
    ~BusyPlayback() { playback().busy = false; }
    BusyPlayback(const BusyPlayback&) = delete;
    BusyPlayback& operator=(const BusyPlayback&) = delete;
};

int set_aside = 0; // running scripts that wait for one that is played at once

struct Watcher {
    void (*begins)(PlaybackMode mode);
    void (*ended)(bool was_recording);
};

std::vector<Watcher>& watchers()
{
    static std::vector<Watcher> all;
    return all;
}

bool nothing_plays()
{
    return playback().running.empty() && set_aside == 0;
}

bool plays_recording()
{
    return std::ranges::any_of(playback().running, [](const auto& node) { return node->is_recording; });
}

// A document may close while its script plays.
canvas* document_of(const ScriptPlaybackNode& node)
{
    return document_exists(node.document) ? node.document : nullptr;
}

bool refuse(PlaybackMessage message)
{
    show_alert_message(message);
    request_playback_stop();
    return false;
}

// What a record works on may be missing; it is then passed over.
bool finds_what_it_needs(uint16_t needs, canvas* document)
{
    const bool layer = document && document->current_layer;
    bool rectangle = false;
    const bool selection = document && picture_has_selection(document, &rectangle);
    return (!(needs & ScriptNeeds::CurrentLayer) || layer) &&
           (!(needs & ScriptNeeds::SelectionOrLayer) || layer || selection) &&
           (!(needs & ScriptNeeds::ShapedSelection) || (selection && !rectangle)) &&
           (!(needs & ScriptNeeds::Clipboard) || query_ui_condition(kCanPaste) == 1) &&
           (!(needs & ScriptNeeds::SomethingToUndo) || (document && !document->history.undo.empty())) &&
           (!(needs & ScriptNeeds::WaterColorLayer) || query_ui_condition(kWatercolourLayer) == 1);
}

bool play_control(ScriptPlaybackNode& node, const ScriptRecordHeader& header)
{
    if (is_unknown_switch(header))
        return session_skip_record(*node.session, header);
    const ScriptControl& control = script_control(header.word2 & 0xFF);
    if (control.wide != (header.opcode == control_long_opcode))
        return false;
    if (!control.proc) {
        session_skip_record(*node.session, header);
        return false;
    }
    return control.proc({ScriptMode::PlayBack, node.session.get(), header, nullptr, &node});
}

// What was done to a picture that isn't here is done to no other. Scripts that don't tell which pictures they know mean
// the one in front.
bool works_on_missing_picture(const ScriptPlaybackNode& node)
{
    return node.missing_picture && !node.works_in_front;
}

bool makes_picture(const ScriptOpcode& command)
{
    return command.attributes & ScriptAttributes::SwitchesPicture &&
           !(command.attributes & ScriptAttributes::FindsPicture);
}

bool fills_clipboard(const ScriptOpcode& command)
{
    return command.attributes & ScriptAttributes::FillsClipboard;
}

void miss_new_picture(ScriptPlaybackNode& node)
{
    if (works_on_missing_picture(node))
        return;
    node.missing_picture.emplace();
    node.works_in_front = false;
}

bool play_command(ScriptPlaybackNode& node, const ScriptRecordHeader& header)
{
    const ScriptOpcode& command = script_opcode(header.opcode);
    if (command.attributes & ScriptAttributes::SwitchesPicture && node.mode == PlaybackMode::MovieFrames)
        return refuse(kNotForMovies);
    if (command.attributes & ScriptAttributes::SwitchesPicture && playback_options().step_movie)
        return refuse(kNotOntoMovies);
    if (!command.proc) {
        session_skip_record(*node.session, header);
        return false;
    }
    const canvas* const before = current_document();
    if (!command.proc({ScriptMode::PlayBack, node.session.get(), header, nullptr, &node}))
        return false;
    constexpr uint16_t ends_mapping = ScriptAttributes::SwitchesPicture | ScriptAttributes::EndsMapping;
    if ((command.attributes & ends_mapping) == ends_mapping)
        node.mapping.active = false;
    node.copy_is_missing &= !fills_clipboard(command);
    node.document = current_document();
    if (node.document != before)
        node.missing_picture.reset();
    else if (makes_picture(command))
        miss_new_picture(node);
    return true;
}

bool pass_over(ScriptPlaybackNode& node, const ScriptRecordHeader& header)
{
    const ScriptOpcode& command = script_opcode(header.opcode);
    if (makes_picture(command))
        miss_new_picture(node);
    node.copy_is_missing |= fills_clipboard(command);
    return session_skip_record(*node.session, header);
}

void close_newest()
{
    const std::unique_ptr<ScriptPlaybackNode> node = std::move(playback().running.back());
    playback().running.pop_back();
    playback().played_recording |= node->is_recording;
    stroke_end_playback(*node);                              // the script may have stopped in the middle of a stroke
    while (!node->undo_groups.empty() && !playback().paused) // which has left them
        end_played_undo_group(*node);
    finish_played_movie(*node);
}

constexpr uint16_t work_on_picture = ScriptNeeds::Picture | ScriptNeeds::CurrentLayer;

// Commands that make a picture decide for themselves whether they need another one for it.
bool is_meant_for_missing_picture(const ScriptPlaybackNode& node, const ScriptOpcode& command)
{
    return works_on_missing_picture(node) && command.needs & work_on_picture &&
           !(command.attributes & ScriptAttributes::SwitchesPicture);
}

// Another case will do. What the script knows by another name is not meant.
canvas* find_document_named(const std::string& name, const std::map<std::string, canvas*>& told)
{
    const PascalName wanted(name); // records cut long names
    canvas* found = nullptr;
    for (canvas* const document : open_documents()) {
        if (std::ranges::any_of(told, [document](const auto& known) { return known.second == document; }))
            continue;
        const PascalName other(document->file_name.GetUTF8());
        if (equal_pstrings(other.text, wanted.text))
            return document;
        if (!found && IUEqualString(other.text, wanted.text) == 0)
            found = document;
    }
    return found;
}

// A record that works on a picture is a command like any other: the tool in hand ends what it has begun there, or
// refuses.
bool play_record(ScriptPlaybackNode& node, const ScriptRecordHeader& header)
{
    const ScriptOpcode& command = script_opcode(header.opcode);
    std::optional<AgreedCommand> scope;
    if (command.needs & work_on_picture && !(command.attributes & ScriptAttributes::LeavesTool))
        if (!scope.emplace())
            return false;
    node.way_left_before = std::exchange(node.way_left, {});
    const bool is_control = header.opcode == control_long_opcode || header.opcode == control_short_opcode;
    return is_control ? play_control(node, header) : play_command(node, header);
}

// The painter who asked for a stop knows where it was.
void note_end_before_its_time(const ScriptPlaybackNode& node, const ScriptRecordHeader& header)
{
    if (!playback().stop_requested && node.mode != PlaybackMode::Look && node.mode != PlaybackMode::Hand)
        note_failed_command(script_record_name(header));
}

// False: the last script has come to its end, or cannot go on.
bool playback_step()
{
    constexpr uint64_t room = 300000;
    constexpr uint16_t close_opcode = 57;
    if (playback().running.empty())
        return false;
    ScriptPlaybackNode& node = *playback().running.back();
    if (!step_played_movie(node))
        return false;
    ITileManager::instance().memory_prep(room);
    ScriptRecordHeader header;
    if (session_get_header(*node.session, header) != ScriptRead::Done) {
        if (playback().running.size() == 1)
            return false;
        close_newest(); // and the script that started it goes on
        return true;
    }
    const ScriptOpcode& command = script_opcode(header.opcode);
    playback().quiet = command.needs & ScriptNeeds::Quiet;
    if (is_meant_for_missing_picture(node, command)) {
        if (header.opcode != close_opcode)
            leave_out_for_missing_picture();
        return pass_over(node, header);
    }
    canvas* const document = document_of(node);
    if (command.needs & ScriptNeeds::Picture && !document && !works_on_missing_picture(node))
        return refuse(kNeedsDocument);
    if (!finds_what_it_needs(command.needs, document))
        return pass_over(node, header);
    const ScriptPosition end = session_tell(*node.session) + header.PayloadSize();
    const bool played = play_record(node, header);
    // What a command leaves of its record is no record. Some read on.
    const ScriptPosition left = end - session_tell(*node.session);
    const bool goes_on =
        played && (left <= 0 || session_get_bytes(*node.session, nullptr, int32_t(left), ScriptValueType::Bytes));
    if (!goes_on)
        note_end_before_its_time(node, header);
    return goes_on;
}

// What the painter does meanwhile must not go into the middle of a stroke, nor into a step of the script's.
void pause_between_strokes(Playback& state)
{
    if (state.running.back()->stroke_open)
        return;
    for (const auto& node : state.running | std::views::reverse)
        leave_undo_groups(node->undo_groups);
    keep_steps_from_script();
    state.before_pause = PausedWork(plays_recording());
    state.pause_requested = false;
    state.paused = true;
    set_menu_bar_modal(false);
}

// What the recording had in hand before it paused. Only then does it go on.
void take_up_hand(PausedWork& before_pause)
{
    std::unique_ptr<ScriptSession> hand = before_pause.TakeHand();
    const size_t others = playback().running.size();
    if (!hand || !playback_start(std::move(hand), PlaybackMode::Hand))
        return;
    const BusyPlayback busy;
    playback().running.back()->pictures = before_pause.Pictures();
    while (playback().running.size() > others)
        if (!playback_step())
            close_newest();
}

// The picture was closed while the script paused: what is still to come for it is left out.
void miss_closed_picture(const std::string& name)
{
    for (const auto& node : playback().running) {
        node->missing_picture = name;
        node->works_in_front = false;
    }
}

} // namespace

ScriptPlaybackNode::ScriptPlaybackNode() = default;
ScriptPlaybackNode::~ScriptPlaybackNode() = default;

PlaybackWatcher::PlaybackWatcher(void (*begins)(PlaybackMode mode), void (*ended)(bool was_recording))
{
    watchers().push_back({begins, ended});
}

const RectMapping& playback_mapping(const ScriptCall& call)
{
    static const RectMapping none;
    return call.node && call.node->mapping.active ? call.node->mapping : none;
}

const RectMapping& current_picture_mapping(const ScriptCall& call)
{
    return playback_mapping(call.node && call.node->mapped_picture == current_document() ? call : ScriptCall{});
}

// What rounding leaves of a step goes with the next one, or many small ones would come to nothing or to twice the way.
Point played_way(const ScriptCall& call, int across, int down)
{
    const RectMapping& mapping = playback_mapping(call);
    if (!mapping.active)
        return {to_short(down), to_short(across)};
    const auto whole_pixels = [](int length, Fixed scale, Fixed before, Fixed& left) {
        const int64_t way = int64_t(length) * scale + before, pixels = (way + 0x8000) >> 16;
        left = Fixed(way - pixels * 0x10000);
        return int16_t(std::clamp<int64_t>(pixels, INT16_MIN, INT16_MAX));
    };
    ScriptPlaybackNode& node = *call.node;
    return {whole_pixels(down, mapping.scale_v, node.way_left_before.y, node.way_left.y),
            whole_pixels(across, mapping.scale_h, node.way_left_before.x, node.way_left.x)};
}

std::optional<Point> take_painted_from(const ScriptCall& call)
{
    return call.node ? std::exchange(call.node->painted_from, {}) : std::nullopt;
}

bool playback_start(std::unique_ptr<ScriptSession> script, PlaybackMode mode)
{
    if (!script && mode == PlaybackMode::Script)
        message_box_by_key("Script Not Read");
    if (!script)
        return false;
    if (nothing_plays()) {
        if (mode == PlaybackMode::Script) // the painter's state comes back as a look
            forget_missing_parts();
        for (const Watcher& watcher : watchers())
            watcher.begins(mode);
    }
    auto node = std::make_unique<ScriptPlaybackNode>();
    node->session = std::move(script);
    node->mode = mode;
    node->is_recording = mode == PlaybackMode::Hand;
    node->document = current_document();
    if (!playback().running.empty() && works_on_missing_picture(*playback().running.back()))
        node->missing_picture = playback().running.back()->missing_picture;
    playback().running.push_back(std::move(node));
    playback().stop_requested = false;
    set_menu_bar_modal(true);
    if (begin_played_movie(*playback().running.back()))
        return true;
    playback_end(true);
    return false;
}

bool is_script_playing()
{
    return !playback().running.empty() && !playback().paused;
}

int running_playbacks()
{
    return int(playback().running.size());
}

const ScriptPlaybackNode* current_playback()
{
    return playback().running.empty() ? nullptr : playback().running.back().get();
}

canvas* picture_in_script(const std::string& name)
{
    static const std::map<std::string, canvas*> none;
    const ScriptPlaybackNode* const script = current_playback();
    const auto& told = script ? script->pictures : none;
    const std::vector<canvas*>& open = open_documents();
    if (const auto known = told.find(name); known != told.end())
        if (!known->second || std::ranges::find(open, known->second) != open.end())
            return known->second;
    return find_document_named(name, told);
}

bool leave_out_for_missing_picture()
{
    const ScriptPlaybackNode* const script = current_playback();
    if (!script || !works_on_missing_picture(*script))
        return false;
    note_missing_picture(*script->missing_picture);
    return true;
}

bool is_playback_paused()
{
    return playback().paused;
}

bool is_single_step()
{
    return playback().single_step;
}

void set_single_step(bool on)
{
    playback().single_step = on;
}

void pause_playback()
{
    playback().pause_requested = is_script_playing();
}

void resume_playback()
{
    Playback& state = playback();
    state.pause_requested = false;
    if (!state.paused || !state.before_pause.ReturnToPicture())
        return;
    state.paused = false;
    PausedWork before_pause = std::exchange(state.before_pause, {});
    if (before_pause.LostPicture())
        miss_closed_picture(before_pause.PictureName());
    take_up_hand(before_pause);
    return_steps_to_script();
    for (const auto& node : state.running)
        return_to_undo_groups(node->undo_groups);
    set_menu_bar_modal(true);
}

// The next one may get its address.
void forget_played_document(const canvas* released)
{
    playback().before_pause.Forget(released);
    for (const auto& node : playback().running) {
        if (std::erase_if(node->pictures, [released](const auto& known) { return known.second == released; }))
            node->pictures.emplace("\n", nullptr); // it still knows some: no picture is called so
        std::ranges::replace(node->undo_groups, released, nullptr);
        if (node->document == released)
            node->document = nullptr;
    }
}

void go_on_with_document(canvas& document)
{
    for (const auto& node : playback().running)
        if (!node->document)
            node->document = &document;
}

void request_playback_stop()
{
    playback().stop_requested = true;
}

void playback_idle_step()
{
    Playback& state = playback();
    if (state.busy || state.running.empty())
        return;
    bool goes_on = false;
    run_within_memory([&] {
        const BusyPlayback busy;
        goes_on = !state.stop_requested && playback_step() && !state.stop_requested;
    });
    if (!goes_on)
        playback_end(true);
    else if (state.pause_requested || (state.single_step && !state.quiet))
        pause_between_strokes(state);
    if (!is_script_playing()) {
        update_last_effect_items();
        show_script_transport();
    }
    if (!goes_on)
        tell_missing_parts();
}

bool playback_end(bool all)
{
    Playback& state = playback();
    if (state.busy || state.running.empty())
        return true;
    state.busy = true;
    const bool stopped = state.stop_requested;
    const bool was_recording = state.played_recording || plays_recording();
    add_missing_thumbnail(*state.running.back()->session);
    do
        close_newest();
    while (!state.running.empty() && (all || stopped));
    if (state.running.empty()) {
        state = {};
        set_menu_bar_modal(false);
    }
    state.busy = false;
    if (nothing_plays()) {
        for (const Watcher& watcher : watchers())
            watcher.ended(was_recording);
        if (was_recording)
            tell_recordings_again();
    }
    return !stopped;
}

bool play_script_now(std::unique_ptr<ScriptSession> script, PlaybackMode mode)
{
    const ModalMenuBar menus;
    struct Others { // that go on afterwards, however this one ends
        Playback waiting = std::exchange(playback(), {});
        Others() { set_aside += int(waiting.running.size()); }
        ~Others()
        {
            set_aside -= int(waiting.running.size());
            playback() = std::move(waiting);
        }
    } const others;
    bool good = playback_start(std::move(script), mode);
    clear_user_abort();
    const auto play_next = [] {
        const BusyPlayback busy;
        return playback_step();
    };
    while (good && !playback().stop_requested && play_next()) {
        update_all_windows();
        good = !user_abort_pressed();
    }
    return playback_end(true) && good;
}
