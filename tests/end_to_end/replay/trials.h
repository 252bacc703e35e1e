#pragma once

#include "platform/screen/memory_screen.h"
#include "platform/windows/handles.h"
#include "tests/end_to_end/replay/deeds.h"
#include "tests/end_to_end/replay/random_steps.h"
#include "tests/end_to_end/replay/scenes.h"

#include <deque>
#include <functional>
#include <string>
#include <vector>

// Another picture that everything is tried in, too: made from the scene by one step after the other.
struct SceneVersion {
    std::string name;
    std::vector<std::function<void()>> steps;
};

// Tries what a painter may do, in all scenes and their versions, and asks a relation what to look at. Each scene,
// version and deed has a process of its own, which begins with all before it: a crash ends nothing else.
//
// Dialogs are accepted as they come; with EACH_CHANGES_VALUES=1 they get other values before. With EACH_FIRST=NAME
// that deed comes before each, and may leave something chosen that is seen only then. EACH_AT_ONCE=N scenes are tried
// side by side, two without it. With EACH_SEED=N scenes get twenty steps at random, and some deeds are tried in them.
// With EACH_IN_TOUCH_MODE=1 the program is made for fingers, and some scenes are not possible.
class Trials
{
public:
    // `parts`: only scenes that are named with an @ before them, and deeds that have one of the others in their names.
    Trials(std::string file, std::vector<std::string> parts);
    virtual ~Trials() = default;

    int Run(); // the program, until all is tried

    static bool IsInTouchMode();

protected:
    virtual std::vector<Deed> Deeds() { return all_deeds(); }
    virtual std::vector<SceneVersion> Versions() { return {{}}; }

    virtual bool IsTried(const Deed& deed) { return deed.is_possible(); }
    bool IsStillPossible(const Deed& deed) const; // in a version of the scene; tells what is not

    // What is looked at: once in a picture before all deeds, and after each of them, when all that it began has ended.
    virtual void BeforeDeeds() = 0;
    virtual void AfterDeed() = 0;

    // Posts more input of a deed that takes several turns, whatever the program waits for. False: that was all.
    virtual bool GoesOn() { return false; }

    void Then(std::function<void()> step); // once the program waits for the painter again
    void Tell(const std::string& result) const;
    [[noreturn]] void TellLast(const std::string& result) const;

    const std::string& File() const { return m_file; }
    std::string FileOf(const Deed* deed) const;        // for what there is to say about it, or about the scene
    const Deed* CurrentDeed() const { return m_deed; } // null: none yet
    const Scene& CurrentScene() const { return *m_scene; }
    const SceneVersion& Version() const { return m_version; }
    MemoryScreen& Screen() { return m_screen; }

private:
    bool Act();
    void Answer();
    void ChangeValues();
    std::string Place() const; // the scene and its version
    bool IsWanted(const std::string& name, bool is_scene) const;
    void TryScenes();
    void PrepareScene();
    void GoOnAtRandom(uint32_t seed);
    void TryVersions();
    void TryDeeds();
    void Perform();

    const std::string m_file;
    const std::vector<std::string> m_parts;
    const bool m_changes_values;
    MemoryScreen m_screen = MemoryScreen(1280, 800);
    Chance m_chance = Chance(1);
    RandomSteps m_random = RandomSteps(m_chance, m_screen, {.commands = true, .has_own = false});
    std::deque<std::function<void()>> m_steps;
    std::vector<Deed> m_deeds;
    const Scene* m_scene = nullptr;
    SceneVersion m_version;
    const Deed* m_deed = nullptr;

    bool m_is_welcomed = false, m_performs = false, m_has_changed = false, m_has_chosen = false;
    HWND m_asking = nullptr;
    int m_turns = 0, m_answers = 0, m_tries = 0, m_starting = 0;
};

// Starts this program again with a HOME of its own, which goes when it ends, and without threads in its loops, which
// would be missing in other processes. To be called first.
void begin_trials(char** arguments);

// The whole of a tool that is started with a file for its pictures, and the parts of names that are wanted.
template <class Relation>
int run_trials(int count, char** arguments)
{
    if (count < 2)
        return 2;
    begin_trials(arguments);
    return Relation(arguments[1], {arguments + 2, arguments + count}).Run();
}
