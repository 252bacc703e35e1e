#pragma once

// On a layer of liquid ink an eraser paints as ink that takes ink away. A stroke begins with this before the tool's
// brush is swapped in, and ends it after the brush has left.
void begin_ink_eraser();
void end_ink_eraser();
