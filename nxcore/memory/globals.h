#pragma once

#include "platform/windows/handles.h"

// What the program tells this library about itself before anything else uses it.
struct TWIN_NxGlobals {
    static HWND ghMainFrame;
    static bool gEMMX; // the processor runs the four-pixel vector forms
};
