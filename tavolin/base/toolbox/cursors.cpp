#include "tavolin/base/toolbox/cursors.h"

#include "platform/toolbox/quickdraw.h"

#include <map>

namespace
{

bool is_held = false;

// Resources are looked for once, and kept.
const Cursor& plain_cursor(int16_t id)
{
    static std::map<int16_t, Cursor> cursors;
    if (id == cursor_arrow)
        return qd.arrow;
    auto found = cursors.find(id);
    if (found == cursors.end()) {
        const CursHandle resource = MacGetCursor(id);
        found = cursors.emplace(id, resource && *resource ? **resource : qd.arrow).first;
    }
    return found->second;
}

CCrsrHandle get_cached_color_cursor(int16_t id)
{
    static std::map<int16_t, CCrsrHandle> cursors;
    if (const auto found = cursors.find(id); found != cursors.end())
        return found->second;
    const CCrsrHandle resource = GetCCursor(id);
    if (resource)
        cursors.emplace(id, resource);
    return resource;
}

} // namespace

void set_cursor(int16_t id, bool in_colour)
{
    if (is_held)
        return;
    const CCrsrHandle coloured = in_colour ? get_cached_color_cursor(id) : nullptr;
    if (coloured)
        SetCCursor(coloured);
    else
        MacSetCursor(&plain_cursor(id));
}

void set_cursor_hold(bool hold)
{
    is_held = hold;
}
