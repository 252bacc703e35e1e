#include "tavolin/views/document_controls.h"

#include "platform/toolbox/windows.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/document_window.h"

#include <algorithm>

DbryControl::~DbryControl()
{
    if (IsWindow(m_native))
        DestroyWindow(m_native);
}

void DbryControl::CreateChild(const wchar_t* window_class, uint32_t style)
{
    const TNxRect& place = GetRect();
    m_native =
        CreateWindowExW(0, window_class, L"", WS_CHILD | WS_VISIBLE | style, place.left, place.top, place.GetWidth(),
                        place.GetHeight(), GetDocWindow()->GetWindow()->native, 0, nullptr, nullptr);
}

bool DbryControl::Invalidate()
{
    return m_native && InvalidateRect(m_native, nullptr, true);
}

void DbryControl::Show(bool show)
{
    if (m_native)
        ShowWindow(m_native, show ? SW_SHOW : SW_HIDE);
    DbryView::Show(show);
}

void DbryControl::UpdateNativeBounds()
{
    const TNxRect& place = GetRect();
    if (m_native)
        MoveWindow(m_native, place.left, place.top, place.GetWidth(), place.GetHeight(), true);
}

void DbryDocScrollBar::CreateNative()
{
    CreateChild(L"scrollbar", m_vertical ? SBS_VERT : SBS_HORZ);
}

void DbryDocScrollBar::SetRange()
{
    const DocumentViewState& state = GetDocWindow()->GetEditArea().GetPicture()->view_state;
    const TNxRect &range = state.scroll_range, &shown = state.scroll_rect;
    const int step = std::max<int>(state.scroll_divisor, 1);
    const int room = m_vertical ? range.bottom - shown.GetHeight() : range.right - shown.GetWidth();
    m_position = (m_vertical ? shown.top : shown.left) / step;
    ScrollInfo info;
    info.mask = SIF_RANGE | SIF_POS;
    info.max = std::max(0, room / step);
    info.position = m_position;
    SetScrollInfo(m_native, SB_CTL, &info, true);
}

void DbryDocScrollBar::Scroll(WPARAM wparam)
{
    constexpr int line = 8;
    DbryEditArea& area = GetDocWindow()->GetEditArea();
    const Rect& content = area.GetPicture()->view_state.content_rect;
    const int page = std::max((m_vertical ? rect_height(content) : rect_width(content)) / 2, 16);
    int wanted = m_position;
    switch (low_word(wparam)) {
    case SB_LINEUP:
    case SB_TOP:
        wanted -= line;
        break;
    case SB_LINEDOWN:
    case SB_BOTTOM:
        wanted += line;
        break;
    case SB_PAGEUP:
        wanted -= page;
        break;
    case SB_PAGEDOWN:
        wanted += page;
        break;
    case SB_THUMBTRACK:
        wanted = high_word(wparam);
        break;
    default:
        return;
    }
    ScrollInfo info;
    GetScrollInfo(m_native, SB_CTL, &info);
    wanted = std::clamp(wanted, info.min, std::max(info.min, info.max));
    const int by = m_position - wanted;
    if (by == 0)
        return;
    info.mask = SIF_POS;
    info.position = m_position = wanted;
    SetScrollInfo(m_native, SB_CTL, &info, true);
    area.ScrollBySteps(m_vertical ? 0 : by, m_vertical ? by : 0);
}

void DbryDocSizeBox::CreateNative()
{
    CreateChild(L"scrollbar", SBS_SIZEGRIP | SBS_SIZEBOXBOTTOMRIGHTALIGN);
}
