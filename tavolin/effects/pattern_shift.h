#pragma once

#include "bristlon/host/picture_database.h"
#include "tavolin/undo/document_change.h"

#include <cstdint>

struct canvas;

enum class ShiftedParts : int16_t { Canvas = 0, All = 1 }; // older scripts leave the layers where they are

// Moves the picture of a pattern: what leaves at one edge comes back at the opposite one, where the pattern goes on. So
// a painter gets at its seams.
class PatternShift
{
public:
    explicit PatternShift(canvas& document, ShiftedParts parts = ShiftedParts::All); // begins a step of Undo
    ~PatternShift(); // ends it, and records the way in scripts
    PatternShift(const PatternShift&) = delete;
    PatternShift& operator=(const PatternShift&) = delete;

    void MoveBy(int dh, int dv); // pixels

private:
    void ShiftPlane(const picture_database& plane, int dh, int dv) const;

    canvas& m_document;
    const ShiftedParts m_parts;
    DocumentChange m_change;
    int m_across = 0, m_down = 0;
    bool m_lacks_memory = false; // all of it is taken back
};
