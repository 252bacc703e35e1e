#pragma once

#include "platform/toolbox/events.h"

// What the event loop hands to the documents.

// Keys while a document is in front: shortcuts of commands and tools.
void document_key_down(const EventRecord& event);

// Marching outlines and the like; how long the loop may sleep, in ticks.
uint32_t document_idle_step();
