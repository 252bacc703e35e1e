#pragma once

// Plug-ins in files: shared objects in the folder "Plug-ins" beside the program, and in the painter's own.

// Start-up step, before the brushes. What cannot be loaded is left out.
bool LoadAllPlugins();
bool tell_refused_plugins(); // when there is a window to tell it in

void end_plugins();
