#pragma once

#include "tavolin/upcalls/tracing_paper.h"

void set_tracing_paper_opacity(float opacity);
