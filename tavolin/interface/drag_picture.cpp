#include "tavolin/interface/drag_picture.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"

DragPicture::DragPicture(std::shared_ptr<const NativeBitmap> picture, const std::wstring& label)
{
    constexpr int side = 32, text_height = 22;
    constexpr uint8_t opacity = 200;
    const NativeFont font = {{}, float(theme::scaled(theme::text_size))};
    if (picture)
        m_size = {theme::scaled(side), theme::scaled(side)};
    else
        m_size = {int32_t(measure_text(label, font).cx) + 2 * theme::scaled(theme::padding),
                  theme::scaled(text_height)};
    m_window.Place({0, 0, m_size.cx, m_size.cy});
    m_window.SetOpacity(opacity);
    m_window.SetClickThrough(true);
    Graphics graphics(m_window.Pixels());
    const RECT all = {0, 0, m_size.cx, m_size.cy};
    const FRect area = {0, 0, float(m_size.cx), float(m_size.cy)};
    graphics.FillRect(all, theme::field);
    if (picture) {
        graphics.DrawBitmap(*picture, area, {0, 0, float(picture->Width()), float(picture->Height())});
    } else {
        graphics.SetFont(font);
        graphics.DrawString(label, area, theme::text, {Align::Centre, Align::Centre, false, true, false});
    }
    graphics.FrameRect(all, theme::accent);
    m_window.Changed(all);
}

void DragPicture::Follow(POINT on_screen)
{
    const int left = on_screen.x - m_size.cx / 2, top = on_screen.y - m_size.cy / 2;
    m_window.Place({left, top, left + m_size.cx, top + m_size.cy});
    if (!m_window.Visible()) {
        m_window.MoveBelow(nullptr);
        m_window.Show(true);
    }
}
