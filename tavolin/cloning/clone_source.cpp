#include "tavolin/cloning/clone_source.h"

ClonePointState& clone_points()
{
    static ClonePointState state;
    return state;
}

bool& clone_source_is_movie()
{
    static bool is_movie = false;
    return is_movie;
}

bool& tracing_paper_on()
{
    static bool on = false;
    return on;
}

void forget_clone_source(const picture* released)
{
    if (clone_points().clone_source == released)
        clone_points().clone_source = nullptr;
}
