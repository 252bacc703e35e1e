#include "mvxtheme/theme.h"

#include "platform/drawing/context.h"
#include "platform/screen/region.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <utility>

namespace
{

// How a part looks without a theme: a state of the classic frame controls for each of its own.
struct ClassicState {
    int state;
    UINT flags;
};
struct ClassicPart {
    int part;
    UINT type;
    std::span<const ClassicState> states;
};

constexpr ClassicState check_box[] = {{8, 0x500}, {6, 0x1400}, {5, 0x400}, {7, 0x600},  {12, 0x100}, {10, 0x1000},
                                      {9, 0},     {11, 0x200}, {4, 0x100}, {2, 0x1000}, {1, 0},      {3, 0x200}};
constexpr ClassicState push_button[] = {{5, 0x10}, {4, 0x110}, {2, 0x1010}, {1, 0x10}, {3, 0x210}};
constexpr ClassicState radio_button[] = {{8, 0x504}, {6, 0x1404}, {5, 0x404}, {7, 0x604},
                                         {4, 0x104}, {2, 0x1004}, {1, 0x4},   {3, 0x204}};
constexpr ClassicState tool_button[] = {{5, 0x210}, {4, 0x110}, {2, 0x1010}, {6, 0x1210}, {1, 0x10}, {3, 0x210}};
constexpr ClassicState size_box[] = {{2, 0x10}, {1, 0x8}};
constexpr ClassicState down_arrow[] = {{4, 0x101}, {2, 0x1001}, {1, 0x1}, {3, 0x201}};
constexpr ClassicState up_arrow[] = {{4, 0x100}, {2, 0x1000}, {1, 0}, {3, 0x200}};
constexpr ClassicState branch[] = {{1, 0x1}, {2, 0x2}};
constexpr ClassicState slider_track[] = {{1, 0x210}};
constexpr ClassicState slider_thumb[] = {{1, 0x10}, {2, 0x210}, {3, 0x210}, {4, 0x210}, {5, 0x110}};

constexpr ClassicPart button_parts[] = {
    {3, DFC_BUTTON, check_box}, {1, DFC_BUTTON, push_button}, {2, DFC_BUTTON, radio_button}};
constexpr ClassicPart toolbar_parts[] = {{1, DFC_BUTTON, tool_button}};
constexpr ClassicPart scrollbar_parts[] = {{10, DFC_SCROLL, size_box}};
constexpr ClassicPart spin_parts[] = {{2, DFC_SCROLL, down_arrow}, {1, DFC_SCROLL, up_arrow}};
constexpr ClassicPart combobox_parts[] = {{1, DFC_SCROLL, down_arrow}};
constexpr ClassicPart treeview_parts[] = {{2, DFC_MENU, branch}};
constexpr ClassicPart trackbar_parts[] = {{1, DFC_BUTTON, slider_track}, {4, DFC_BUTTON, slider_thumb}};

struct MvxThemeClassEntry {
    const wchar_t* name;
    std::span<const ClassicPart> parts;
    HTHEME opened = nullptr; // kept until the theme changes
};
constexpr uint32_t edit_class = 5;

std::span<MvxThemeClassEntry> classes()
{
    static MvxThemeClassEntry entries[] = {
        {L"button", button_parts},     {L"toolbar", toolbar_parts},   {L"scrollbar", scrollbar_parts},
        {L"spin", spin_parts},         {L"combobox", combobox_parts}, {L"edit", {}},
        {L"treeview", treeview_parts}, {L"TRACKBAR", trackbar_parts},
    };
    return entries;
}

COLORREF background = 0xB9B9B9;

HTHEME opened_theme(HWND window, MvxThemeClassEntry& entry)
{
    if (!entry.opened)
        entry.opened = MvxOpenThemeData(window, entry.name);
    return entry.opened;
}

struct ClassicLook {
    UINT type, flags;
};
std::optional<ClassicLook> classic_look(const MvxThemeClassEntry& entry, int number, int state)
{
    const auto part = std::ranges::find(entry.parts, number, &ClassicPart::part);
    if (part == entry.parts.end())
        return std::nullopt;
    const auto look = std::ranges::find(part->states, state, &ClassicState::state);
    return look == part->states.end() ? std::nullopt : std::optional(ClassicLook{part->type, look->flags});
}

bool draw_edit(HDC context, const RECT& rect)
{
    FillRect(context, &rect, GetSysColorBrush(COLOR_WINDOW));
    return DrawEdge(context, &rect, EDGE_SUNKEN, BF_RECT);
}

// Beside the target first, so that only the clipped part is touched.
bool draw_classic(HDC context, const RECT& rect, const RECT& clip, const std::optional<ClassicLook>& look)
{
    const std::unique_ptr<NativeBitmap> bitmap(CreateBitmap(rect.right - rect.left, rect.bottom - rect.top));
    const std::unique_ptr<Graphics> memory(CreateMemoryDC(bitmap.get()));
    if (!memory)
        return false;
    const RECT whole = {0, 0, bitmap->Width(), bitmap->Height()};
    FillRect(memory.get(), &whole, GetSysColorBrush(COLOR_BTNFACE));
    const bool drawn =
        look ? DrawFrameControl(memory.get(), &whole, look->type, look->flags) : draw_edit(memory.get(), whole);
    const RECT seen = intersection(rect, clip);
    return BitBlt(context, seen.left, seen.top, seen.right - seen.left, seen.bottom - seen.top, memory.get(),
                  seen.left - rect.left, seen.top - rect.top, SRCCOPY) &&
           drawn;
}

} // namespace

int MvxTheme_FillBackground(HDC context, const RECT* rect)
{
    const std::unique_ptr<NativeBrush> brush(CreateSolidBrush(background));
    FillRect(context, rect, brush.get());
    return 1;
}

COLORREF MvxTheme_SetBackgroundColor(COLORREF colour)
{
    return std::exchange(background, colour);
}

int MvxTheme_IsWinThemeAvailable()
{
    return IsWindowsThemeAvailable() && MvxIsThemeActive();
}

int MvxTheme_DrawControlPart(HDC context, HWND window, const RECT* rect, int part, int state, const RECT* clip,
                             uint32_t index)
{
    if (!context || !rect || index >= classes().size())
        return 0;
    MvxThemeClassEntry& entry = classes()[index];
    const RECT seen = clip ? *clip : *rect;
    if (MvxTheme_IsWinThemeAvailable()) {
        const HTHEME theme = opened_theme(window, entry);
        if (!theme)
            return 0;
        const RECT ground = intersection(*rect, seen);
        MvxTheme_FillBackground(context, &ground);
        return MvxDrawThemeBackground(theme, context, part, state, rect, &seen) == 0;
    }
    const std::optional<ClassicLook> look = classic_look(entry, part, state);
    return (look || index == edit_class) && draw_classic(context, *rect, seen, look);
}

int MvxTheme_GetThemeColor(HWND window, int part, int state, int property, uint32_t index, COLORREF* colour)
{
    if (!MvxTheme_IsWinThemeAvailable() || !colour || index >= classes().size())
        return 0;
    const HTHEME theme = opened_theme(window, classes()[index]);
    return theme && MvxGetThemeColor(theme, part, state, property, colour) == 0;
}

void MvxTheme_ClearThemeCache()
{
    for (MvxThemeClassEntry& entry : classes())
        if (const HTHEME theme = std::exchange(entry.opened, nullptr))
            MvxCloseThemeData(theme);
}
