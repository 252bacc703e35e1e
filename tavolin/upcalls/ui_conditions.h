#pragma once

#include "tavolin/upcalls/interface_state.h"

// The answer to a `UiCondition`: 0 no, 1 yes, 2 not applicable.
int16_t query_ui_condition(int16_t condition);
