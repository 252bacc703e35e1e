#pragma once

#include "platform/windows/handles.h"
#include "platform/windows/services.h"

#include <string>

// The native windows that hold the program: the main window fills the desktop and owns all others, the
// client window inside it holds the documents.
struct ProgramWindows {
    HMODULE resources = nullptr; // texts, icons and cursors of the shell, in the interface's language
    HWND main = nullptr;
    HWND client = nullptr;
    HWND host = nullptr; // hidden parent of the main window in chromeless mode
    std::wstring title;
};
ProgramWindows& program_windows();

// The window classes; false ends the start.
bool InitApplication();

// The main and client windows and the toolbox session; false ends the start. The first ten characters
// "chromeless" of the command line choose that mode, where the edition allows it.
bool InitInstance(std::vector<std::wstring> arguments);

// Unless it is on the screen already. Questions need it: they stand on it. It comes back where it was left.
void show_main_window();
void keep_main_window_place(); // with the preferences

void end_toolbox_session();
