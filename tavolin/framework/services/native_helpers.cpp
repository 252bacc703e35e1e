#include "tavolin/framework/services/native_helpers.h"

#include "platform/drawing/context.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/core/object.h"

#include <algorithm>
#include <utility>

namespace Framework
{

namespace Win
{

namespace
{

WNDPROC exchange_procedure(HWND window, WNDPROC procedure)
{
    return reinterpret_cast<WNDPROC>(SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(procedure)));
}

template <class Owner>
Owner* owner_of(HWND window)
{
    return reinterpret_cast<Owner*>(GetWindowLong(window, GWL_USERDATA));
}

// Whoever replaced the procedure later keeps it in place.
void restore_procedure(HWND window, WNDPROC own, WNDPROC replaced)
{
    if (reinterpret_cast<WNDPROC>(GetWindowLong(window, GWL_WNDPROC)) == own)
        exchange_procedure(window, replaced);
}

} // namespace

SubclassHelper::~SubclassHelper()
{
    Detach(m_attached);
}

void SubclassHelper::Attach(HWND window)
{
    if (!IsWindow(window) || window == m_attached)
        return;
    Detach(m_attached);
    m_attached = window;
    SetWindowLong(window, GWL_USERDATA, reinterpret_cast<intptr_t>(this));
    m_replaced = exchange_procedure(window, &Procedure);
}

void SubclassHelper::Detach(HWND window)
{
    if (IsWindow(window) && owner_of<SubclassHelper>(window) == this) {
        SetWindowLong(window, GWL_USERDATA, 0);
        restore_procedure(window, &Procedure, m_replaced);
    }
    if (window == m_attached)
        m_attached = nullptr;
}

LRESULT SubclassHelper::CallReplaced(HWND window, UINT message, WPARAM w, LPARAM l)
{
    return m_replaced ? CallWindowProc(m_replaced, window, message, w, l) : DefWindowProc(window, message, w, l);
}

LRESULT SubclassHelper::Procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    auto* const helper = owner_of<SubclassHelper>(window);
    if (!helper)
        return DefWindowProc(window, message, w, l);
    const WNDPROC replaced = helper->m_replaced; // the helper may end in its answer
    LRESULT result = -1;
    if (helper->HandleMessage(window, message, w, l, result))
        return result;
    return IsWindow(window) ? CallWindowProc(replaced, window, message, w, l) : 0;
}

ControlHost::~ControlHost()
{
    if (!IsWindow(m_window))
        return;
    RestoreProc();
    DestroyWindow(m_window);
}

HWND ControlHost::Create(IHostedControl* hosted, HWND parent, const Utility::Bounds& place)
{
    m_hosted = hosted;
    m_window = CreateWindowExW(WS_EX_CONTROLPARENT | WS_EX_TRANSPARENT, L"Static", L"", WS_CHILD | WS_VISIBLE, place.x,
                               place.y, place.width, place.height, parent, 0, nullptr, nullptr);
    if (m_window) {
        SetWindowLong(m_window, GWL_USERDATA, reinterpret_cast<intptr_t>(this));
        m_replaced = exchange_procedure(m_window, &Procedure);
    }
    return m_window;
}

void ControlHost::RestoreProc()
{
    if (!IsWindow(m_window))
        return;
    SetWindowLong(m_window, GWL_USERDATA, 0);
    exchange_procedure(m_window, m_replaced);
}

LRESULT ControlHost::Procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    auto* const host = owner_of<ControlHost>(window);
    if (!host)
        return DefWindowProc(window, message, w, l);
    const WNDPROC replaced = host->m_replaced;
    LRESULT result = 0;
    if (host->m_hosted && host->m_hosted->HandleHostMessage(message, w, l, result))
        return result;
    if (message == WM_PAINT) {
        PAINTSTRUCT paint;
        BeginPaint(window, &paint);
        EndPaint(window, &paint);
        return 0;
    }
    if (message == WM_ERASEBKGND)
        return 1;
    if (message == WM_COMMAND && owner_of<ControlHost>(window) == host) {
        auto* const element = dynamic_cast<Object*>(host->m_hosted);
        if (element && !element->GetToolTip().empty())
            element->GetToolTipControl().Attach(*element);
    }
    return IsWindow(window) ? CallWindowProc(replaced, window, message, w, l) : 0;
}

} // namespace Win

bool DialogAncestry::IsInDialog()
{
    if (!std::exchange(m_tested, true))
        for (const Object* each = m_element.GetParent(); each && !m_in_dialog; each = each->GetParent())
            m_in_dialog = each->IsDialog();
    return m_in_dialog;
}

SIZE measure_window_text(HWND window, const std::wstring& text)
{
    const auto* given = reinterpret_cast<HFONT>(SendMessage(window, WM_GETFONT, 0, 0));
    const NativeFont& font = given ? *given : *GetStockFont(DEFAULT_GUI_FONT);
    const FontMetrics metrics = text_metrics(font);
    SIZE size = measure_text(text, font);
    size.cy = std::max(size.cy, int(metrics.ascent + metrics.descent)); // on whole pixels letters reach further down
    return size;
}

} // namespace Framework
