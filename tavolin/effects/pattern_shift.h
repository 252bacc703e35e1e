#pragma once

#include "tavolin/undo/document_change.h"

struct canvas;

// Moves the picture of a pattern: what leaves at one edge comes back at the opposite one, where the pattern goes on. So
// a painter gets at its seams.
class PatternShift
{
public:
    explicit PatternShift(canvas& document); // begins a step of Undo
    ~PatternShift();                         // ends it, and records the way in scripts
    PatternShift(const PatternShift&) = delete;
    PatternShift& operator=(const PatternShift&) = delete;

    void MoveBy(int dh, int dv); // pixels

private:
    canvas& m_document;
    DocumentChange m_change;
    int m_across = 0, m_down = 0;
};
