#pragma once

// The named sources that tell the interface about the brush in use.

void publish_current_variant(); // after another variant became current
void publish_brush_previews();  // after its size or opacity changed, or the tool brought its own
