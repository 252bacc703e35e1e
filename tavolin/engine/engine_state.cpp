#include "tavolin/engine/engine_state.h"

EngineState& engine_state()
{
    static EngineState state;
    return state;
}
