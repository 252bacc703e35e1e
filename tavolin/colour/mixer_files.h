#pragma once

#include <string>

// The mixer's two files: its ready colours, and its pad with the view of it.

// False: not written. The old file is then as it was.
bool WriteMixerColorsFile(const std::wstring& path);
bool WriteMixerPadFile(const std::wstring& path);

// False, and no change: it cannot be read, or is none of them.
bool ReadMixerColorsFile(const std::wstring& path);
bool ReadMixerPadFile(const std::wstring& path);

// Between sessions the mixer stays in the workspace's folder.
void mixer_load_saved();  // once, when it is first shown
bool mixer_is_loading();  // the pad is drawn meanwhile
void note_mixer_change(); // it is worth saving
void mixer_save_on_quit();
void mixer_reset_for_workspace(); // another one was chosen

// Commands; they ask for the file.
void load_mixer_colors();
void save_mixer_colors_as();
void open_mixer_pad();
void save_mixer_pad_as();
