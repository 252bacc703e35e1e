// Paints with materials of one's own, records that, and plays it in another home, where others have their names.
//
// usage: replay record SEED STEPS FILE     writes FILE.script and FILE.pixels
//        replay play SEED STEPS FILE       tells on stderr what differs, and writes the pixels to FILE.played;
//                                          SEED 0: a home without materials of its own
//
// With REPLAY_COMMANDS=1 commands of the menus, all tools and values of palettes are among the steps, and whoever plays
// has worked on another picture before. With REPLAY_SHAPES=1 it draws shapes and texts and changes them by tools and
// keys. With REPLAY_PICTURES=1 it also works on other pictures, clones and places files that nobody has who plays. With
// REPLAY_ESCAPE=1 whoever is recorded gives dialogs up. With REPLAY_LONGER=1 there are pens, turned views, washes that
// flow, texts, and transforms that something else ends; with REPLAY_MOVIE=1 it is a movie that is painted. With
// REPLAY_PREFERENCES=1 the painter has set up the program and its tools in another way. HOME and the XDG folders tell
// which home it is.

#include "platform/drawing/theme.h"
#include "platform/screen/memory_screen.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/input.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/painting/brush_tracking.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_files.h"
#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/current_document.h"
#include "tests/end_to_end/between_events.h"
#include "tests/end_to_end/replay/comparison.h"
#include "tests/end_to_end/replay/other_pictures.h"
#include "tests/end_to_end/replay/own_materials.h"
#include "tests/end_to_end/replay/own_preferences.h"
#include "tests/end_to_end/replay/random_steps.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>

namespace
{

class Replay
{
public:
    Replay(bool records, uint32_t seed, int steps, std::string file)
        : records(records),
          has_own(seed != 0),
          chance(seed),
          file(std::move(file)),
          screen(1280, 800),
          steps(chance, screen, {.commands = commands, .shapes = shapes, .longer = longer, .has_own = has_own}),
          others(chance, this->steps)
    {
        this->steps.SetLeft(steps);
        screen.SetPace(10);
        screen.WhenWaiting([this] { return Act(); });
    }

private:
    // Dialogs are accepted as they come, or given up.
    void GoOn()
    {
        screen.Advance(16);
        if (++turns <= (phase == 0 || commands ? 20 : 200))
            return screen.MoveMouse(3 + turns % 5, 300);
        if (phase != 0 && !commands)
            std::fprintf(stderr, "!! waits after %s\n", steps.Last().c_str());
        screen.SavePng("waits.png");
        const bool gives_up = phase == 0 || (gives_dialogs_up && phase == 1 && ++given_up <= most_tries) ||
                              ++returns % 16 == 0; // an open menu takes no Return
        if (phase == 2 && ++answers % 2 == 0)      // whether to replace what a recorded "close" has saved before
            screen.TypeKey('Y', L"y");
        else
            screen.TypeKey(gives_up ? VK_ESCAPE : VK_RETURN, gives_up ? L"\x1B" : L"\r");
        turns = 0;
    }

    bool Act()
    {
        if (phase == 2 && !records && played.empty() && !is_script_playing()) { // before wet paint flows on
            played = picture_of(*current_document());
            played_stack = stack_of(*current_document());
        }
        if (!loop_is_waiting()) {
            GoOn();
            return true;
        }
        turns = given_up = 0;
        if (is_script_playing())
            return false;
        if (phase == 0 && leaves_welcome(screen, starting))
            return true;
        if (phase == 0) {
            ++phase;
            between_events([this] { Begin(); });
        } else if (phase == 1 && steps.Left() > 0 && current_document()) {
            TellNewSteps();
            between_events([this] { pictures&& chance.Below(4) == 0 ? others.Step() : steps.Next(); });
        } else if (phase == 1) {
            between_events([this] { records ? Finish() : Play(); });
            ++phase;
        } else {
            between_events([this] { End(); });
            std::_Exit(0); // nobody asks what to save
        }
        return true;
    }

    // What the Edit menu calls the last thing that was done.
    void TellNewSteps()
    {
        UndoHistory& history = current_document()->history;
        const base_undo_stack_entry* const newest = history.LastUndoEntry();
        if (newest && newest != told_step)
            std::fprintf(stderr, "   %s: step %s\n", steps.Last().c_str(), step_name(*newest).c_str());
        told_step = newest;
    }

    void OpenPicture()
    {
        NewDocument wanted;
        wanted.width = 500;
        wanted.height = 400;
        if (movie)
            new_movie(4, wanted, file + (records ? ".recorded" : ".played") + std::to_string(++opened) + ".frames");
        else
            open_new_document(wanted);
    }

