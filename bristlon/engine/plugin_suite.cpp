#include "bristlon/engine/plugin_suite.h"

namespace bristlon
{

StrokeHooks stroke_hooks;

} // namespace bristlon
