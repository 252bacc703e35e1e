#pragma once

// The program's clipboard and the one that all programs share. What is copied here becomes a picture for others when
// one of them asks for it, or at the end; what they copied becomes a layer to paste here.

void export_clipboard_to_scrap(); // when others do not have it yet
void answer_other_programs();     // both while nothing else happens
void sync_clipboard_from_system();

void clipboard_was_filled(); // by this program
