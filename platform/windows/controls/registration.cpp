#include "platform/windows/controls.h"

void register_native_controls() {}
