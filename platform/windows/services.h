#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// Services of the desktop around the program.

// Dragging inside the program: a modal loop that calls the targets below the pointer. Escape cancels.
constexpr uint32_t DROPEFFECT_NONE = 0, DROPEFFECT_COPY = 1, DROPEFFECT_MOVE = 2;
constexpr uint32_t DRAGDROP_S_OK = 0, DRAGDROP_S_DROP = 1, DRAGDROP_S_CANCEL = 2, DRAGDROP_S_USEDEFAULTCURSORS = 3;
constexpr UINT CF_TEXT = 1, CF_BITMAP = 2, CF_DIB = 8, CF_UNICODETEXT = 13, CF_HDROP = 15, CF_PRIVATEFIRST = 0x200;

struct DragPayload {
    UINT format = CF_PRIVATEFIRST;
    std::vector<uint8_t> bytes;
};

class DragSource
{
public:
    virtual ~DragSource() = default;
    virtual uint32_t QueryContinueDrag(bool escape_pressed, bool button_down) = 0; // OK, DROP or CANCEL
    virtual uint32_t GiveFeedback(uint32_t effect) = 0; // OK after setting a cursor, or USEDEFAULTCURSORS
};

// `effect` comes with the allowed effects and takes the one that a drop would have.
class DropTarget
{
public:
    virtual ~DropTarget() = default;
    virtual void DragEnter(const DragPayload& payload, POINT screen_point, uint32_t* effect) = 0;
    virtual void DragOver(POINT screen_point, uint32_t* effect) = 0;
    virtual void DragLeave() = 0;
    virtual void Drop(const DragPayload& payload, POINT screen_point, uint32_t* effect) = 0;
};

// DRAGDROP_S_DROP or DRAGDROP_S_CANCEL.
uint32_t DoDragDrop(DragSource& source, const DragPayload& payload, uint32_t allowed, uint32_t* effect = nullptr);
bool RegisterDragDrop(HWND window, DropTarget* target); // not owned
bool RevokeDragDrop(HWND window);

// Files dropped from outside: WM_DROPFILES brings a DroppedFiles, freed by DragFinish.
struct DroppedFiles {
    std::vector<std::wstring> paths;
    POINT place; // client coordinates
};
using HDROP = DroppedFiles*;
void DragAcceptFiles(HWND window, bool accept);
void DragFinish(HDROP drop);

// One running instance for each user and display. The first caller listens from then on: what later starts hand
// over arrives as WM_DROPFILES at the window, once it is ready for them. A later caller gets false.
bool become_only_instance(const std::wstring& name, const std::vector<std::wstring>& files);
void receive_files_of_later_starts(HWND window);

// The user's session ends, or Ctrl+C is pressed in the terminal: `end` runs on a thread of its own. The second time the
// program ends at once. The thread that asked for this has some seconds to say that it has taken the order; otherwise
// it has frozen, and what it would do when the program fails is done.
void when_told_to_end(void (*end)());
void take_order_to_end();

// The machine goes to sleep: the window hears it first (WM_POWERBROADCAST), and has some seconds for its answer.
void tell_window_of_sleep(HWND window);

// The user logs out: the window is asked (WM_QUERYENDSESSION) and may answer 0, which keeps the user logged in.
void ask_window_before_logout(HWND window);

// Opens a file, folder or address with the desktop's program for it. Above 32: done.
intptr_t ShellExecuteW(HWND owner, const wchar_t* verb, const std::wstring& file, const wchar_t* arguments,
                       const wchar_t* folder, int show);

bool move_to_trash(const std::wstring& path);

// A new message in the user's mail program; the attachment must stay until the program ends. What starts the mail
// program may end with it: `failed` is called later, on this thread, when there is none or it gives up.
bool compose_mail(const std::wstring& subject, const std::wstring& body, const std::vector<std::wstring>& attachments,
                  const std::function<void()>& failed);

// A resource module is a folder: texts by number in "strings.xml", pictures and icons as PNG files by name.
class ResourceModule;
using HMODULE = ResourceModule*;
HMODULE LoadLibraryW(const std::wstring& folder); // null when it is missing
void FreeLibrary(HMODULE module);
std::wstring LoadString(HMODULE module, UINT id); // empty when missing
HBITMAP LoadBitmap(HMODULE module, const wchar_t* name);
HICON LoadIcon(HMODULE module, const wchar_t* name);
HCURSOR LoadCursor(HMODULE module, const wchar_t* name); // without a module a standard cursor

// A picture under the pointer, such as what is being dragged. Without a hot spot it is the picture's centre.
HCURSOR make_cursor_of_icon(HICON icon, const POINT* hot_spot = nullptr);
bool DestroyCursor(HCURSOR cursor); // not for standard cursors

// Modules hold neither: menus are the toolbox's, and the program matches its keys itself.
inline HMENU LoadMenu(HMODULE, const wchar_t*)
{
    return nullptr;
}
inline HACCEL LoadAccelerators(HMODULE, const wchar_t*)
{
    return nullptr;
}

// Standard cursors.
inline constexpr const wchar_t* IDC_ARROW = L"arrow";
inline constexpr const wchar_t* IDC_IBEAM = L"text";
inline constexpr const wchar_t* IDC_WAIT = L"wait";
inline constexpr const wchar_t* IDC_CROSS = L"cross";
inline constexpr const wchar_t* IDC_HAND = L"hand";
inline constexpr const wchar_t* IDC_NO = L"no";
inline constexpr const wchar_t* IDC_SIZEALL = L"size-all";
inline constexpr const wchar_t* IDC_SIZEWE = L"size-horizontal";
inline constexpr const wchar_t* IDC_SIZENS = L"size-vertical";
inline constexpr const wchar_t* IDC_SIZENWSE = L"size-falling";
inline constexpr const wchar_t* IDC_SIZENESW = L"size-rising";

bool PathMatchSpecW(const std::wstring& path, const std::wstring& patterns); // several, with ";" between them
inline bool PathMatchSpec(const std::wstring& path, const std::wstring& patterns)
{
    return PathMatchSpecW(path, patterns);
}
bool PathIsURL(const std::wstring& text);

// Text and pictures of the clipboard that all programs share.
std::wstring clipboard_text();
void set_clipboard_text(const std::wstring& text);
std::vector<uint8_t> clipboard_png();
void set_clipboard_contents(const std::wstring& text, std::vector<uint8_t> png); // either may be empty

// Nothing of these exists on this desktop.
inline bool WinHelpW(HWND, const std::wstring&, UINT, uintptr_t)
{
    return false;
}
inline HWND SetClipboardViewer(HWND)
{
    return nullptr;
}
inline bool ChangeClipboardChain(HWND, HWND)
{
    return true;
}
inline bool RegisterApplicationRecoveryCallback(void*, void*, uint32_t, uint32_t)
{
    return true;
}
