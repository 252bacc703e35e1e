#include "platform/screen/back_end.h"
#include "platform/windows/input.h"

namespace
{
HCURSOR shown_cursor = nullptr;
}

HCURSOR SetCursor(HCURSOR cursor)
{
    HCURSOR before = shown_cursor;
    if (cursor != before) {
        shown_cursor = cursor;
        screen_back_end().SetCursor(cursor);
    }
    return before;
}

HCURSOR GetCursor()
{
    return shown_cursor;
}
