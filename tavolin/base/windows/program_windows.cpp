#include "tavolin/base/windows/program_windows.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/context.h"
#include "platform/screen/placement.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/window.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/upcalls/starting.h"
#include "tavolin/upcalls/window_procedures.h"

#include <algorithm>
#include <cstdio>
#include <cwchar>
#include <filesystem>
#include <optional>

namespace
{

constexpr char place_preference[] = "main-window-place";

constexpr wchar_t main_class[] = L"QmwMainWndClass";
constexpr wchar_t sub_class[] = L"QmwSubWndClass";
constexpr wchar_t document_class[] = L"QmwSubMDIWndClass";
constexpr wchar_t host_class[] = L"class.Mivex.Daubery.Host";

enum ShellText : UINT { kStartFailedTitle = 2048, kOtherStartFailure = 2056, kResourceFileName = 2193 };

bool register_classes()
{
    WindowClass frame;
    frame.name = main_class;
    frame.background = GetSysColorBrush(COLOR_BTNFACE); // beside short columns of palettes
    frame.procedure = MainWindowProc;
    frame.cursor = LoadCursor(nullptr, IDC_ARROW);
    frame.icon = LoadIcon(program_windows().resources, L"AppIcon");

    WindowClass sub = frame;
    sub.background = nullptr;
    sub.name = sub_class;
    sub.procedure = SubWindowProc;
    sub.style = CS_BYTEALIGNCLIENT | CS_SAVEBITS | CS_OWNDC;
    sub.extra_bytes = 40;

    WindowClass document = sub;
    document.name = document_class;
    document.procedure = DocumentWindowProc;
    document.icon = LoadIcon(program_windows().resources, L"MDIIcon");

    WindowClass host;
    host.name = host_class;
    host.procedure = DefWindowProcW;
    return RegisterClass(frame) && RegisterClass(sub) && RegisterClass(host) && RegisterClass(document);
}

// A command line that begins with the mode names no document; false refuses the start.
bool choose_chromeless_mode(std::vector<std::wstring>& arguments)
{
    if (arguments.empty() || !arguments.front().starts_with(L"chromeless"))
        return !feature_enabled("Only-Chromeless");
    if (feature_enabled("Allow-Chromeless-Mode"))
        for (const char* const feature :
             {"Chromeless-Mode", "NoMenuBar", "HideLegacyPalettes", "AutoPaintingPresets", "SDIApplication"})
            Feature::Instance().Add(feature);
    arguments.clear();
    return true;
}

HWND create_main_window(bool framed)
{
    ProgramWindows& windows = program_windows();
    RECT desktop;
    GetClientRect(nullptr, &desktop);
    uint32_t style = WS_OVERLAPPEDWINDOW | WS_CLIPSIBLINGS | WS_CLIPCHILDREN;
    uint32_t extended_style = WS_EX_CLIENTEDGE | WS_EX_WINDOWEDGE;
    if (feature_enabled("Chromeless-Mode")) {
        windows.host =
            CreateWindowExW(WS_EX_TOOLWINDOW, host_class, L"", WS_POPUP, 0, 0, 1, 1, nullptr, 0, nullptr, nullptr);
        if (!framed)
            keep_frame_off_screen();
        style = WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (framed ? WS_THICKFRAME : 0);
        extended_style = framed ? extended_style : 0;
    }
    return CreateWindowExW(extended_style, main_class, windows.title.c_str(), style, 0, 0, desktop.right,
                           desktop.bottom, windows.host, 0, nullptr, nullptr);
}

HWND create_client_window(HWND main)
{
    RECT inside;
    GetClientRect(main, &inside);
    MDICREATECLIENT data;
    return CreateWindowExW(0, L"mdiclient", L"", WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, inside.left, inside.top,
                           inside.right - inside.left, inside.bottom - inside.top, main, 0, nullptr, &data);
}

void begin_toolbox_session(const std::vector<std::wstring>& arguments)
{
    const ProgramWindows& windows = program_windows();
    SessionInit session;
    session.main_window = windows.main;
    session.client_window = windows.client;
    session.menu_bar = !feature_enabled("NoMenuBar");
    session.window_mode = 1;
    session.resource_conversion = {resource_type_table, resource_swap_callback};
    session.arguments = arguments;
    session.start_folder = to_wide(std::filesystem::current_path());
    session.main_class = main_class;
    session.sub_class = sub_class;
    session.document_class = document_class;
    Qmw_InitSession(session);
}

// Start-up failures are told in a window and on stderr.
bool refuse_start(UINT text)
{
    const ProgramWindows& windows = program_windows();
    const std::wstring message = LoadString(windows.resources, text);
    show_main_window();
    std::fprintf(stderr, "tavolin: %ls\n", message.c_str());
    MessageBoxW(windows.main, message, LoadString(windows.resources, kStartFailedTitle), MB_OK | MB_ICONSTOP);
    return false;
}

bool init_toolbox_globals()
{
    constexpr int64_t least_memory = 2 << 20;
    if (const int16_t code = Qmw_InitGlobals(nullptr))
        return refuse_start(code <= 3 ? kStartFailedTitle + code : kOtherStartFailure);
    if (FreeMem() < least_memory)
        return refuse_start(2054);
    TNxStringUTF8 path;
    if (!find_localized_resource(TNxStringUTF8(LoadString(program_windows().resources, kResourceFileName)), path))
        return refuse_start(kOtherStartFailure);
    return InitResources(path) != 0 || refuse_start(kOtherStartFailure);
}

} // namespace

