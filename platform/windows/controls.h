#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <string>

// The native controls: window classes made by name, with the styles and messages that steer them. Each reports to
// its parent with WM_COMMAND (low word the control's id, high word the event), WM_NOTIFY, WM_HSCROLL or WM_VSCROLL.

void register_native_controls(); // also done by the first CreateWindowExW

// Owner drawing: WM_MEASUREITEM once, then WM_DRAWITEM for every change.
constexpr uint32_t ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5;
constexpr uint32_t ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4;
constexpr uint32_t ODS_SELECTED = 1, ODS_DISABLED = 2, ODS_CHECKED = 4, ODS_FOCUS = 8, ODS_GRAYED = 16;

struct DRAWITEMSTRUCT {
    uint32_t type;
    UINT id;
    int item; // -1: none
    uint32_t action, state;
    HWND window;
    HDC context;
    RECT place;
    intptr_t data;
};

struct MEASUREITEMSTRUCT {
    uint32_t type;
    UINT id;
    int item;
    int width, height;
    intptr_t data;
};

// What WM_NOTIFY brings, as the head of the control's own record.
struct NMHDR {
    HWND window;
    uintptr_t id;
    int code;
};

// "Button"
constexpr uint32_t BS_PUSHBUTTON = 0;
constexpr uint32_t BS_DEFPUSHBUTTON = 1;
constexpr uint32_t BS_CHECKBOX = 2;
constexpr uint32_t BS_AUTOCHECKBOX = 3;
constexpr uint32_t BS_RADIOBUTTON = 4;
constexpr uint32_t BS_GROUPBOX = 5;
constexpr uint32_t BS_AUTORADIOBUTTON = 6;
constexpr uint32_t BS_OWNERDRAW = 0xB;
constexpr uint32_t BS_TYPEMASK = 0xF;
constexpr uint32_t BS_ICON = 0x40;
constexpr uint32_t BS_BITMAP = 0x80;
constexpr uint32_t BS_PUSHLIKE = 0x1000;
constexpr UINT BM_GETCHECK = 0x3A0, BM_SETCHECK = 0x3A1, BM_SETIMAGE = 0x3A2, BM_GETSTATE = 0x3A3, BM_SETSTATE = 0x3A4,
               BM_CLICK = 0x3A5;
constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4;
constexpr int BN_CLICKED = 0, BN_DOUBLECLICKED = 5;
constexpr int IMAGE_BITMAP = 0, IMAGE_ICON = 1;

// "Static": styles combine.
constexpr uint32_t SS_LEFT = 0;
constexpr uint32_t SS_CENTER = 1;
constexpr uint32_t SS_RIGHT = 2;
constexpr uint32_t SS_LEFTNOWORDWRAP = 4;
constexpr uint32_t SS_BITMAP = 0x10;
constexpr uint32_t SS_ETCHEDFRAME = 0x20;
constexpr uint32_t SS_OWNERDRAW = 0x40;
constexpr uint32_t SS_ICON = 0x80;
constexpr uint32_t SS_NOTIFY = 0x100;
constexpr uint32_t SS_ENDELLIPSIS = 0x4000;
constexpr UINT STM_SETIMAGE = 0x3B0, STM_GETIMAGE = 0x3B1;

// "Edit"
constexpr uint32_t ES_LEFT = 0;
constexpr uint32_t ES_CENTER = 1;
constexpr uint32_t ES_RIGHT = 2;
constexpr uint32_t ES_AUTOHSCROLL = 0x80;
constexpr uint32_t ES_READONLY = 0x800;
constexpr UINT EM_SETSEL = 0x3C0; // from, to; 0 and -1 for everything
constexpr UINT EM_GETSEL = 0x3C1; // from in the low word, to in the high one
constexpr UINT EM_SCROLLCARET = 0x3C2;
constexpr UINT EM_REPLACESEL = 0x3C3; // LPARAM: wide text
constexpr UINT EM_UNDO = 0x3C4;
constexpr int EN_CHANGE = 0x300, EN_UPDATE = 0x301, EN_SETFOCUS = 0x302, EN_KILLFOCUS = 0x303;

// "ComboBox": the window's height includes the open list.
constexpr uint32_t CBS_DROPDOWNLIST = 3, CBS_HASSTRINGS = 0x200;
constexpr UINT CB_ADDSTRING = 0x3D0;
constexpr UINT CB_DELETESTRING = 0x3D1;
constexpr UINT CB_GETCOUNT = 0x3D2;
constexpr UINT CB_GETCURSEL = 0x3D3; // -1: none
constexpr UINT CB_SETCURSEL = 0x3D4; // an index out of range clears
constexpr UINT CB_SETDROPPEDWIDTH = 0x3D5;
constexpr int CB_ERR = -1;
constexpr int CBN_SELCHANGE = 1, CBN_DROPDOWN = 7, CBN_CLOSEUP = 8;

// "ListBox"
constexpr uint32_t LBS_NOTIFY = 1;
constexpr uint32_t LBS_OWNERDRAWFIXED = 0x10;
constexpr uint32_t LBS_HASSTRINGS = 0x40;
constexpr uint32_t LBS_NOINTEGRALHEIGHT = 0x100;
constexpr uint32_t LBS_NOSEL = 0x4000;
constexpr UINT LB_ADDSTRING = 0x3F0, LB_DELETESTRING = 0x3F1, LB_GETCURSEL = 0x3F2, LB_SETCURSEL = 0x3F3,
               LB_GETCOUNT = 0x3F4, LB_GETITEMDATA = 0x3F5;
