#pragma once

#include "tavolin/interface/panel.h"

// The Scripts palette shows what one script does, a row for each command, and lets the painter change it.

class ScriptItemList : public CPalettedBuddy
{
public:
    void Draw(Graphics& graphics, const RECT& place) override;
    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override;
    void Scroll(int rows, const RECT& place) override;
    bool Key(const EventRecord& event, const RECT& place) override; // deletes the selected commands
    bool OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw) override;

private:
    EventRecord m_last_click{};
    int m_last_row = -1;
};

struct ScriptListRange {
    int rows = 0, seen = 0, first = 0;
};
ScriptListRange script_list_range();
void scroll_script_list(int first_row);

bool script_list_is_open();
bool script_rows_selected();
bool script_clipboard_filled();

// --- Commands. Those that change a script do nothing while it is recorded or played.
void script_list_open(); // asks which
void script_list_close();
void script_list_cut();
void script_list_copy();
void script_list_paste(); // before the selected command
void script_list_clear();
void script_list_select_all();
void script_list_deselect_command();

void check_script_list();    // scripts came or went: one that is gone, or in another library, is shown no longer
void reload_script_list();   // the one that it shows may hold other commands now
void show_selected_script(); // the one that the selector above the list shows

// A playback pauses: the list shows where.
void follow_paused_playback();
