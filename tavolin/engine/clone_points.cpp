#include "tavolin/engine/clone_points.h"

ClonePointState& clone_points()
{
    static ClonePointState state;
    return state;
}
