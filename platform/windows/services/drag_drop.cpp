#include "platform/windows/input.h"
#include "platform/windows/native_window.h"
#include "platform/windows/services.h"

namespace
{
// The nearest window around a point that takes drops.
NativeWindow* target_at(POINT point)
{
    NativeWindow* window = hit_window(point).window;
    while (window && !window->drop_target)
        window = window->TopLevel() ? nullptr : window->parent;
    return window;
}

// One drag: who is below the pointer, and what a drop there would do.
class Drag
{
public:
    Drag(DragSource& source, const DragPayload& payload, uint32_t allowed)
        : m_source(source), m_payload(payload), m_allowed(allowed)
    {
    }

    void Move(POINT point)
    {
        NativeWindow* now = target_at(point);
        uint32_t wanted = m_allowed;
        if (now != m_over) {
            Leave();
            m_over = now;
            if (m_over)
                m_over->drop_target->DragEnter(m_payload, point, &wanted);
        } else if (m_over) {
            m_over->drop_target->DragOver(point, &wanted);
        }
        m_effect = m_over ? wanted & m_allowed : DROPEFFECT_NONE;
        if (m_source.GiveFeedback(m_effect) == DRAGDROP_S_USEDEFAULTCURSORS)
            SetCursor(LoadCursor(nullptr, m_effect == DROPEFFECT_NONE ? IDC_NO : IDC_ARROW));
    }

    void Leave()
    {
        if (live_window(m_over) && m_over->drop_target)
            m_over->drop_target->DragLeave();
        m_over = nullptr;
    }

    uint32_t Drop(POINT point)
    {
        uint32_t wanted = m_allowed;
        if (!live_window(m_over) || m_effect == DROPEFFECT_NONE) {
            Leave();
            return DROPEFFECT_NONE;
        }
        m_over->drop_target->Drop(m_payload, point, &wanted);
        return wanted & m_allowed;
    }

private:
    DragSource& m_source;
    const DragPayload& m_payload;
    const uint32_t m_allowed;
    NativeWindow* m_over = nullptr;
    uint32_t m_effect = DROPEFFECT_NONE;
};
} // namespace

uint32_t DoDragDrop(DragSource& source, const DragPayload& payload, uint32_t allowed, uint32_t* effect)
{
    const HCURSOR cursor = GetCursor();
    ReleaseCapture();
    Drag drag(source, payload, allowed);
    uint32_t state = DRAGDROP_S_OK, result = DROPEFFECT_NONE;
    POINT point = message_point(GetMessagePos());
    drag.Move(point);
    while (state == DRAGDROP_S_OK) {
        MSG message;
        bool escape = false, held = true;
        if (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
            escape = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
            const bool mouse = message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST;
            held = message.message != WM_LBUTTONUP && message.message != WM_NCLBUTTONUP;
            if (mouse || !held || message.message == WM_NCMOUSEMOVE)
                drag.Move(point = message.pt);
            else if (message.message < WM_KEYDOWN || message.message > WM_UNICHAR)
                DispatchMessage(&message);
        } else if (held = GetAsyncKeyState(VK_LBUTTON) & 0x8000; held) {
            WaitMessage();
        }
        state = source.QueryContinueDrag(escape, held);
    }
    if (state == DRAGDROP_S_DROP)
        result = drag.Drop(point);
    else
        drag.Leave();
    SetCursor(cursor);
    if (effect)
        *effect = result;
    return state;
}

bool RegisterDragDrop(HWND window, DropTarget* target)
{
    if (!live_window(window) || window->drop_target)
        return false;
    window->drop_target = target;
    return true;
}

bool RevokeDragDrop(HWND window)
{
    return live_window(window) && std::exchange(window->drop_target, nullptr);
}
