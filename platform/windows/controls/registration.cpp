#include "platform/windows/controls/control.h"

void register_native_controls()
{
    register_button();
    register_static();
    register_edit();
    register_list_box();
    register_combo_box();
    register_scroll_bar();
    register_trackbar();
    register_tooltips();
    register_tabs();
}
