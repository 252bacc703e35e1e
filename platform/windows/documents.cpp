#include "platform/drawing/context.h"
#include "platform/windows/classes.h"
#include "platform/windows/native_window.h"

#include <algorithm>
#include <string>
#include <unordered_map>

// The client window of documents: its children stay inside, one is active, and when one is maximised all are.

namespace
{
constexpr const wchar_t* client_class = L"mdiclient";
constexpr int active_slot = -100; // of the client window: the active child

std::unordered_map<const NativeWindow*, std::wstring>& own_titles() // of main windows that name a document, too
{
    static std::unordered_map<const NativeWindow*, std::wstring> titles;
    return titles;
}

// While a document fills the room its own caption is hidden: the main window's title names it, too.
void name_document_in_frame(NativeWindow& client)
{
    const HWND frame = &top_level_of(client);
    const NativeWindow* const document = active_document(client);
    const std::wstring& own = own_titles().try_emplace(frame, frame->title).first->second;
    const bool fills = document && document->restored && !document->title.empty();
    SetWindowTextW(frame, fills ? own + L" - [" + document->title + L"]" : own);
}

void place_maximized(NativeWindow& document)
{
    const RECT& room = document.parent->client;
    SetWindowPos(&document, HWND_TOP, 0, 0, room.right - room.left, room.bottom - room.top,
                 SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void maximize_document(NativeWindow& document, bool maximize)
{
    ShowWindow(&document, maximize ? SW_SHOWMAXIMIZED : SW_RESTORE);
    name_document_in_frame(*document.parent);
}

HWND create_document(HWND client, const MDICREATESTRUCT& wanted)
{
    const NativeWindow* before = active_document(*client);
    const bool maximized = before && before->restored;
    const HWND document = CreateWindowExW(0, wanted.class_name, wanted.title,
                                          wanted.style | WS_CHILD | WS_CLIPSIBLINGS | WS_OVERLAPPEDWINDOW, wanted.x,
                                          wanted.y, wanted.width, wanted.height, client, 0, nullptr, wanted.data);
    if (document && document->Visible()) {
        activate_document(*document);
        if (maximized)
            maximize_document(*document, true);
    }
    return document;
}

NativeWindow* neighbour(const NativeWindow& client, const NativeWindow* document, bool backwards)
{
    std::vector<NativeWindow*> shown;
    std::copy_if(client.children.begin(), client.children.end(), std::back_inserter(shown),
                 [](const NativeWindow* child) { return child->Visible(); });
    if (shown.empty())
        return nullptr;
    const auto here = std::find(shown.begin(), shown.end(), document);
    const size_t at = here == shown.end() ? 0 : size_t(here - shown.begin());
    return shown[(at + (backwards ? shown.size() - 1 : 1)) % shown.size()];
}

LRESULT client_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    const HWND document = live_window(HWND(w));
    switch (message) {
    case WM_MDICREATE:
        return LRESULT(create_document(window, *reinterpret_cast<const MDICREATESTRUCT*>(l)));
    case WM_MDIDESTROY:
        DestroyWindow(document);
        return 0;
    case WM_MDIACTIVATE:
        if (document)
            activate_document(*document);
        return 0;
    case WM_MDIGETACTIVE:
        return LRESULT(active_document(*window));
    case WM_MDIMAXIMIZE:
    case WM_MDIRESTORE:
        if (document)
            maximize_document(*document, message == WM_MDIMAXIMIZE);
        return 0;
    case WM_MDINEXT:
        if (NativeWindow* next = neighbour(*window, document ? document : active_document(*window), l))
            activate_document(*next);
        return 0;
    case WM_SETFOCUS:
        if (NativeWindow* active = active_document(*window))
            SetFocus(active);
        return 0;
    case WM_SIZE: {
        const std::vector<NativeWindow*> documents = window->children;
        for (NativeWindow* child : documents)
            if (live_window(child) && child->restored)
                place_maximized(*child);
        return 0;
    }
    default:
        if (message >= WM_KEYDOWN && message <= WM_UNICHAR) // no document is there to take it
            return SendMessage(window->parent, message, w, l);
        return DefWindowProcW(window, message, w, l);
    }
}
} // namespace

const std::wstring& title_without_document(const NativeWindow& frame)
{
    const auto own = own_titles().find(&frame);
    return own == own_titles().end() ? frame.title : own->second;
}

void register_mdi_client()
{
    WindowClass description;
    description.name = client_class;
    description.procedure = client_procedure;
    description.background = GetSysColorBrush(COLOR_BTNSHADOW);
    RegisterClass(description);
}

bool is_mdi_client(const NativeWindow& window)
{
    static const auto type = find_window_class(client_class);
    return window.type == type;
}

NativeWindow* document_of(NativeWindow& window)
{
    for (NativeWindow* w = &window; !w->TopLevel(); w = w->parent)
        if (is_mdi_client(*w->parent))
            return w;
    return nullptr;
}

NativeWindow* active_document(const NativeWindow& client)
{
    const auto found = client.longs.find(active_slot);
    return found == client.longs.end() ? nullptr : live_window(HWND(found->second));
}

void activate_document(NativeWindow& document)
{
    NativeWindow& client = *document.parent;
    NativeWindow* before = active_document(client);
    if (before == &document || !document.Enabled())
        return;
    client.longs[active_slot] = intptr_t(&document);
    const bool maximized = before && before->restored;
    for (NativeWindow* window : {before, &document}) {
        if (!live_window(window))
            continue;
        SendMessage(window, WM_NCACTIVATE, window == &document, 0);
        SendMessage(window, WM_MDIACTIVATE, WPARAM(live_window(before)), LPARAM(&document));
    }
    if (!live_window(&document))
        return;
    SetWindowPos(&document, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    SendMessage(&document, WM_CHILDACTIVATE, 0, 0);
    if (!live_window(&document))
        return;
    if (maximized && !document.restored)
        maximize_document(document, true);
    name_document_in_frame(client);
    if (&top_level_of(document) == window_system().active && !IsChild(&document, GetFocus()))
        SetFocus(&document);
}

void document_is_going(NativeWindow& document)
{
    if (document.TopLevel() || !is_mdi_client(*document.parent))
        return;
    NativeWindow& client = *document.parent;
    if (active_document(client) != &document)
        return;
    client.longs[active_slot] = 0;
    const auto next = std::ranges::find_if( // the frontmost of the others
        client.children, [&](const NativeWindow* child) { return child != &document && child->Visible(); });
    if (next != client.children.end())
        activate_document(**next);
    name_document_in_frame(client);
}

LRESULT DefMDIChildProcW(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (!live_window(window) || window->TopLevel())
        return DefWindowProcW(window, message, w, l);
    switch (message) {
    case WM_SETFOCUS:
        activate_document(*window);
        return 0;
    case WM_SETTEXT: {
        const LRESULT answer = DefWindowProcW(window, message, w, l);
        name_document_in_frame(*window->parent);
        return answer;
    }
    case WM_CLOSE:
        SendMessage(window->parent, WM_MDIDESTROY, WPARAM(window), 0);
        return 0;
    case WM_SYSCOMMAND:
        if ((w & ~WPARAM(15)) == SC_NEXTWINDOW || (w & ~WPARAM(15)) == SC_PREVWINDOW) {
            SendMessage(window->parent, WM_MDINEXT, WPARAM(window), (w & ~WPARAM(15)) == SC_PREVWINDOW);
            return 0;
        }
        return DefWindowProcW(window, message, w, l);
    default:
        return DefWindowProcW(window, message, w, l);
    }
}

LRESULT DefFrameProcW(HWND window, HWND client, UINT message, WPARAM w, LPARAM l)
{
    if (!live_window(client))
        return DefWindowProcW(window, message, w, l);
    switch (message) {
    case WM_SETFOCUS:
        SetFocus(client);
        return 0;
    case WM_SIZE:
        MoveWindow(client, 0, 0, low_word(uintptr_t(l)), high_word(uintptr_t(l)), true);
        return 0;
    default:
        return DefWindowProcW(window, message, w, l);
    }
}
