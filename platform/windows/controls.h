#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <string>

// The native controls: window classes made by name, with the styles and messages that steer them. Each reports to
// its parent with WM_COMMAND (low word the control's id, high word the event), WM_NOTIFY, WM_HSCROLL or WM_VSCROLL.

void register_native_controls(); // also done by the first CreateWindowExW

// Owner drawing: WM_MEASUREITEM once, then WM_DRAWITEM for every change.
enum : uint32_t { ODT_MENU = 1, ODT_LISTBOX, ODT_COMBOBOX, ODT_BUTTON, ODT_STATIC };
enum : uint32_t { ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4 };
enum : uint32_t { ODS_SELECTED = 1, ODS_DISABLED = 2, ODS_CHECKED = 4, ODS_FOCUS = 8, ODS_GRAYED = 16 };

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
enum : uint32_t {
    BS_PUSHBUTTON = 0,
    BS_DEFPUSHBUTTON = 1,
    BS_CHECKBOX = 2,
    BS_AUTOCHECKBOX = 3,
    BS_RADIOBUTTON = 4,
    BS_GROUPBOX = 5,
    BS_AUTORADIOBUTTON = 6,
    BS_OWNERDRAW = 0xB,
    BS_TYPEMASK = 0xF,
    BS_ICON = 0x40,
    BS_BITMAP = 0x80,
    BS_PUSHLIKE = 0x1000,
};
enum : UINT { BM_GETCHECK = 0x3A0, BM_SETCHECK, BM_SETIMAGE, BM_GETSTATE, BM_SETSTATE, BM_CLICK };
enum : int { BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4 };
enum : int { BN_CLICKED = 0, BN_DOUBLECLICKED = 5 };
enum : int { IMAGE_BITMAP = 0, IMAGE_ICON = 1 };

// "Static": styles combine.
enum : uint32_t {
    SS_LEFT = 0,
    SS_CENTER = 1,
    SS_RIGHT = 2,
    SS_LEFTNOWORDWRAP = 4,
    SS_BITMAP = 0x10,
    SS_ETCHEDFRAME = 0x20,
    SS_OWNERDRAW = 0x40,
    SS_ICON = 0x80,
    SS_NOTIFY = 0x100,
    SS_ENDELLIPSIS = 0x4000,
};
enum : UINT { STM_SETIMAGE = 0x3B0, STM_GETIMAGE };

// "Edit"
enum : uint32_t {
    ES_LEFT = 0,
    ES_CENTER = 1,
    ES_RIGHT = 2,
    ES_MULTILINE = 4,
    ES_PASSWORD = 8,
    ES_NUMBER = 0x10,
    ES_AUTOHSCROLL = 0x80,
    ES_AUTOVSCROLL = 0x100,
    ES_READONLY = 0x800,
    ES_WANTRETURN = 0x1000,
};
enum : UINT {
    EM_SETSEL = 0x3C0, // from, to; 0 and -1 for everything
    EM_GETSEL,         // from in the low word, to in the high one
    EM_SCROLLCARET,
    EM_REPLACESEL, // LPARAM: wide text
    EM_LIMITTEXT,
    EM_SETREADONLY,
    EM_CANUNDO,
    EM_UNDO,
};
enum : int { EN_CHANGE = 0x300, EN_UPDATE, EN_SETFOCUS, EN_KILLFOCUS };

// "ComboBox": the window's height includes the open list.
enum : uint32_t { CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_OWNERDRAWFIXED = 0x10, CBS_HASSTRINGS = 0x200 };
enum : UINT {
    CB_ADDSTRING = 0x3D0,
    CB_DELETESTRING,
    CB_GETCOUNT,
    CB_GETCURSEL, // -1: none
    CB_SETCURSEL, // an index out of range clears
    CB_SETDROPPEDWIDTH,
    CB_RESETCONTENT,
    CB_GETLBTEXT,
    CB_GETLBTEXTLEN,
    CB_INSERTSTRING,
    CB_SHOWDROPDOWN,
    CB_GETDROPPEDSTATE,
    CB_SETITEMDATA,
    CB_GETITEMDATA,
    CB_FINDSTRINGEXACT,
    CB_SETITEMHEIGHT,
    CB_GETITEMHEIGHT,
};
enum : int { CB_ERR = -1 };
enum : int { CBN_SELCHANGE = 1, CBN_DROPDOWN = 7, CBN_CLOSEUP = 8, CBN_EDITCHANGE = 9, CBN_SELENDOK = 10 };

