#include "tavolin/base/dialogs/preview_control.h"

#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/cursors.h"

#include <algorithm>

namespace
{

constexpr int16_t hand_cursor = 205;

// Of one direction: what is shown, and where.
struct Extent {
    int from, to, length;
};

Extent extent_of(int picture, int place, int scrolled)
{
    return picture > place ? Extent{scrolled, 0, place} : Extent{0, (place - picture) / 2, picture};
}

} // namespace

CPreviewCtrl::CPreviewCtrl(DialogPtr dialog, int16_t item, int height, int width)
    : m_dialog(dialog), m_height(height), m_width(width)
{
    GetDialogItem(dialog, item, nullptr, nullptr, &m_place);
    m_top = std::max(0, (height - (m_place.bottom - m_place.top)) / 2);
    m_left = std::max(0, (width - (m_place.right - m_place.left)) / 2);
    m_scrolls = height > m_place.bottom - m_place.top || width > m_place.right - m_place.left;
}

void CPreviewCtrl::Draw()
{
    if (m_height == 0)
        return;
    const Extent rows = extent_of(m_height, m_place.bottom - m_place.top, m_top);
    const Extent columns = extent_of(m_width, m_place.right - m_place.left, m_left);
    const auto rect = [&](int top, int left) {
        return Rect{int16_t(top), int16_t(left), int16_t(top + rows.length), int16_t(left + columns.length)};
    };
    const CurrentPort port(m_dialog);
    DrawImage(rect(rows.from, columns.from), rect(m_place.top + rows.to, m_place.left + columns.to));
}

bool CPreviewCtrl::HandleMouseDown(const EventRecord& press)
{
    const CurrentPort port(m_dialog);
    Point place = press.where;
    GlobalToLocal(&place);
    if (!IsScrollable() || !MacPtInRect(place, &m_place))
        return false;
    const auto scrolled = [](int now, int by, int picture, int room) {
        return std::clamp(now - by, 0, std::max(0, picture - room));
    };
    set_cursor(hand_cursor);
    for (Point before = place; wait_click_or_drag(place) == MouseWait::Moved; before = place) {
        m_top = scrolled(m_top, place.v - before.v, m_height, m_place.bottom - m_place.top);
        m_left = scrolled(m_left, place.h - before.h, m_width, m_place.right - m_place.left);
        Draw();
    }
    set_cursor(cursor_arrow);
    inval_window_rect(m_dialog, m_place);
    return true;
}

void CPreviewCtrl::DrawPixels(const uint32_t* pixels, int row_pixels, const Rect& to)
{
    PixMap map = {};
    map.baseAddr = reinterpret_cast<Ptr>(const_cast<uint32_t*>(pixels));
    map.rowBytes = row_pixels * 4;
    map.bounds = to;
    map.pixelSize = 32;
    CopyBits(&map, *qd.thePort->portPixMap, &to, &to, srcCopy, nullptr);
}
