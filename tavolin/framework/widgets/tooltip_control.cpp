#include "tavolin/framework/widgets/tooltip_control.h"

#include "platform/windows/window.h"
#include "tavolin/framework/core/object.h"

namespace Framework
{

TooltipControl::~TooltipControl()
{
    if (IsWindow(m_tip))
        DestroyWindow(m_tip);
}

HWND TooltipControl::Attach(Object& element)
{
    m_owner = element.GetInnerWindow();
    m_text = element.GetToolTip();
    return m_owner;
}

void TooltipControl::OnTextChanged(DataBinding::IDataSource* /*source*/) {}

} // namespace Framework
