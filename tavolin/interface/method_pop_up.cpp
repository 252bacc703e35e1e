#include "tavolin/interface/method_pop_up.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/app/localization/string_table.h"

#include <algorithm>

namespace
{

constexpr int16_t methods_menu = 2186;

struct MethodName {
    int16_t method;
    const wchar_t* key;
};
constexpr MethodName methods[] = {
    {0, L"Default"},  {1, L"Dye Absorption"}, {11, L"Multiply"},   {17, L"Darken"},     {12, L"Screen"},
    {18, L"Lighten"}, {13, L"Overlay"},       {14, L"Soft Light"}, {15, L"Hard Light"}, {19, L"Difference"},
    {9, L"Dissolve"}, {21, L"Hue"},           {22, L"Saturation"}, {23, L"Color"},      {24, L"Luminosity"},
};

std::wstring text_of(const MethodName& method)
{
    return StringTable::Instance().Lookup(L"Layers Palette", method.key);
}

} // namespace

void MethodPopUp::Draw(Graphics& graphics)
{
    PartState state;
    state.disabled = !IsEnabled();
    const auto known = std::ranges::find(methods, Method(), &MethodName::method);
    draw_pop_up(graphics, Place(), text_of(known == std::end(methods) ? methods[0] : *known), state);
}

void MethodPopUp::Click(const EventRecord&)
{
    const MenuHandle menu = NewMenuUnicode(methods_menu, L"");
    int16_t chosen = 1;
    for (int16_t item = 1; const MethodName& row : methods) {
        constexpr uint8_t blank[] = "\1 ";
        MacAppendMenu(menu, blank);
        SetMenuItemTextUnicode(menu, item, text_of(row));
        CheckItem(menu, item, row.method == Method());
        chosen = row.method == Method() ? item : chosen;
        ++item;
    }
    MacInsertMenu(menu, -1);
    Point corner = {int16_t(Place().top), int16_t(Place().left)};
    LocalToGlobal(&corner);
    const auto item = int16_t(PopUpMenuSelect(menu, corner.v, corner.h, chosen) & 0xFFFF);
    MacDeleteMenu(methods_menu);
    DisposeMenu(menu);
    if (item > 0)
        Choose(methods[item - 1].method);
    Redraw(true);
}