ProgramWindows& program_windows()
{
    static ProgramWindows windows;
    return windows;
}

bool InitApplication()
{
    Qmw_SetApplication(feature_enabled("QmwPort-Drafton-Mode") ? 2 : feature_enabled("QmwPort-Basalto-Mode") ? 1 : 0);
    return register_classes();
}

bool InitInstance(std::vector<std::wstring> arguments)
{
    ProgramWindows& windows = program_windows();
    const bool framed = std::ranges::any_of(
        arguments, [](const std::wstring& word) { return word.find(L"debug") != std::wstring::npos; });
    if (!choose_chromeless_mode(arguments))
        return false;
    windows.main = create_main_window(framed);
    windows.client = windows.main ? create_client_window(windows.main) : nullptr;
    if (!windows.client)
        return false;
    ShowWindow(windows.client, feature_enabled("FullScreenMode") ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL);
    begin_toolbox_session(arguments);
    return init_toolbox_globals();
}

void keep_main_window_place()
{
    const HWND main = program_windows().main;
    const RECT place = place_on_monitors();
    if (!main || !IsWindowVisible(main) || IsIconic(main) || place.right <= place.left)
        return;
    std::wstring text = L"maximized";
    if (!IsZoomed(main))
        text = std::to_wstring(place.left) + L' ' + std::to_wstring(place.top) + L' ' + std::to_wstring(place.right) +
               L' ' + std::to_wstring(place.bottom);
    DataBinding::write_preference_text(place_preference, text);
}

// False: it was never kept, or its monitor is gone.
static bool restore_main_window_place()
{
    const std::optional<std::wstring> text = DataBinding::read_preference_text(place_preference);
    RECT place = {};
    return text &&
           std::swscanf(text->c_str(), L"%d %d %d %d", &place.left, &place.top, &place.right, &place.bottom) == 4 &&
           set_place_on_monitors(place);
}

void show_main_window()
{
    const HWND main = program_windows().main;
    if (main && !IsWindowVisible(main))
        ShowWindow(main, restore_main_window_place() ? SW_SHOWNORMAL : SW_SHOWMAXIMIZED);
    close_splash_screen();
}

void end_toolbox_session()
{
    Qmw_ExitSession();
}
