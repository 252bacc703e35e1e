#pragma once

#include "platform/toolbox/types.h"

#include "tavolin/upcalls/drawn_layers.h"

struct canvas;
struct cruiser;
struct picture;

// Before drawing: plug-in layers show what lies below them now.
void refresh_plugin_layers(picture* document, const Rect& area);

// Asks before a layer loses what its plug-in or reference keeps for it, and does so; scripts do not ask. False: the
// user refused.
bool confirm_commit_dynamic_layer(cruiser* object);

// The current layer so, or without one the document. Null: it has no pixels, or the painter keeps it as it is.
picture* committed_picture(canvas& document);

bool confirm_collapse(); // the same for layers that are joined with others
