#include "tavolin/views/brush_cursor.h"

#include "tavolin/base/toolbox/cursors.h"

int16_t& brush_cursor_preference()
{
    static int16_t preference = 0;
    return preference;
}

void set_brush_cursor()
{
    constexpr int16_t cursors[] = {128, 213, 132, 130, 135, 129, 134, 131, 133};
    int16_t& preference = brush_cursor_preference();
    if (preference < 0 || preference >= int16_t(std::size(cursors)))
        preference = 0;
    set_cursor(cursors[preference], true);
}
