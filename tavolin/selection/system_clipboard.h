#pragma once

// The program's clipboard and the one that all programs share. What is copied here becomes a picture for others when
// the painter turns to them; what they copied becomes a layer to paste here when the painter comes back.

void export_clipboard_to_scrap(); // when others do not have it yet
void sync_clipboard_from_system();

void clipboard_was_filled(); // by this program
