#pragma once

#include "platform/windows/handles.h"

class Chance;
class MemoryScreen;
class RandomSteps;

// What takes a painter several moves of the hand, and may be broken off between them.
class LongerSteps
{
public:
    LongerSteps(Chance& chance, MemoryScreen& screen, RandomSteps& steps)
        : m_chance(chance), m_screen(screen), m_steps(steps)
    {
    }

    void Next();

private:
    void StrokeWithPen(); // pressure, tilt and barrel
    void TurnView();
    void Wash(); // which flows on for a while
    void AnyBrush();
    void Rest();
    void WriteText();
    void Transform();
    void TypeWhileDragging();
    void AnyKey();

    Chance& m_chance;
    MemoryScreen& m_screen;
    RandomSteps& m_steps;
};
