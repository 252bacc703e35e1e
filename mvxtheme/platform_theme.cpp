#include "mvxtheme/system_theme.h"

#include "platform/drawing/context.h"
#include "platform/drawing/control_parts.h"
#include "platform/settings/registry.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cwctype>
#include <span>
#include <string_view>

namespace
{

constexpr int done = 0, refused = 1;

PartState enabled_states(int state, int disabled)
{
    PartState look;
    look.hot = state == 2;
    look.pressed = state == 3;
    look.disabled = state == disabled;
    return look;
}

// Four states each for what is not chosen, what is chosen, and what is both.
PartState glyph_state(int state)
{
    PartState look = enabled_states((state - 1) % 4 + 1, 4);
    look.checked = state >= 5 && state <= 8;
    return look;
}

void push_button(Graphics& graphics, const RECT& rect, int state)
{
    PartState look = enabled_states(state, 4);
    look.is_default = state == 5;
    draw_button_frame(graphics, rect, look);
}

void tool_button(Graphics& graphics, const RECT& rect, int state)
{
    PartState look = enabled_states(state, 4);
    look.pressed |= state >= 5; // chosen
    look.hot |= state == 6;
    if (state != 1)
        draw_button_frame(graphics, rect, look);
}

void mixed_check(Graphics& graphics, const RECT& rect, int state)
{
    draw_check_glyph(graphics, rect, glyph_state(state));
    const int inset = (rect.right - rect.left) / 4, middle = (rect.top + rect.bottom) / 2;
    if (state >= 9)
        graphics.FillRect({rect.left + inset, middle - 1, rect.right - inset, middle + 1},
                          state == 12 ? theme::disabled_text : theme::text);
}

template <Direction direction>
void arrow_button(Graphics& graphics, const RECT& rect, int state)
{
    const PartState look = enabled_states(state, 4);
    draw_button_frame(graphics, rect, look);
    draw_arrow(graphics, rect, direction, look.disabled ? theme::disabled_text : theme::text);
}

void track(Graphics& graphics, const RECT& rect, int)
{
    const float radius = float(std::min(rect.right - rect.left, rect.bottom - rect.top)) / 2;
    graphics.FillPath(
        Path().RoundRectangle(
            {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)}, radius),
        theme::thumb);
}

void thumb(Graphics& graphics, const RECT& rect, int state)
{
    PartState look = enabled_states(state, 5);
    look.focused = state == 4;
    draw_button_frame(graphics, rect, look);
}

SIZE scaled_size(int width, int height)
{
    return {theme::scaled(width), theme::scaled(height)};
}

// One part of a class of controls and how it is drawn. Its size is at scale 1; 0: any.
struct Part {
    int number;
    int states;
    int width, height;
    bool partly_clear;
    void (*draw)(Graphics& graphics, const RECT& rect, int state);
};

constexpr Part button_parts[] = {
    {1, 5, theme::button_height, theme::button_height, true, push_button},
    {2, 8, theme::check_size, theme::check_size, true,
     [](Graphics& graphics, const RECT& rect, int state) { draw_radio_glyph(graphics, rect, glyph_state(state)); }},
    {3, 12, theme::check_size, theme::check_size, true, mixed_check},
    {4, 2, 0, 0, true, [](Graphics& graphics, const RECT& rect, int) { draw_group_frame(graphics, rect, L""); }},
};
constexpr Part toolbar_parts[] = {{1, 6, theme::button_height, theme::button_height, true, tool_button}};
constexpr Part scrollbar_parts[] = {
    {10, 2, theme::scroll_bar_width, theme::scroll_bar_width, true,
     [](Graphics& graphics, const RECT& rect, int) { draw_size_grip(graphics, rect); }},
};
constexpr Part spin_parts[] = {{1, 4, theme::scroll_bar_width, 10, true, arrow_button<Direction::Up>},
                               {2, 4, theme::scroll_bar_width, 10, true, arrow_button<Direction::Down>}};
