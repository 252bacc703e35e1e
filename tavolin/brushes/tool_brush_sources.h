#pragma once

// Size and opacity of the brush that the current tool brought along, for widgets, which are bound to their names:
// "brush-substitution-radius" (its natural logarithm) and "brush-substitution-opacity", both 16.16. What a widget sets
// there changes the tool's brush.
void publish_tool_brush();
