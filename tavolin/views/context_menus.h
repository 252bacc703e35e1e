#pragma once

struct DocMouseEvent;

// The menu of the current tool, where the right mouse button was pressed in a document. Some tools have none.
void show_tool_context_menu(const DocMouseEvent& event);
