#include "tests/end_to_end/replay/trials.h"

#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/app/startup/process_entry.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/views/current_document.h"
#include "tests/end_to_end/between_events.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <malloc.h>
#include <map>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace
{

constexpr int longest_seconds = 120;

// Processes that run, by their number, and what they do.
class Processes
{
public:
    size_t Count() const { return m_running.size(); }

    // True in the new one.
    bool Begin(std::string what)
    {
        std::fflush(nullptr);
        const pid_t child = fork();
        m_running[child] = std::move(what);
        return child == 0;
    }

    // What ended without a word of its own is told.
    void AwaitOne()
    {
        int status = 0;
        const pid_t ended = wait(&status);
        if (WIFSIGNALED(status))
            std::printf("%s | !! ended by signal %d\n", m_running[ended].c_str(), WTERMSIG(status));
        std::fflush(nullptr);
        m_running.erase(ended);
    }

private:
    std::map<pid_t, std::string> m_running;
};

// What earlier deeds chose in brush categories is kept there, and each deed is to begin as the first.
void forget_kept_brushes()
{
    std::filesystem::remove_all(file_of_run(".local/share/tavolin/Workspaces/Default/Brushes"));
}

} // namespace

Trials::Trials(std::string file, std::vector<std::string> parts)
    : m_file(std::move(file)), m_parts(std::move(parts)), m_changes_values(std::getenv("EACH_CHANGES_VALUES"))
{
    m_screen.SetPace(10);
    m_screen.WhenWaiting([this] { return Act(); });
    Then([this] { TryScenes(); });
}

bool Trials::IsInTouchMode()
{
    return std::getenv("EACH_IN_TOUCH_MODE");
}

int Trials::Run()
{
    char name[] = "tavolin", touch_mode[] = "chromeless";
    char* program[] = {name, touch_mode, nullptr};
    return run_program(IsInTouchMode() ? 2 : 1, program);
}

void Trials::Then(std::function<void()> step)
{
    m_steps.push_back(std::move(step));
}

std::string Trials::Place() const
{
    return m_scene->name + (m_version.name.empty() ? "" : ", " + m_version.name);
}

void Trials::Tell(const std::string& result) const
{
    std::printf("%s | %s |%s%s\n", Place().c_str(), m_deed ? m_deed->name.c_str() : "", result.empty() ? "" : " ",
                result.c_str());
    std::fflush(nullptr);
}

void Trials::TellLast(const std::string& result) const
{
    Tell(result);
    std::_Exit(0);
}

bool Trials::IsStillPossible(const Deed& deed) const
{
    const bool is_possible = deed.is_possible();
    const bool needs_steps_before = deed.name.ends_with("|Fade") || deed.name.ends_with("|Reselect");
    if (!is_possible && !needs_steps_before)
        Tell("!! " + deed.name + " is not possible");
    return is_possible;
}

std::string Trials::FileOf(const Deed* deed) const
{
    return m_file + "." + m_scene->name + (deed ? "." + std::to_string(deed - m_deeds.data()) : "");
}

bool Trials::Act()
{
    if (m_performs && GoesOn()) {
        m_turns = 0;
        return true;
    }
    if (!loop_is_waiting()) {
        Answer();
        return true;
    }
    m_turns = 0;
    if (is_script_playing())
        return false;
    if (!m_is_welcomed && leaves_welcome(m_screen, m_starting))
        return true;
    m_is_welcomed = true;
    if (m_steps.empty())
        std::_Exit(0);
    const std::function<void()> next = std::move(m_steps.front());
    m_steps.pop_front();
    between_events(next);
    return true;
}

// In a dialog: the first two fields get another number, and whatever follows the mouse on the way another value.
void Trials::ChangeValues()
{
    RECT place = {};
    if (!GetWindowRect(GetForegroundWindow(), &place) || place.right - place.left > 1000)
        return;
    m_screen.TypeText(L"7");
    m_screen.TypeKey(VK_TAB, L"\t");
    m_screen.TypeText(L"7");
    constexpr int buttons = 60, row = 22;
    const int width = place.right - place.left;
    for (int y = place.top + 3 * row; y < place.bottom - buttons; y += 2 * row)
        m_screen.Drag({place.left + width * 7 / 10, y}, {place.left + width * (5 + y % 4) / 8, y}, 1);
}

// Something waits for an answer: an open menu, or a dialog.
void Trials::Answer()
{
    m_screen.Advance(16);
    if (++m_turns <= 20)
        return m_screen.MoveMouse(3 + m_turns % 5, 300);
    if (m_performs && m_deed->item && !std::exchange(m_has_chosen, true)) {
        for (int i = 0; i < m_deed->item; ++i)
            m_screen.TypeKey(VK_DOWN);
        m_turns = 0;
        return m_screen.TypeKey(VK_RETURN, L"\r");
    }
    if (m_performs && m_changes_values && !std::exchange(m_has_changed, true)) {
        m_turns = 0;
        return ChangeValues();
    }
    if (std::exchange(m_asking, GetForegroundWindow()) != m_asking)
        m_tries = 0;
    const bool gives_up = !m_is_welcomed || m_answers > 50 || ++m_tries % 5 > 2; // some cannot be accepted as they are
    if (m_answers > 4)            // ... others wait for a name, and say so again and again
        m_screen.TypeText(L"77"); // no button has it
    m_screen.TypeKey(gives_up ? VK_ESCAPE : VK_RETURN, gives_up ? L"\x1B" : L"\r");
    if (++m_answers > 100 && m_scene)
        TellLast("!! goes on and on");
    m_turns = 0;
}

