#include "nxcore/memory/globals.h"

HWND TWIN_NxGlobals::ghMainFrame = nullptr;
bool TWIN_NxGlobals::gEMMX = true;
