#pragma once

#include "platform/toolbox/types.h"

// Paint lies below a digital wash that is still wet: white would not show, and red on blue would be black. Where a
// stroke is about to begin on such a wash, asks once whether it is to dry first. The press is spent with the answer, so
// true means that the stroke doesn't begin.
bool asked_about_wet_wash(Point place);
