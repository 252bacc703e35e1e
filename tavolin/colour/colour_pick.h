#pragma once

struct DocMouseEvent;

// The colour of a document under the pointer becomes the selected one, and goes on following the pointer until the
// button is released. With `several`, the brush loads all the colours that it covers.
void pick_color_at_click(const DocMouseEvent& event, bool several);
void pick_color_move(const DocMouseEvent& event);
void pick_color_end();
bool color_pick_is_tracked();
