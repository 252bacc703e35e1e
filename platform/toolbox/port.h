#pragma once

#include "platform/toolbox/menus.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/types.h"
#include "platform/windows/handles.h"

#include <string>
#include <vector>

struct WindowRecord;
using WindowPtr = WindowRecord*;
struct MINMAXINFO;

// Where the toolbox and the native window system meet: the session, messages that become toolbox
// events, and the conversions of texts and bytes at the border.

// Texts, also in place; cut at 255 bytes, at a character. Pascal texts follow the rule of text.h.
void Qmw_CopyCtoP(const char* text, PascalBuffer pascal);
void Qmw_CopyPtoC(ConstPascal pascal, char* text);
void Qmw_CopyWtoP(const wchar_t* text, PascalBuffer pascal);
void Qmw_CopyPtoW(ConstPascal pascal, wchar_t* text); // room for 256 characters

// Mac Roman to UTF-8 and back, in place; the new length. A text that outgrows `room` is cut.
int32_t Qmw_MacToAnsiBuf(char* text, int32_t length, int32_t room = 255);
int32_t Qmw_AnsiToMacBuf(char* text, int32_t length, int32_t room = 255);

// Byte order, in place, at any alignment. The lengths count bytes; a rest is left alone.
void Qmw_ByteSwapWORD(void* value);
void Qmw_ByteSwapLONG(void* value);
void Qmw_ByteSwapFLOAT(void* value);
void Qmw_ByteSwapDOUBLE(void* value);
void Qmw_ByteSwapRect(void* value);
void Qmw_ByteSwap881(void* value); // a real number of 12 bytes
void Qmw_ByteSwapWORDS(void* values, int32_t bytes);
void Qmw_ByteSwapLONGS(void* values, int32_t bytes);

// A file beside the program; `path` has room for 2048 characters.
void Qmw_MakeAppPathName(wchar_t* path, const std::wstring& name);
bool Qmw_HFSpec(int16_t volume, int32_t folder, wchar_t* path);

// File types and their extensions, for files without a type of their own. The table ends with type 0.
struct FileTypeRow {
    OSType type;
    const wchar_t* extension;
    const wchar_t* folder;
    std::wstring description;
};
void Qmw_Set_MacWin(const FileTypeRow* rows);
void Qmw_SF_String(int16_t selector, int16_t number, OSType type); // 1, 0: type of the next file dialog

// Session
enum AppCallbackSelector : int16_t {
    kImportClipboard = 0,
    kExportClipboard = 1,
    kMeasureClipboard = 2,
    kSuspended = 3,
    kResumed = 4
};

// What the program does for the toolbox: exchange clipboard data, and notice that it was sent to
// the background or brought back (`clipboard_format` then says whether the clipboard changed).
using AppCallback = intptr_t (*)(int16_t selector, UINT clipboard_format, HDC device, Handle scrap, OSType scrap_type,
                                 Ref data, int32_t* size);

struct SessionInit {
    HWND main_window = nullptr;
    HWND client_window = nullptr; // documents live here
    HACCEL accelerators = nullptr;
    bool menu_bar = true;     // false: menus and their shortcuts exist, but no bar shows them
    uint32_t window_mode = 0; // bit 0: documents are children of the client window
    AppCallback app_callback = nullptr;
    ResourceConversion resource_conversion;
    std::vector<std::wstring> arguments; // of the command line: files
    std::wstring start_folder;
    std::wstring main_class, sub_class, document_class;
    std::wstring resource_file; // the toolbox's own
};

bool Qmw_InitSession(const SessionInit& session);
int16_t Qmw_InitGlobals(void* globals); // 0 good, 1 to 3 errors
void Qmw_ExitSession();
void Qmw_ActivateApp(bool active);
void Qmw_EndSession(bool ending);
void Qmw_WinIniChange(LPARAM section);
void Qmw_InitColors();

// Messages that become toolbox events; each answers the window procedure's result.
LRESULT Qmw_EventActivate(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_EventMouse(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_EventMouseWheel(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_EventKey(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_EventCommand(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_UserItem(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_MenuUserItem(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_NCMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_InitMenuMsg(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_MenuSelect(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_EnterIdle(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_DrawClipboard(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_WindChange(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_FixupSystemMenu(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_QueryNewPalette(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT Qmw_PaletteChanged(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

// False = not handled.
bool Qmw_EventUpdate(HWND window);
bool Qmw_GetMinMaxInfo(HWND window, MINMAXINFO* limits);
bool Qmw_SysCommand(bool frame, HWND window, WPARAM command);

// Ids from 256 are items of toolbox menus, those below are the program's; 0xFFFF, 0 = quit.
void Qmw_EventMenuSel(uint16_t id, LPARAM lparam);

// Windows
HWND Qmw_GethWnd(WindowPtr window);
WindowPtr Qmw_GetwPtr(HWND window); // null when it is no toolbox window
WindowPtr Qmw_TopMainWnd();
void Qmw_UpdateWindows(int which);
void Qmw_CalculateGrayRgn(const std::vector<Rect>& monitors);
void Qmw_SetBackgroundColor(COLORREF colour);
void Qmw_DrawControlPart(const Rect* rect, int16_t state); // 1 normal, 3 pressed

// Native controls of dialogs
void Qmw_BuildComboBox(WindowPtr dialog, int16_t item, MenuHandle menu, int16_t choice);
void Qmw_SetComboBoxSelect(WindowPtr dialog, int16_t item, int16_t choice);
int16_t Qmw_GetComboBoxSelect(WindowPtr dialog, int16_t item);
void Qmw_EnableControl(WindowPtr dialog, int16_t item, bool enable);
bool Qmw_GetItemEnabled(MenuHandle menu, int16_t item);

// Keys
std::wstring Qmw_GetMenuShortcutString(const std::wstring& key, bool ctrl, bool alt, bool shift);
void Qmw_SetCtrlAltAsModifier(bool on); // off: Ctrl and Alt together type a character
void Qmw_AllowCtrlAltForKey(char key, bool allow);
void Qmw_ClearCtrlAltKeys();
void Qmw_BlockMDIKeys();
void Qmw_AllowMDIKeys();

// Settings that are kept and answered
void Qmw_SetApplication(int16_t mode);
uint32_t Qmw_SetFlags(int16_t, int16_t, uint32_t mask, uint32_t value);   // the flags as they were
int32_t Qmw_SystemValue(int16_t selector, int16_t number, int32_t value); // the value as it was
void Qmw_DialogFontMode(bool on);
void Qmw_StdProcFix(bool on);
bool Qmw_DialogWhiteBackground();
bool Qmw_IsVista(); // the newer file dialogs are there
bool Qmw_IsWin7();