constexpr int LB_ERR = -1;
constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2;

// "scrollbar": SetScrollInfo and GetScrollInfo with SB_CTL.
constexpr uint32_t SBS_HORZ = 0, SBS_VERT = 1, SBS_SIZEGRIP = 0x10, SBS_SIZEBOXBOTTOMRIGHTALIGN = 4;
constexpr int SB_LINEUP = 0;
constexpr int SB_LINELEFT = 0;
constexpr int SB_LINEDOWN = 1;
constexpr int SB_LINERIGHT = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGELEFT = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_PAGERIGHT = 3;
constexpr int SB_THUMBPOSITION = 4;
constexpr int SB_THUMBTRACK = 5;
constexpr int SB_TOP = 6;
constexpr int SB_BOTTOM = 7;
constexpr int SB_ENDSCROLL = 8;

// "msctls_trackbar32": reports with WM_HSCROLL.
constexpr uint32_t TBS_BOTTOM = 0, TBS_VERT = 2, TBS_TOP = 4, TBS_BOTH = 8, TBS_NOTICKS = 0x10;
constexpr UINT TBM_GETPOS = 0x350;
constexpr UINT TBM_SETPOS = 0x351; // WPARAM: redraw
constexpr UINT TBM_SETRANGEMIN = 0x352;
constexpr UINT TBM_SETRANGEMAX = 0x353;
constexpr UINT TBM_SETPAGESIZE = 0x354;
constexpr UINT TBM_SETTIC = 0x355;
constexpr int TB_LINEUP = 0;
constexpr int TB_LINEDOWN = 1;
constexpr int TB_PAGEUP = 2;
constexpr int TB_PAGEDOWN = 3;
constexpr int TB_THUMBPOSITION = 4;
constexpr int TB_THUMBTRACK = 5;
constexpr int TB_TOP = 6;
constexpr int TB_BOTTOM = 7;
constexpr int TB_ENDTRACK = 8;
constexpr int NM_CUSTOMDRAW = -12, NM_CLICK = -2;
constexpr uint32_t CDDS_PREPAINT = 1, CDDS_POSTPAINT = 2, CDDS_ITEMPREPAINT = 0x10001;
constexpr int CDRF_DODEFAULT = 0, CDRF_SKIPDEFAULT = 4, CDRF_NOTIFYITEMDRAW = 0x20;
constexpr uintptr_t TBCD_TICS = 1, TBCD_THUMB = 2, TBCD_CHANNEL = 3;

struct NMCUSTOMDRAW {
    NMHDR header;
    uint32_t stage;
    HDC context;
    RECT place;
    uintptr_t item;
    uint32_t state;
};

// "tooltips_class32"
constexpr uint32_t TTS_ALWAYSTIP = 1, TTS_NOPREFIX = 2;
constexpr UINT TTM_ADDTOOLW = 0x360, TTM_SETDELAYTIME = 0x361, TTM_UPDATETIPTEXTW = 0x362, TTM_POP = 0x363;
constexpr uint32_t TTF_IDISHWND = 1, TTF_SUBCLASS = 0x10;
constexpr int TTDT_AUTOMATIC = 0, TTDT_RESHOW = 1, TTDT_AUTOPOP = 2, TTDT_INITIAL = 3;
constexpr int TTN_GETDISPINFOA = -520;

// A tool of a tooltip window. An empty text is asked for with TTN_GETDISPINFOA when the tip is to appear.
struct TOOLINFO {
    uint32_t flags = 0;
    HWND window = nullptr;
    uintptr_t id = 0; // with TTF_IDISHWND the window whose area it covers
    RECT place{};     // otherwise, in client coordinates
    const wchar_t* text = nullptr;
};

struct NMTTDISPINFO {
    NMHDR header;
    std::wstring text;
};

// "SysTabControl32": with TCS_TOOLTIPS it asks for the tip of a tab with TTN_GETDISPINFOA, the id being its index.
constexpr uint32_t TCS_TOOLTIPS = 0x4000;
constexpr UINT TCM_INSERTITEM = 0x370; // WPARAM: where, LPARAM: a TCITEM
constexpr UINT TCM_SETCURSEL = 0x371;
constexpr UINT TCM_GETCURSEL = 0x372;
constexpr UINT TCM_SETMINTABWIDTH = 0x373;
constexpr UINT TCM_SETPADDING = 0x374; // horizontal in the low word, vertical in the high one
constexpr UINT TCM_DELETEALLITEMS = 0x375;
constexpr int TCN_SELCHANGE = -551;

struct TCITEM {
    const wchar_t* text = nullptr;
    const NativeBitmap* picture = nullptr; // not owned
};

constexpr uint32_t ICC_WIN95_CLASSES = 0xFF;
constexpr uint32_t UIS_SET = 1, UISF_HIDEFOCUS = 1;

inline bool InitCommonControlsEx(uint32_t)
{
    return true;
}
