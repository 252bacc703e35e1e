#include "platform/windows/opening_click.h"

#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cstdlib>

namespace
{
POINT newest_place()
{
    return message_point(LPARAM(GetMessagePos()));
}

int half_a_line()
{
    return theme::scaled(theme::menu_item_height) / 2;
}
} // namespace

OpeningClick::OpeningClick() : m_place(newest_place()), m_time(GetMessageTime()) {}

bool OpeningClick::IsNear(int reach) const
{
    const POINT now = newest_place();
    reach = std::max(reach, half_a_line());
    return std::abs(now.x - m_place.x) <= reach && std::abs(now.y - m_place.y) <= reach;
}

bool OpeningClick::Press()
{
    if (!tip_bounced()) {
        m_lasts &= GetMessageTime() - m_time <= GetDoubleClickTime() && IsNear(GetSystemMetrics(SM_CXDOUBLECLK));
        m_place = newest_place();
    }
    return m_lasts;
}

bool OpeningClick::Release()
{
    const bool was_dragged = !IsNear(GetSystemMetrics(SM_CXDRAG));
    m_place = newest_place();
    m_time = GetMessageTime(); // slow hands hold each click for long
    return !m_lasts || was_dragged;
}
