#include "tavolin/materials/nozzle.h"

StructuredCloneParams& current_nozzle()
{
    static int16_t rank_counters[3] = {};
    static StructuredCloneParams nozzle = {
        .rank_dimensions = 1,
        .rank_counters = {&rank_counters[0], &rank_counters[1], &rank_counters[2]},
    };
    return nozzle;
}
