#pragma once

// The Edit menu while a text is typed.

bool text_is_edited(); // the text tool is at hand, and its text selected
bool edited_text_has_selection();

void cut_edited_text();
void copy_edited_text();
void paste_into_edited_text();
bool select_all_edited_text(); // false: no text is edited
