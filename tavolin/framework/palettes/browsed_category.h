#pragma once

#include <string>

// The brush drawer shows the brushes of one category, which need not be that of the brush in use. Its place among the
// categories is the value of the source "category".

std::string browsed_brush_category();
void browse_brush_category(int16_t index);

// Goes to the category of the brush in use, now and whenever it changes. Once.
void follow_brush_category();
