#pragma once

#include "platform/windows/services.h"

// What reaches the program from the window system. Most messages become toolbox events; the rest belongs to the
// frame around the program and is answered here.
LRESULT MainWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT SubWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam);      // palettes and dialogs
LRESULT DocumentWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam); // inside the client window

// From any thread: leaves everything that runs, and ends the program; see ProgramAbort.
void abort_program();

// What was dropped, or opened by a later start, is opened in the next quiet moment, one after the other. While a dialog
// asks something, a script plays or a stroke is painted, the files wait: another document would come between.
void handle_dropped_files(HDROP drop);
void open_dropped_files();
bool dropped_files_wait(); // also those that the program has not heard of yet