// "ListBox"
enum : uint32_t {
    LBS_NOTIFY = 1,
    LBS_SORT = 2,
    LBS_MULTIPLESEL = 8,
    LBS_OWNERDRAWFIXED = 0x10,
    LBS_HASSTRINGS = 0x40,
    LBS_NOINTEGRALHEIGHT = 0x100,
    LBS_NOSEL = 0x4000,
};
enum : UINT {
    LB_ADDSTRING = 0x3F0,
    LB_DELETESTRING,
    LB_GETCURSEL,
    LB_SETCURSEL,
    LB_GETCOUNT,
    LB_RESETCONTENT,
    LB_GETTEXT,
    LB_GETTEXTLEN,
    LB_INSERTSTRING,
    LB_SETITEMDATA,
    LB_GETITEMDATA,
    LB_GETTOPINDEX,
    LB_SETTOPINDEX,
    LB_GETITEMHEIGHT,
    LB_SETITEMHEIGHT,
    LB_GETITEMRECT,
};
enum : int { LB_ERR = -1 };
enum : int { LBN_SELCHANGE = 1, LBN_DBLCLK = 2 };

// "scrollbar": SetScrollInfo and GetScrollInfo with SB_CTL.
enum : uint32_t { SBS_HORZ = 0, SBS_VERT = 1, SBS_SIZEGRIP = 0x10, SBS_SIZEBOXBOTTOMRIGHTALIGN = 4 };
enum : int {
    SB_LINEUP = 0,
    SB_LINELEFT = 0,
    SB_LINEDOWN = 1,
    SB_LINERIGHT = 1,
    SB_PAGEUP = 2,
    SB_PAGELEFT = 2,
    SB_PAGEDOWN = 3,
    SB_PAGERIGHT = 3,
    SB_THUMBPOSITION = 4,
    SB_THUMBTRACK = 5,
    SB_TOP = 6,
    SB_BOTTOM = 7,
    SB_ENDSCROLL = 8,
};

// "msctls_trackbar32": reports with WM_HSCROLL.
enum : uint32_t { TBS_BOTTOM = 0, TBS_AUTOTICKS = 1, TBS_VERT = 2, TBS_TOP = 4, TBS_BOTH = 8, TBS_NOTICKS = 0x10 };
enum : UINT {
    TBM_GETPOS = 0x350,
    TBM_SETPOS, // WPARAM: redraw
    TBM_SETRANGEMIN,
    TBM_SETRANGEMAX,
    TBM_SETPAGESIZE,
    TBM_SETTIC,
    TBM_GETRANGEMIN,
    TBM_GETRANGEMAX,
    TBM_SETLINESIZE,
    TBM_CLEARTICS,
};
enum : int {
    TB_LINEUP = 0,
    TB_LINEDOWN,
    TB_PAGEUP,
    TB_PAGEDOWN,
    TB_THUMBPOSITION,
    TB_THUMBTRACK,
    TB_TOP,
    TB_BOTTOM,
    TB_ENDTRACK,
};
enum : int { NM_CUSTOMDRAW = -12, NM_CLICK = -2 };
enum : uint32_t { CDDS_PREPAINT = 1, CDDS_POSTPAINT = 2, CDDS_ITEMPREPAINT = 0x10001 };
enum : int { CDRF_DODEFAULT = 0, CDRF_SKIPDEFAULT = 4, CDRF_NOTIFYITEMDRAW = 0x20 };
enum : uintptr_t { TBCD_TICS = 1, TBCD_THUMB = 2, TBCD_CHANNEL = 3 };

struct NMCUSTOMDRAW {
    NMHDR header;
    uint32_t stage;
    HDC context;
    RECT place;
    uintptr_t item;
    uint32_t state;
};

// "tooltips_class32"
enum : uint32_t { TTS_ALWAYSTIP = 1, TTS_NOPREFIX = 2 };
enum : UINT { TTM_ADDTOOLW = 0x360, TTM_SETDELAYTIME, TTM_UPDATETIPTEXTW, TTM_DELTOOLW, TTM_POP };
enum : uint32_t { TTF_IDISHWND = 1, TTF_SUBCLASS = 0x10 };
enum : int { TTDT_AUTOMATIC = 0, TTDT_RESHOW = 1, TTDT_AUTOPOP = 2, TTDT_INITIAL = 3 };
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

// "SysTabControl32"
enum : uint32_t { TCS_TOOLTIPS = 0x4000 };
enum : UINT {
    TCM_INSERTITEM = 0x370,
    TCM_SETCURSEL,
    TCM_GETCURSEL,
    TCM_SETMINTABWIDTH,
    TCM_SETPADDING,
    TCM_GETITEMCOUNT,
    TCM_DELETEITEM,
    TCM_SETIMAGELIST,
};
enum : int { TCN_SELCHANGE = -551, TCN_SELCHANGING = -552 };
enum : uint32_t { TCIF_TEXT = 1, TCIF_IMAGE = 2 };

struct TCITEM {
    uint32_t mask = TCIF_TEXT;
    const wchar_t* text = nullptr;
    int image = -1;
};

enum : uint32_t { ILC_COLOR32 = 0x20, ILC_MASK = 1 };
enum : uint32_t { ICC_WIN95_CLASSES = 0xFF };
enum : uint32_t { UIS_SET = 1, UISF_HIDEFOCUS = 1 };

inline bool InitCommonControlsEx(uint32_t)
{
    return true;
}
