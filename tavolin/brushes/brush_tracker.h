#pragma once

// Tells whoever lists the brushes in use that the current one changed or painted.
void notify_brush_tracker();
