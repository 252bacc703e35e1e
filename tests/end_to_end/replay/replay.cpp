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
#include "tavolin/brushes/brush_tracking.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/movies/new_movies.h"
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
        : m_records(records),
          m_has_own(seed != 0),
          m_chance(seed),
          m_file(std::move(file)),
          m_screen(1280, 800),
          m_steps(m_chance, m_screen,
                  {.commands = m_commands, .shapes = m_shapes, .longer = m_longer, .has_own = m_has_own}),
          m_others(m_chance, this->m_steps)
    {
        this->m_steps.SetLeft(steps);
        m_screen.SetPace(10);
        m_screen.WhenWaiting([this] { return Act(); });
    }

private:
    // Dialogs are accepted as they come, or given up.
    void GoOn()
    {
        m_screen.Advance(16);
        if (++m_turns <= (m_phase == 0 || m_commands ? 20 : 200))
            return m_screen.MoveMouse(3 + m_turns % 5, 300);
        if (m_phase != 0 && !m_commands)
            std::fprintf(stderr, "!! waits after %s\n", m_steps.Last().c_str());
        m_screen.SavePng("waits.png");
        const bool gives_up = m_phase == 0 || (m_gives_dialogs_up && m_phase == 1 && ++m_given_up <= most_tries) ||
                              ++m_returns % 16 == 0; // an open menu takes no Return
        if (m_phase == 2 && ++m_answers % 2 == 0)    // whether to replace what a recorded "close" has saved before
            m_screen.TypeKey('Y', L"y");
        else
            m_screen.TypeKey(gives_up ? VK_ESCAPE : VK_RETURN, gives_up ? L"\x1B" : L"\r");
        m_turns = 0;
    }

    bool Act()
    {
        if (m_phase == 2 && !m_records && m_played.empty() && !is_script_playing()) { // before wet paint flows on
            m_played = picture_of(*current_document());
            m_played_stack = stack_of(*current_document());
        }
        if (!loop_is_waiting()) {
            GoOn();
            return true;
        }
        m_turns = m_given_up = 0;
        if (is_script_playing())
            return false;
        if (m_phase == 0 && leaves_welcome(m_screen, m_starting))
            return true;
        if (m_phase == 0) {
            ++m_phase;
            between_events([this] { Begin(); });
        } else if (m_phase == 1 && m_steps.Left() > 0 && current_document()) {
            TellNewSteps();
            between_events([this] { m_pictures&& m_chance.Below(4) == 0 ? m_others.Step() : m_steps.Next(); });
        } else if (m_phase == 1) {
            between_events([this] { m_records ? Finish() : Play(); });
            ++m_phase;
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
        if (newest && newest != m_told_step)
            std::fprintf(stderr, "   %s: step %s\n", m_steps.Last().c_str(), step_name(*newest).c_str());
        m_told_step = newest;
    }

    void OpenPicture()
    {
        NewDocument wanted;
        wanted.width = 500;
        wanted.height = 400;
        if (m_movie)
            new_movie(4, wanted,
                      m_file + (m_records ? ".recorded" : ".played") + std::to_string(++m_opened) + ".frames");
        else
            open_new_document(wanted);
    }

    void Begin()
    {
        OpenPicture();
        m_steps.Begin();
        if (m_commands && m_has_own) { // each hand has its own pace
            BrushTrackingSettings hand = brush_tracking_get();
            hand.velocity_scale = 0x4000 + m_chance.Below(0x10000);
            hand.velocity_power = 0x4000 + m_chance.Below(0x18000);
            brush_tracking_apply(hand);
        }
        if (m_has_own)
            make_own_materials(m_chance);
        if (m_records || m_has_own)
            for (int i = 0; i < 5; ++i) // what is in hand is no default
                m_steps.Choose();
        if (m_records && m_pictures)
            m_others.Open(m_file + ".placed.rif");
        if (m_records && m_has_preferences)
            choose_own_preferences(m_chance, *current_document());
        if (m_records) {
            write_held_records();
            m_recording = record_script_start(true);
            if (!m_recording)
                std::fprintf(stderr, "!! no recording\n");
        } else if (!m_works_before) {
            m_steps.SetLeft(0);
        }
    }

    void Finish()
    {
        m_given_up = most_tries;   // a transform that has begun is kept
        new_tool(ToolKind::Brush); // ends what has just begun
        if (m_pictures) {
            m_others.ComeBack();
            std::remove((m_file + ".placed.rif").c_str());
        }
        if (find_command("MenuLayers|Dry_Watercolor_Layer")->State().enabled) // or it flows on after the script
            ExecuteCommandByKey("MenuLayers|Dry_Watercolor_Layer");
    }

    void Play()
    {
        const canvas* const worked_on = current_document(); // and stays open
        for (int tries = 0; m_works_before && current_document() == worked_on && tries < 3; ++tries)
            OpenPicture(); // a transform that is asked about may keep its picture in front
        if (m_works_before && m_chance.Below(3) == 0) {
            m_steps.Say("tries an underpainting");
            get_underpainting().values.brightness = 20;
            get_underpainting().Refresh();
        }
        if (m_has_preferences) {
            choose_own_preferences(m_chance, *current_document());
            theme::set_scale(1 + m_chance.Below(5) / 2.0); // as on a fine screen
        }
        m_untouched.Keep();
        m_before = painters_state(m_steps.Library());
        std::ifstream in(m_file + ".script", std::ios::binary);
        ScriptBytes bytes{std::istreambuf_iterator<char>(in), {}};
        m_steps.Say("playing");
        if (!playback_start(read_script_bytes(std::move(bytes)), PlaybackMode::Script))
            std::fprintf(stderr, "!! does not begin\n");
    }

    void Keep()
    {
        write_held_records();
        session_finish(*m_recording);
        const ScriptBytes bytes = all_bytes_of(*open_script(m_recording->storage->Stored()));
        std::ofstream(m_file + ".script", std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        script_export_text(*open_script(m_recording->storage->Stored()), 0, {m_file.begin(), m_file.end()});
        std::ofstream(m_file + ".pixels", std::ios::binary) << picture_of(*current_document());
        std::ofstream(m_file + ".stack") << stack_of(*current_document());
        m_recording.reset();
        m_screen.SavePng(m_file + ".recorded.png");
    }

    static std::string Read(const std::string& path)
    {
        std::ifstream in(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    void End()
    {
        if (m_records)
            return Keep();
        const std::string painted = Read(m_file + ".pixels");
        size_t differences = 0;
        for (size_t i = 0; i < std::min(m_played.size(), painted.size()); i += 4)
            differences += m_played.compare(i, 3, painted, i, 3) != 0;
        std::fprintf(stderr, "%s: %zu pixels differ of %zu\n", m_file.c_str(), differences, painted.size() / 4);
        m_untouched.Tell();
        if (const std::string made = Read(m_file + ".stack"); made != m_played_stack)
            std::fprintf(stderr, "!! stack\n%s\nplayed as\n%s\n", made.c_str(), m_played_stack.c_str());
        if (const std::string after = painters_state(m_steps.Library()); after != m_before)
            std::fprintf(stderr, "!! state\n%s\nbecame\n%s\n", m_before.c_str(), after.c_str());
        std::ofstream(m_file + ".played", std::ios::binary) << m_played;
        m_screen.SavePng(m_file + ".played.png");
    }

    static constexpr int most_tries = 3; // some dialogs have no way but Return
    const bool m_records, m_has_own;
    const bool m_shapes = std::getenv("REPLAY_SHAPES");
    const bool m_pictures = m_records && std::getenv("REPLAY_PICTURES");
    const bool m_longer = std::getenv("REPLAY_LONGER"), m_movie = std::getenv("REPLAY_MOVIE");
    const bool m_commands = m_shapes || std::getenv("REPLAY_COMMANDS");
    const bool m_gives_dialogs_up = m_records && std::getenv("REPLAY_ESCAPE");
    const bool m_works_before = !m_records && m_commands && m_has_own;
    const bool m_has_preferences = std::getenv("REPLAY_PREFERENCES");
    Chance m_chance;
    const std::string m_file;
    MemoryScreen m_screen;
    RandomSteps m_steps;
    OtherPictures m_others;
    UntouchedPictures m_untouched;
    std::unique_ptr<ScriptSession> m_recording;
    std::string m_before, m_played, m_played_stack;
    const base_undo_stack_entry* m_told_step = nullptr;
    int m_opened = 0, m_phase = 0, m_turns = 0, m_answers = 0, m_returns = 0, m_given_up = 0, m_starting = 0;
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
