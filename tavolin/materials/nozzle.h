#pragma once

#include "bristlon/host/stroke.h"

// The image hose sprays the cells of a picture, the nozzle. Without one it paints nothing.
StructuredCloneParams& current_nozzle();
