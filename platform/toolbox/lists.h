#pragma once

#include "platform/toolbox/controls.h"

// Scrolling lists and grids of cells that hold small data, text unless a definition draws them.

enum ListFlag : int16_t {
    lOnlyOne = 0x80, // one selection at a time
    lExtendDrag = 0x40,
    lNoExtend = 0x10,
    lNoNilHilite = 0x02 // empty cells are never lit
};

struct ListCells;

struct ListRec {
    Rect rView; // without the scroll bar
    WindowPtr port;
    Point cellSize;
    Rect visible; // cells on view
    ControlRef vScroll;
    int16_t selFlags;
    bool lActive, drawIt;
    Ref refCon;
    Rect dataBounds; // all cells
    Point lastClick;
    uint32_t clikTime;
    int16_t definition;
    ListCells* cells;
};
using ListHandle = ListRec**;

enum ListMessage : int16_t { lDrawMsg = 1, lHiliteMsg = 2 };
using ListProc = void (*)(int16_t message, bool selected, const Rect* cell, const void* data, int16_t size,
                          ListHandle list);
void SetListDefinition(int16_t id, ListProc draw); // lists made with this number draw their cells with it

// `cells` counts columns and rows; a cell size of 0 fits the view's width and a line of text.
ListHandle LNew(WindowPtr window, const Rect* view, const Rect* cells, Point cell_size, int16_t definition,
                bool scroll_bar);
void LDispose(ListHandle list);
void LSetDrawingMode(bool draw, ListHandle list);

int16_t LAddRow(int16_t count, int16_t at, ListHandle list); // the first new row
void LDelRow(int16_t count, int16_t at, ListHandle list);    // count 0: all
void LSetCell(const void* data, int16_t size, Point cell, ListHandle list);
void LGetCell(void* data, int16_t* size, Point cell, ListHandle list); // `size`: room, then length
void LCellRect(Rect* rect, Point cell, ListHandle list);

void LSetSelect(bool select, Point cell, ListHandle list);
bool LGetSelect(bool search_on, Point* cell, ListHandle list); // searches from `cell` on, or asks for it alone
bool LNextCell(bool next_column, bool next_row, Point* cell, ListHandle list);
void LAutoScroll(ListHandle list); // brings the first selected cell on view
void LScroll(int16_t columns, int16_t rows, ListHandle list);

bool LClick(Point point, int16_t modifiers, ListHandle list);       // follows the mouse; true for a double click
bool LKey(uint8_t character, ListHandle list);                      // arrows, page keys, first letters; false: not used
bool wheel_list_below(WindowPtr window, Point place, int steps_up); // false: no list of the window is there
void LUpdate(RgnHandle region, ListHandle list);
void LDraw(Point cell, ListHandle list);
void LActivate(bool activate, ListHandle list);

void Qmw_LSetSelFlags(ListHandle list, int16_t flags);

// After a press in a cell: true when the mouse, held down, leaves the list; `end` is where it was let go.
bool Qmw_LTearOff(ListHandle list, Point start, Point* end);
