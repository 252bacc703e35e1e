#include "tavolin/interface/drag_picture.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"

DragPicture::DragPicture(std::shared_ptr<const NativeBitmap> picture, const std::wstring& label)
{
    constexpr int side = 32, text_height = 22;
    constexpr uint8_t opacity = 200;
    const NativeFont font = {{}, float(theme::scaled(theme::text_size))};
    if (picture)
        size = {theme::scaled(side), theme::scaled(side)};
    else
        size = {int32_t(measure_text(label, font).cx) + 2 * theme::scaled(theme::padding), theme::scaled(text_height)};
    window.Place({0, 0, size.cx, size.cy});
    window.SetOpacity(opacity);
    window.SetClickThrough(true);
    Graphics graphics(window.Pixels());
    const RECT all = {0, 0, size.cx, size.cy};
    const FRect area = {0, 0, float(size.cx), float(size.cy)};
    graphics.FillRect(all, theme::field);
    if (picture) {
        graphics.DrawBitmap(*picture, area, {0, 0, float(picture->Width()), float(picture->Height())});
    } else {
        graphics.SetFont(font);
        graphics.DrawString(label, area, theme::text, {Align::Centre, Align::Centre, false, true, false});
    }
    graphics.FrameRect(all, theme::accent);
    window.Changed(all);
}

void DragPicture::Follow(POINT on_screen)
{
    const int left = on_screen.x - size.cx / 2, top = on_screen.y - size.cy / 2;
    window.Place({left, top, left + size.cx, top + size.cy});
    if (!window.Visible()) {
        window.MoveBelow(nullptr);
        window.Show(true);
    }
}
