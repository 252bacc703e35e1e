#include "platform/windows/services.h"
#include "platform/windows/services/standard_cursors.h"

HCURSOR LoadCursor(HMODULE, const wchar_t* name)
{
    return standard_cursor(name ? name : IDC_ARROW);
}
