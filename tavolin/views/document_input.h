#pragma once

#include "platform/toolbox/events.h"

struct DocMouseEvent;

// Where the pointer and the keys go while documents are open: to the current tool, to the rulers, to what is being
// typed, or to the shortcuts.

void edit_area_mouse_down(const DocMouseEvent& event);
void edit_area_mouse_move(const DocMouseEvent& event);
void edit_area_mouse_up(const DocMouseEvent& event);
void edit_area_adjust_cursor(const DocMouseEvent& event);

// A press on a document that is not the current one: true when it took a colour from it, and it stays in the back.
bool pick_from_other_document(const DocMouseEvent& event);

void document_key_down(const EventRecord& event);

bool stroke_goes_on(); // a brush is down and follows the hand

// While a gesture paints or picks a colour, work that can wait has to.
bool is_document_busy();

// Marching outlines and the like; how long the loop may sleep, in ticks.
uint32_t document_idle_step();
