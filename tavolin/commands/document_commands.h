#pragma once

#include "tavolin/upcalls/document_windows.h"

struct CommandRequest;
struct canvas;
struct RecentDocument;

// Documents and their files, as the File menu works on them.

void open_command();
void open_recent_document(const CommandRequest& request); // the item of the menu tells which
bool open_recent(RecentDocument chosen);

// Those that were open when the program ended, where the application's defaults or the interface ask for it. False:
// none.
bool reopen_documents_at_start();
bool& reopen_documents_switch();

void save_command();
void save_as_command();
void save_next_version(); // beside the older ones, under a name with the next number
void revert_command();    // asks first

void quit_command();
