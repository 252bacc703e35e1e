#pragma once

#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/textedit.h"

#include <string_view>

// The lines of an editable text and their places. Positions are bytes; they always stand between characters.
class TextField
{
public:
    explicit TextField(TEHandle record);
    ~TextField();

    std::string_view Text() const;
    int32_t Before(int32_t position) const; // the next character's start, to the left
    int32_t After(int32_t position) const;
    int32_t WordBefore(int32_t position) const;
    int32_t WordAfter(int32_t position) const;

    void LayOut();
    int LineOf(int32_t position) const;
    int32_t LineStart(int line) const;
    int32_t LineEnd(int line) const; // without the CR
    Point PlaceOf(int32_t position) const;
    int32_t PositionAt(Point point) const;

    void Draw() const;
    void KeepCaretInView();

private:
    bool Wraps() const;
    int16_t Width(int32_t from, int32_t to) const;
    int32_t BreakAfter(int32_t start) const;

    TERec& m_record;
    CurrentPort m_current;
    GrafPort& m_port;
    GrafPort m_kept;
};
