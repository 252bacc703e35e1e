#include "tavolin/interface/list_menu.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/interface/pop_up_menu.h"
#include "tavolin/upcalls/command_request.h"

void run_list_menu(std::span<const char* const> keys, Point point)
{
    int16_t item = 0;
    {
        PopUpMenu menu;
        for (const char* const key : keys)
            key ? menu.AddCommand(key) : menu.AddLine();
        LocalToGlobal(&point);
        item = menu.Choose(point);
    }
    if (item > 0 && keys[size_t(item - 1)])
        ExecuteCommandByKey(keys[size_t(item - 1)]);
}
