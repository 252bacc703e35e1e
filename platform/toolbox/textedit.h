#pragma once

#include "platform/toolbox/quickdraw.h"

// An editable text in the current port. Lines end with CR; positions count bytes.

struct TERec {
    Rect destRect; // where lines are laid out; its top moves when the text scrolls
    Rect viewRect; // what is seen of them
    Handle hText;
    int32_t teLength;
    int32_t selStart, selEnd;
    int32_t selAnchor; // where an extended selection holds on
    int16_t txFont, txSize, txFace;
    int16_t lineHeight, fontAscent;
    int16_t just;   // 0 left, 1 centre, -1 right
    int16_t crOnly; // below 0: only CR ends a line
    bool active, caretVisible, autoView;
    uint32_t caretTime;
    GrafPort* inPort;
    int16_t nLines;
    Handle lineStarts; // int32_t each, nLines + 1 of them
};
using TEHandle = TERec**;

void TEInit();
TEHandle TENew(const Rect* text, const Rect* view);
void TEDispose(TEHandle record);

void TESetText(const void* text, int32_t size, TEHandle record);
Handle TEGetText(TEHandle record); // belongs to the record
void TESetSelect(int32_t from, int32_t to, TEHandle record);
void TESetAlignment(int16_t alignment, TEHandle record);

void TEActivate(TEHandle record);
void TEDeactivate(TEHandle record);
void TEIdle(TEHandle record); // blinks the caret
void TEKey(int16_t character, TEHandle record);
void TEInsert(const void* text, int32_t size, TEHandle record);
void TEDelete(TEHandle record);
void TEClick(Point point, bool extend, TEHandle record); // follows the mouse

void TECalText(TEHandle record); // lays the lines out again
void TEUpdate(const Rect* rect, TEHandle record);
void TEScroll(int16_t dh, int16_t dv, TEHandle record);
void TEAutoView(bool on, TEHandle record); // keeps the caret in view
void TESelView(TEHandle record);

void TECut(TEHandle record); // by way of the scrap
void TECopy(TEHandle record);
void TEPaste(TEHandle record);
