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

int half_a_line_or(int metric)
{
    return std::max(GetSystemMetrics(metric), theme::scaled(theme::menu_item_height) / 2);
}
} // namespace

OpeningClick::OpeningClick() : m_place(newest_place()), m_time(GetMessageTime()) {}

bool OpeningClick::IsNear(int reach) const
{
    const POINT now = newest_place();
    return std::abs(now.x - m_place.x) <= reach && std::abs(now.y - m_place.y) <= reach;
}

bool OpeningClick::Press()
{
    if (!tip_bounced()) {
        constexpr uint32_t quick = 250; // milliseconds; then hands may have gone to the next line
        const uint32_t lifted = GetMessageTime() - m_time;
        const int reach = lifted <= quick ? half_a_line_or(SM_CXDOUBLECLK) : GetSystemMetrics(SM_CXDRAG);
        m_lasts &= lifted <= GetDoubleClickTime() && IsNear(reach);
        m_place = newest_place();
    }
    return m_lasts;
}

bool OpeningClick::Release()
{
    const bool was_dragged = !IsNear(half_a_line_or(SM_CXDRAG));
    m_place = newest_place();
    m_time = GetMessageTime(); // slow hands hold each click for long
    return !m_lasts || was_dragged;
}
