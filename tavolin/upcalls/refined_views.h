#pragma once

#include "platform/toolbox/types.h"

#include <vector>

struct DocumentView;

// Reduced views of large pictures first show some of the pixels only, where mixing the layers of all would keep a hand
// waiting that moves a slider or a layer. Views in windows draw such parts once more when nothing changes any longer;
// others show everything at once.
bool refines_at_rest(const DocumentView& view);
void refine_at_rest(DocumentView& view, const std::vector<Rect>& parts); // of the picture
