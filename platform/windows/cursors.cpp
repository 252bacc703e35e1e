#include "platform/drawing/bitmap.h"
#include "platform/screen/back_end.h"
#include "platform/windows/input.h"
#include "platform/windows/services.h"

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

HCURSOR make_cursor_of_icon(HICON icon, const POINT* hot_spot)
{
    if (!icon || icon->Empty())
        return nullptr;
    auto* cursor = new NativeCursor;
    cursor->width = icon->Width();
    cursor->height = icon->Height();
    cursor->hot_spot = hot_spot ? *hot_spot : POINT{icon->Width() / 2, icon->Height() / 2};
    cursor->pixels.assign(icon->Row(0), icon->Row(0) + size_t(icon->Width()) * size_t(icon->Height()));
    return cursor;
}

bool DestroyCursor(HCURSOR cursor)
{
    if (cursor && cursor == shown_cursor)
        SetCursor(LoadCursor(nullptr, IDC_ARROW));
    delete cursor;
    return cursor;
}
