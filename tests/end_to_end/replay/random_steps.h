#pragma once

#include "platform/windows/handles.h"
#include "tests/end_to_end/replay/chance.h"
#include "tests/end_to_end/replay/longer_steps.h"

#include <string>

class MemoryScreen;
struct canvas;

// What a painter might do next.
class RandomSteps
{
public:
    struct Options {
        bool commands = false; // of the menus, all tools and values of palettes, too; dialogs are accepted as they come
        bool shapes = false;   // mostly shapes and texts
        bool longer = false;   // steps that take several moves, too
        bool has_own = true;   // materials
    };
    RandomSteps(Chance& chance, MemoryScreen& screen, const Options& options);

    void Begin(); // once there is a library of brushes
    void Choose();
    void Next();

    int Left() const { return m_left; }
    void SetLeft(int steps) { m_left = steps; }
    void Say(const std::string& what);
    const std::string& Last() const { return m_last; }
    const std::string& Library() const { return m_library; }
    POINT AnyPlace(); // of the picture, where the window shows it

private:
    void AnyCommand();
    void AnyTool();
    void AnyPaletteValue();
    void TryUnderpainting();
    void ShapeStep(canvas& document);
    template <class Input>
    void WithModifier(Input&& input);
    POINT OnPoint(canvas& document); // of a shape

    Chance& m_chance;
    MemoryScreen& m_screen;
    const Options m_options;
    LongerSteps m_longer;
    std::string m_library, m_last;
    int m_left = 0;
};
