#pragma once

#include "content/brushes/drawing_brushes.h"
#include "content/brushes/finishing_brushes.h"
#include "content/brushes/painting_brushes.h"

inline const ShippedCategory* const shipped_categories[] = {
    &pencils,    &pens,        &chalks,   &markers, &oils,    &acrylics, &watercolours,
    &airbrushes, &liquid_inks, &blenders, &erasers, &cloners, &effects,
};
