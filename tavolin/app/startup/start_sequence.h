#pragma once

#include "tavolin/upcalls/starting.h"

// From the first window to the event loop, and out again.
void AppMain();

// Every subsystem in the order in which they need each other; false: the program cannot run, and said why.
bool AppInit();
