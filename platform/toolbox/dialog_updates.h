#pragma once

struct EventRecord;

// Draws a window that stands behind a modal dialog, when the dialog's own filter does not. Without it, such windows
// wait until the dialog is gone.
using UpdateBehindDialogs = void (*)(const EventRecord& event);
UpdateBehindDialogs& update_behind_dialogs();
