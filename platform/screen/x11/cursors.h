#pragma once

#include "platform/screen/cursor.h"
#include "platform/screen/x11/connection.h"

namespace x11
{
// A cursor of 32-bit pixels; null makes one without any. To be freed by the caller.
Cursor make_cursor(const Connection& connection, const NativeCursor* shape);
} // namespace x11
