#pragma once

#include "tavolin/upcalls/tracing_paper.h"

float get_tracing_paper_opacity(); // 0 to 1
void set_tracing_paper_opacity(float opacity);