    void Begin()
    {
        OpenPicture();
        steps.Begin();
        if (commands && has_own) { // each hand has its own pace
            BrushTrackingSettings hand = brush_tracking_get();
            hand.velocity_scale = 0x4000 + chance.Below(0x10000);
            hand.velocity_power = 0x4000 + chance.Below(0x18000);
            brush_tracking_apply(hand);
        }
        if (has_own)
            make_own_materials(chance);
        if (records || has_own)
            for (int i = 0; i < 5; ++i) // what is in hand is no default
                steps.Choose();
        if (records && pictures)
            others.Open(file + ".placed.rif");
        if (records && has_preferences)
            choose_own_preferences(chance, *current_document());
        if (records) {
            write_held_records();
            recording = record_script_start(true);
            if (!recording)
                std::fprintf(stderr, "!! no recording\n");
        } else if (!works_before) {
            steps.SetLeft(0);
        }
    }

    void Finish()
    {
        given_up = most_tries;     // a transform that has begun is kept
        new_tool(ToolKind::Brush); // ends what has just begun
        if (pictures) {
            others.ComeBack();
            std::remove((file + ".placed.rif").c_str());
        }
        if (find_command("MenuLayers|Dry_Watercolor_Layer")->State().enabled) // or it flows on after the script
            ExecuteCommandByKey("MenuLayers|Dry_Watercolor_Layer");
    }

    void Play()
    {
        const canvas* const worked_on = current_document(); // and stays open
        for (int tries = 0; works_before && current_document() == worked_on && tries < 3; ++tries)
            OpenPicture(); // a transform that is asked about may keep its picture in front
        if (works_before && chance.Below(3) == 0) {
            steps.Say("tries an underpainting");
            get_underpainting().values.brightness = 20;
            get_underpainting().Refresh();
        }
        if (has_preferences) {
            choose_own_preferences(chance, *current_document());
            theme::set_scale(1 + chance.Below(5) / 2.0); // as on a fine screen
        }
        untouched.Keep();
        before = painters_state(steps.Library());
        std::ifstream in(file + ".script", std::ios::binary);
        ScriptBytes bytes{std::istreambuf_iterator<char>(in), {}};
        steps.Say("playing");
        if (!playback_start(read_script_bytes(std::move(bytes)), PlaybackMode::Script))
            std::fprintf(stderr, "!! does not begin\n");
    }

    void Keep()
    {
        write_held_records();
        session_finish(*recording);
        const ScriptBytes bytes = all_bytes_of(*open_script(recording->storage->Stored()));
        std::ofstream(file + ".script", std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        script_export_text(*open_script(recording->storage->Stored()), 0, {file.begin(), file.end()});
        std::ofstream(file + ".pixels", std::ios::binary) << picture_of(*current_document());
        std::ofstream(file + ".stack") << stack_of(*current_document());
        recording.reset();
        screen.SavePng(file + ".recorded.png");
    }

    static std::string Read(const std::string& path)
    {
        std::ifstream in(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    void End()
    {
        if (records)
            return Keep();
        const std::string painted = Read(file + ".pixels");
        size_t differences = 0;
        for (size_t i = 0; i < std::min(played.size(), painted.size()); i += 4)
            differences += played.compare(i, 3, painted, i, 3) != 0;
        std::fprintf(stderr, "%s: %zu pixels differ of %zu\n", file.c_str(), differences, painted.size() / 4);
        untouched.Tell();
        if (const std::string made = Read(file + ".stack"); made != played_stack)
            std::fprintf(stderr, "!! stack\n%s\nplayed as\n%s\n", made.c_str(), played_stack.c_str());
        if (const std::string after = painters_state(steps.Library()); after != before)
            std::fprintf(stderr, "!! state\n%s\nbecame\n%s\n", before.c_str(), after.c_str());
        std::ofstream(file + ".played", std::ios::binary) << played;
        screen.SavePng(file + ".played.png");
    }

    static constexpr int most_tries = 3; // some dialogs have no way but Return
    const bool records, has_own;
    const bool shapes = std::getenv("REPLAY_SHAPES");
    const bool pictures = records && std::getenv("REPLAY_PICTURES");
    const bool longer = std::getenv("REPLAY_LONGER"), movie = std::getenv("REPLAY_MOVIE");
    const bool commands = shapes || std::getenv("REPLAY_COMMANDS");
    const bool gives_dialogs_up = records && std::getenv("REPLAY_ESCAPE");
    const bool works_before = !records && commands && has_own;
    const bool has_preferences = std::getenv("REPLAY_PREFERENCES");
    Chance chance;
    const std::string file;
    MemoryScreen screen;
    RandomSteps steps;
    OtherPictures others;
    UntouchedPictures untouched;
    std::unique_ptr<ScriptSession> recording;
    std::string before, played, played_stack;
    const base_undo_stack_entry* told_step = nullptr;
    int opened = 0, phase = 0, turns = 0, answers = 0, returns = 0, given_up = 0, starting = 0;
};

} // namespace

int main(int count, char** arguments)
{
    if (count < 5)
        return 2;
    Replay replay(std::strcmp(arguments[1], "record") == 0, uint32_t(std::atoi(arguments[2])), std::atoi(arguments[3]),
                  arguments[4]);
    char name[] = "tavolin";
    char* program[] = {name, nullptr};
    run_program(1, program);
    return 0;
}
