#pragma once

#include "platform/toolbox/quickdraw.h"
#include "platform/windows/controls/typing_history.h"

#include <string>

// An editable text in the current port. Lines end with CR; positions count bytes.

struct TERec {
    Rect destRect; // where lines are laid out; moves when the text scrolls
    Rect viewRect; // what is seen of them. A view of one line scrolls sideways instead of wrapping
    Handle hText;  // the text; may be replaced, followed by TECalText
    int32_t teLength;
    int32_t selStart, selEnd;
    int32_t selAnchor; // the end of the selection that stays when it is extended
    int16_t txFont, txSize, txFace;
    int16_t lineHeight, fontAscent;
    RGBColor backColor; // behind the text
    bool active, caretVisible, autoView;
    uint32_t caretTime, clickTime; // ticks
    GrafPort* inPort;
    int16_t nLines;
    Handle lineStarts; // int32_t each, nLines + 1 of them
    TypingHistory<std::string>* history;
};
using TEHandle = TERec**;

void TEInit();
TEHandle TENew(const Rect* text, const Rect* view);
void TEDispose(TEHandle record);

void TESetText(const void* text, int32_t size, TEHandle record);
Handle TEGetText(TEHandle record); // belongs to the record
void TESetSelect(int32_t from, int32_t to, TEHandle record);

void TEActivate(TEHandle record);
void TEDeactivate(TEHandle record);
void TEIdle(TEHandle record); // blinks the caret
void TEKey(int16_t character, TEHandle record);
void TEInsert(const void* text, int32_t size, TEHandle record);
void TEDelete(TEHandle record);
void TEClick(Point point, bool extend, TEHandle record); // follows the mouse

void TECalText(TEHandle record); // lays the lines out again; what was typed before can't be undone
void TEUpdate(const Rect* rect, TEHandle record);
void TEAutoView(bool on, TEHandle record); // keeps the caret in view

void TEUndo(TEHandle record);
void TERedo(TEHandle record);

void TECut(TEHandle record); // by way of the scrap
void TECopy(TEHandle record);
void TEPaste(TEHandle record);
