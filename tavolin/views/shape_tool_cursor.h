#pragma once

struct EventRecord;

// The cursor of the tools for shapes and texts. While a key lends them another tool, the property bar shows that one.
void adjust_shape_tool_cursor(const EventRecord& event);
