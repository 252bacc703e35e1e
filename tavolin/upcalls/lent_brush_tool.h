#pragma once

// Takes up the brush tool for brushes that come back after a recording. What the cloner put its own in place of waits
// until the painter does.
void lend_brush_tool();
