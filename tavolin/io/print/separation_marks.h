#pragma once

#include "tavolin/io/print/page_place.h"

#include "nxcore/strings/wide_string.h"

#include <string>

// What stands around the picture on each page of a separation: targets that show whether the plates lie exactly over
// each other, patches of grey and ink, and a caption. PostScript in the page's own units, from the top down.
std::string separation_marks(const PagePlace& picture, const PrintRecord& page, int plate, const TNxStringUTF8& name);
