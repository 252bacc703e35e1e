#pragma once

#include "platform/toolbox/types.h"

struct DocumentView;
struct canvas;
struct picture;

// What a document asks of those who know selections, their paths and masks.

// As the painter would: a step of Undo, which scripts know.
void select_nothing(canvas* document);
void delete_layer_mask(canvas& document); // of the current layer

// --- The paths of a picture's selection
void clear_picture_friskets(picture* holder);
void clear_selection_mask_rect(picture* holder, Rect& area, bool show_progress);
int frisket_draw_mode(const canvas& document);
void set_frisket_draw_mode(canvas& document, int mode);         // 0 paint anywhere, 1 outside, 2 inside
void set_and_record_frisket_draw_mode(int mode);                // as the painter chooses it: 1 and 2 need a selection
void set_frisket_outline_shown(DocumentView* view, bool shown); // the handles of picked paths
void rebuild_selection_from_friskets(picture* holder);          // renders the mask anew
bool any_selection_path_marked(const picture* holder);          // whether a frisket is part of the selection
bool any_selection_path_on(const picture* holder);              // or is picked

// All paths as they are now, in scripts; playing it back makes an undo step when asked.
void record_current_frisket_selection(const canvas& document, bool with_undo);
