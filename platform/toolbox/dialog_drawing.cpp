#include "platform/drawing/control_parts.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/text.h"

#include <array>

namespace
{
std::array<std::wstring, 4>& parameters()
{
    static std::array<std::wstring, 4> texts;
    return texts;
}

void draw_static_text(DialogPtr dialog, const DialogItem& item)
{
    PortGraphics graphics(*dialog);
    const RECT rect = native_rect(item.rect);
    graphics.FillRect(rect, 0xFF000000 | rgb_word(dialog->backColor));
    graphics.SetFont(port_font(*dialog));
    TextLayout layout;
    layout.wrap = true;
    graphics.DrawString(
        with_parameters(item_text(item)),
        {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)}, theme::text,
        layout);
}

void draw_edit_text(DialogRecord& dialog, const DialogItem& item, int16_t number)
{
    const bool active = dialog.textH && dialog.editField == number - 1;
    {
        PortGraphics graphics(dialog);
        PartState state;
        state.focused = active && dialog.items->focus == 0;
        state.disabled = false;
        const RECT rect = native_rect(item.rect);
        draw_field(graphics, {rect.left - 3, rect.top - 3, rect.right + 3, rect.bottom + 3}, state);
    }
    if (active) {
        TEUpdate(&item.rect, dialog.textH);
        return;
    }
    const TEHandle passive = TENew(&item.rect, &item.rect);
    const Handle own = std::exchange((*passive)->hText, item.handle);
    (*passive)->backColor = rgb_colour(theme::field);
    TECalText(passive);
    TEUpdate(&item.rect, passive);
    (*passive)->hText = own;
    TEDispose(passive);
}

// A disc or triangle with a mark, left of an alert's text.
void draw_alert_icon(DialogRecord& dialog)
{
    if (dialog.items->icon == AlertIcon::None)
        return;
    const auto scale = float(theme::scale());
    PortGraphics graphics(dialog);
    graphics.Scale(scale, scale);
    constexpr FRect place{20, 18, 38, 38};
    const bool caution = dialog.items->icon == AlertIcon::Caution;
    const uint32_t colour = caution ? 0xFFC99A2E : dialog.items->icon == AlertIcon::Stop ? 0xFFA8443E : theme::accent;
    Path shape;
    if (caution)
        shape.MoveTo(place.x + 19, place.y + 2)
            .LineTo(place.x + 37, place.y + 35)
            .LineTo(place.x + 1, place.y + 35)
            .Close();
    else
        shape.Ellipse(place);
    graphics.FillPath(shape, colour);
    if (caution)
        graphics.StrokePath(shape, {colour, 3, true, {}});
    NativeFont font;
    font.size = 26;
    font.weight = 700;
    graphics.SetFont(font);
    const float drop = caution ? 5 : 0;
    graphics.DrawString(dialog.items->icon == AlertIcon::Note ? L"i" : L"!",
                        {place.x, place.y + drop, place.width, place.height}, 0xFFFFFFFF,
                        {Align::Centre, Align::Centre, false, false, false});
}
} // namespace

void ParamText(ConstPascal text0, ConstPascal text1, ConstPascal text2, ConstPascal text3)
{
    size_t i = 0;
    for (const ConstPascal text : {text0, text1, text2, text3})
        parameters()[i++] = text ? pascal_to_wide(text) : std::wstring();
}

std::wstring with_parameters(std::wstring text)
{
    for (size_t at = text.find(L'^'); at != std::wstring::npos; at = text.find(L'^', at)) {
        const size_t number = at + 1 < text.size() ? size_t(text[at + 1] - L'0') : 4;
        if (number >= parameters().size()) {
            ++at;
            continue;
        }
        text.replace(at, 2, parameters()[number]);
        at += parameters()[number].size(); // a parameter's own "^" stays
    }
    return text;
}

void draw_dialog_item(DialogPtr window, int16_t number)
{
    DialogRecord* dialog = dialog_record(window);
    const DialogItem* item = dialog_item(window, number);
    if (!item || item->Hidden())
        return;
    const CurrentPort current(window);
    if (item->Family() == userItem) {
        if (item->draw)
            item->draw(window, number);
    } else if (item->IsControl()) {
        if (item->handle)
            Draw1Control(item->Control());
    } else if (item->Family() == statText) {
        draw_static_text(window, *item);
    } else if (item->Family() == editText) {
        draw_edit_text(*dialog, *item, number);
    } else if (const PicHandle picture = GetPicture(item->resource)) {
        DrawPicture(picture, &item->rect);
    }
}

void DrawDialog(DialogPtr window)
{
    DialogRecord* dialog = dialog_record(window);
    if (!dialog)
        return;
    draw_alert_icon(*dialog);
    for (int16_t item = 1; item <= CountDialogItems(window); ++item)
        draw_dialog_item(window, item);
}

void UpdateDialog(DialogPtr window, RgnHandle region)
{
    DialogRecord* dialog = dialog_record(window);
    if (!dialog)
        return;
    const CurrentPort current(window);
    const RgnHandle clip = NewRgn();
    GetClip(clip);
    if (region)
        SetClip(region);
    DrawDialog(window);
    SetClip(clip);
    DisposeRgn(clip);
}