constexpr Part combobox_parts[] = {{1, 4, 16, theme::field_height, true, arrow_button<Direction::Down>}};
constexpr Part edit_parts[] = {
    {1, 7, 0, theme::field_height, true,
     [](Graphics& graphics, const RECT& rect, int state) {
         PartState look;
         look.disabled = state == 4;
         look.focused = state == 5;
         draw_field(graphics, rect, look);
     }},
};
constexpr Part treeview_parts[] = {
    {2, 2, theme::check_size, theme::check_size, true,
     [](Graphics& graphics, const RECT& rect, int state) {
         draw_arrow(graphics, rect, state == 2 ? Direction::Down : Direction::Right, theme::text);
     }},
};
constexpr Part trackbar_parts[] = {{1, 1, 0, 4, true, track}, {4, 5, 12, 16, true, thumb}};

} // namespace

class ThemeClass
{
public:
    std::wstring_view name;
    std::span<const Part> parts;

    const Part* Find(int number) const
    {
        const auto part = std::ranges::find(parts, number, &Part::number);
        return part == parts.end() ? nullptr : &*part;
    }
};

namespace
{

constexpr ThemeClass classes[] = {
    {L"button", button_parts},     {L"toolbar", toolbar_parts},   {L"scrollbar", scrollbar_parts},
    {L"spin", spin_parts},         {L"combobox", combobox_parts}, {L"edit", edit_parts},
    {L"treeview", treeview_parts}, {L"trackbar", trackbar_parts},
};

bool same_name(std::wstring_view a, std::wstring_view b)
{
    return std::ranges::equal(
        a, b, {}, [](wchar_t c) { return std::towlower(wint_t(c)); },
        [](wchar_t c) { return std::towlower(wint_t(c)); });
}

// The first that is known of several names with ";" between them.
HTHEME open_theme(HWND, const wchar_t* names)
{
    std::wstring_view rest = names ? names : L"";
    while (!rest.empty()) {
        const std::wstring_view name = rest.substr(0, rest.find(L';'));
        for (const ThemeClass& known : classes)
            if (same_name(known.name, name))
                return &known;
        rest.remove_prefix(std::min(name.size() + 1, rest.size()));
    }
    return nullptr;
}

const Part* find_part(HTHEME theme, int part)
{
    return theme ? theme->Find(part) : nullptr;
}

int is_active()
{
    const auto settings = SettingsKey::Open(HKEY_CURRENT_USER, L"Software\\Mivex\\Theme");
    return !settings || settings->ReadNumber(L"ThemeActive").value_or(1) != 0;
}

int draw_background(HTHEME theme, HDC context, int number, int state, const RECT* rect, const RECT* clip)
{
    const Part* const part = find_part(theme, number);
    if (!part || !context || !rect)
        return refused;
    context->Save();
    if (clip)
        context->Clip(*clip);
    part->draw(*context, *rect, std::clamp(state, 1, part->states));
    context->Restore();
    return done;
}

int draw_text(HTHEME theme, HDC context, int part, int state, const wchar_t* text, int length, uint32_t flags, uint32_t,
              const RECT* rect)
{
    if (!theme || !context || !text || !rect)
        return refused;
    constexpr int button_part = 1, disabled_state = 4, default_state = 5;
    const bool button = theme == &classes[0] && part == button_part;
    const uint32_t colour = button && state == disabled_state  ? theme::disabled_text
                            : button && state == default_state ? theme::accent_text
                                                               : theme::text;
    const COLORREF before = SetTextColor(context, colorref_from_argb(colour));
    const int mode = SetBkMode(context, TRANSPARENT);
    RECT place = *rect;
    DrawTextW(context, length < 0 ? std::wstring(text) : std::wstring(text, size_t(length)), &place, flags);
    SetBkMode(context, mode);
    SetTextColor(context, before);
    return done;
}

int part_size(HTHEME theme, HDC, int number, int, const RECT*, int, SIZE* size)
{
    const Part* const part = find_part(theme, number);
    if (!part || !size)
        return refused;
    *size = scaled_size(part->width, part->height);
    return done;
}

int content_rect(HTHEME theme, HDC, int part, int, const RECT* bounds, RECT* content)
{
    if (!find_part(theme, part) || !bounds || !content)
        return refused;
    const int edge = theme::scaled(3);
    *content = {bounds->left + edge, bounds->top + edge, bounds->right - edge, bounds->bottom - edge};
    return done;
}

int text_extent(HTHEME theme, HDC context, int, int, const wchar_t* text, int length, uint32_t flags,
                const RECT* bounds, RECT* extent)
{
    if (!theme || !context || !text || !extent)
        return refused;
    *extent = bounds ? *bounds : RECT{};
    DrawTextW(context, length < 0 ? std::wstring(text) : std::wstring(text, size_t(length)), extent,
              flags | DT_CALCRECT);
    return done;
}

int text_sizes(HTHEME theme, HDC context, int, int, FontMetrics* metrics)
{
    if (!theme || !context || !metrics)
        return refused;
    *metrics = context->Metrics();
    return done;
}

int has_part(HTHEME theme, int number, int state)
{
    const Part* const part = find_part(theme, number);
    return part && state <= part->states;
}

int is_partly_clear(HTHEME theme, int number, int)
{
    const Part* const part = find_part(theme, number);
    return part && part->partly_clear;
}

int colour_of_part(HTHEME theme, int number, int state, int property, COLORREF* colour)
{
    const Part* const part = find_part(theme, number);
    if (!part || !colour || property < TMT_FILLCOLOR || property > TMT_BORDERCOLOR)
        return refused;
    constexpr uint32_t usual[] = {theme::button, theme::text, theme::border};
    constexpr uint32_t disabled[] = {theme::button_disabled, theme::disabled_text, theme::soft_border};
    constexpr int disabled_state = 4;
    *colour = colorref_from_argb((state == disabled_state ? disabled : usual)[property]);
    return done;
}

// What lies below the window, at its place. Windows that only hold others show nothing themselves.
int draw_parent(HWND window, HDC context, const RECT* rect)
{
    HWND parent = GetParent(window);
    while (parent && GetWindowLong(parent, GWL_EXSTYLE) & WS_EX_TRANSPARENT)
        parent = GetParent(parent);
    if (!parent || !context)
        return refused;
    POINT corner = {0, 0};
    ClientToScreen(window, &corner);
    ScreenToClient(parent, &corner);
    const POINT origin = context->Origin();
    Graphics below(context->Pixels(), {origin.x - corner.x, origin.y - corner.y});
    RECT area = rect ? *rect : context->ClipBox();
    area = {area.left + corner.x, area.top + corner.y, area.right + corner.x, area.bottom + corner.y};
    below.Clip(area);
    below.FillRect(area, theme::face);
    SendMessage(parent, WM_ERASEBKGND, WPARAM(&below), 0);
    return done;
}

SystemTheme make_platform_theme()
{
    SystemTheme theme;
    theme.open_theme_data = open_theme;
    theme.close_theme_data = [](HTHEME opened) { return opened ? done : refused; };
    theme.is_theme_active = is_active;
    theme.draw_theme_background = draw_background;
    theme.draw_theme_text = draw_text;
    theme.get_theme_part_size = part_size;
    theme.get_theme_background_content_rect = content_rect;
    theme.get_theme_text_extent = text_extent;
    theme.get_theme_text_metrics = text_sizes;
    theme.is_theme_part_defined = has_part;
    theme.is_theme_background_partially_transparent = is_partly_clear;
    theme.get_theme_color = colour_of_part;
    theme.get_theme_sys_color = [](HTHEME, int index) { return GetSysColor(index); };
    theme.get_theme_sys_color_brush = [](HTHEME, int index) { return GetSysColorBrush(index); };
    theme.get_theme_sys_size = [](HTHEME, int which) { return GetSystemMetrics(which); };
    theme.draw_theme_parent_background = draw_parent;
    return theme;
}

} // namespace

const SystemTheme& platform_theme()
{
    static const SystemTheme theme = make_platform_theme();
    return theme;
}