bool Trials::IsWanted(const std::string& name, bool is_scene) const
{
    const auto applies = [=](const std::string& part) { return part.starts_with('@') == is_scene; };
    return std::ranges::none_of(m_parts, applies) || std::ranges::any_of(m_parts, [&](const std::string& part) {
               return applies(part) && (is_scene ? name == part.substr(1) : name.find(part) != name.npos);
           });
}

void Trials::TryScenes()
{
    m_deeds = Deeds();
    forget_recovery_copies(); // they would all write the same ones
    const char* const wanted_processes = std::getenv("EACH_AT_ONCE");
    const size_t most_processes = wanted_processes ? size_t(std::max(1, std::atoi(wanted_processes))) : 2;
    Processes running;
    for (const Scene& scene : all_scenes()) {
        if (!IsWanted(scene.name, true))
            continue;
        if (running.Count() == most_processes)
            running.AwaitOne();
        if (running.Begin(scene.name)) {
            m_scene = &scene;
            return PrepareScene();
        }
    }
    while (running.Count())
        running.AwaitOne();
    std::_Exit(0);
}

void Trials::PrepareScene()
{
    Then([this] {
        open_picture_for_scene();
        m_scene->prepare(*current_document(), m_screen);
    });
    Then([this] { m_scene->then(*current_document(), m_screen); });
    if (const char* const seed = std::getenv("EACH_SEED"))
        GoOnAtRandom(uint32_t(std::atoi(seed)));
    Then([this] {
        m_screen.SavePng(m_file + "." + m_scene->name + ".png");
        TryVersions();
    });
}

void Trials::GoOnAtRandom(uint32_t seed)
{
    constexpr size_t steps = 20, deeds = 200; // of which some twenty do something
    m_chance = Chance(seed);
    std::ranges::shuffle(m_deeds, m_chance.random);
    m_deeds.resize(deeds);
    m_random.Begin();
    for (size_t i = 0; i < steps; ++i)
        Then([this] {
            if (current_document())
                m_random.Next();
        });
    Then([] { new_tool(ToolKind::Brush); });
}

void Trials::TryVersions()
{
    Processes running;
    for (const SceneVersion& version : Versions()) {
        m_version = version;
        if (running.Begin(Place())) {
            m_answers = 0;
            for (const auto& step : m_version.steps)
                Then(step);
            Then([this] { BeforeDeeds(); });
            Then([] {}); // what has changed is drawn once, not in each process
            return Then([this] { TryDeeds(); });
        }
        running.AwaitOne();
    }
    std::_Exit(0);
}

void Trials::TryDeeds()
{
    Processes running;
    for (const Deed& wanted : m_deeds) {
        if (!IsWanted(wanted.name, false) || !IsTried(wanted))
            continue;
        if (running.Begin(Place() + " | " + wanted.name)) {
            alarm(longest_seconds);
            m_deed = &wanted;
            m_answers = 0;
            return Perform();
        }
        running.AwaitOne();
    }
    std::_Exit(0);
}

void Trials::Perform()
{
    forget_kept_brushes();
    take_frames_of_its_own(*current_document());
    if (m_deed->name.ends_with("|Fade")) // changes the newest step
        Then([this] { paint_across(m_screen); });
    const char* const name = std::getenv("EACH_FIRST");
    if (const auto first = std::ranges::find(m_deeds, name ? name : "", &Deed::name); first != m_deeds.end())
        Then([this, first] { first->perform(m_screen); });
    Then([this] {
        m_performs = true;
        m_deed->perform(m_screen);
    });
    Then([this] {
        if (m_changes_values && !m_has_changed)
            std::_Exit(0); // as without other values
        if (current_tool_kind() != ToolKind::Brush)
            new_tool(ToolKind::Brush); // with it ends what has just begun
    });
    Then([this] {
        m_performs = false;
        AfterDeed();
        if (m_steps.empty())
            std::_Exit(0); // before the window is drawn
    });
}

void begin_trials(char** arguments)
{
    constexpr int larger_than_pictures = 1 << 26;
    mallopt(M_MMAP_THRESHOLD, larger_than_pictures); // new pages are dear in thousands of processes
    mallopt(M_TRIM_THRESHOLD, larger_than_pictures);
    if (std::getenv("EACH_HOME"))
        return;
    char home[] = "/tmp/trials-XXXXXX";
    if (!mkdtemp(home))
        std::_Exit(2);
    for (const char* const name : {"HOME", "EACH_HOME"})
        setenv(name, home, true);
    for (const char* const name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        unsetenv(name);
    setenv("XDG_RUNTIME_DIR", home, true);
    setenv("OMP_NUM_THREADS", "1", true);
    if (fork() == 0) {
        execv("/proc/self/exe", arguments);
        std::_Exit(2);
    }
    int status = 0;
    wait(&status);
    std::filesystem::remove_all(home);
    std::_Exit(WIFEXITED(status) ? WEXITSTATUS(status) : 1);
}
