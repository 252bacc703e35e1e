#include "mvxtheme/theme.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/drawing/captions.h"
#include "tavolin/framework/drawing/ground.h"
#include "tavolin/framework/drawing/shapes.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;

namespace
{

constexpr int push_part = 1;

int theme_state(VisualState state, bool enabled)
{
    if (!enabled)
        return 4;
    return state == VisualState::Normal ? 1 : state == VisualState::Hover ? 2 : 3;
}

FRect whole_of(const NativePicture& picture)
{
    return {0, 0, float(picture.Width()), float(picture.Height())};
}

} // namespace

// --- Where a picture stands

FRect Button::PicturePlace(const NativePicture& picture, ImageAlign align, float scale, int offset) const
{
    const auto whole_w = float(picture.Width()), whole_h = float(picture.Height());
    const auto width = float(m_width.GetOr(0)), height = float(m_height.GetOr(0)), edge = float(offset);
    const float fit = std::min(width / whole_w, height / whole_h), fitted_w = whole_w * fit, fitted_h = whole_h * fit;
    const float w = std::min(float(theme::scaled(picture.Width())), fitted_w),
                h = std::min(float(theme::scaled(picture.Height())), fitted_h);
    const float middle_x = (width - w) / 2, middle_y = (height - h) / 2;
    FRect place = {middle_x, middle_y, w, h};
    switch (align) {
    case ImageAlign::Centre:
        break;
    case ImageAlign::Left:
        place.x = 0;
        break;
    case ImageAlign::SizeToFit:
    case ImageAlign::CentreScale:
        place = {(width - fitted_w) / 2, (height - fitted_h) / 2, fitted_w, fitted_h};
        break;
    case ImageAlign::RightEdge:
        place.x = width - w - edge;
        break;
    case ImageAlign::TopRight:
        place = {width - w - edge, edge, w, h};
        break;
    case ImageAlign::TopLeft:
        place = {edge, edge, w, h};
        break;
    case ImageAlign::TopCentre:
        place = {(width - scale * fitted_w) / 2, (height - fitted_h) / 2, scale * fitted_w, scale * fitted_h};
        break;
    case ImageAlign::BottomCentre:
        place = {(width - scale * fitted_w) / 2, height - scale * fitted_h - (height - fitted_h) / 2, scale * fitted_w,
                 scale * fitted_h};
        break;
    }
    place = {std::floor(place.x), std::floor(place.y), std::floor(place.width), std::floor(place.height)};
    if (align == ImageAlign::CentreScale && m_picture) {
        const auto main_w = float(m_picture->Width()), main_h = float(m_picture->Height());
        const float grow_x = (whole_w - main_w) / 2 * width / main_w, grow_y = (whole_h - main_h) / 2 * height / main_h;
        place = {place.x - grow_x, place.y - grow_y, place.width + 2 * grow_x, place.height + 2 * grow_y};
    }
    if (m_manner.has_background && m_picture && GetParent() && GetParent()->IsCircularFlow()) {
        const float inset = place.width / 20;
        place = {place.x + inset, place.y + inset, place.width - 2 * inset, place.height - 2 * inset};
    }
    return place;
}

void Button::DrawPicture(Graphics& graphics, const NativePicture* picture, ImageAlign align, float scale, int offset)
{
    if (picture && !picture->Empty())
        graphics.DrawBitmap(*picture, PicturePlace(*picture, align, scale, offset), whole_of(*picture));
}

// --- The three looks

// The parent's gradient runs on below the button.
void Button::DrawGround(Graphics& graphics)
{
    draw_element_ground(graphics, *this, GetInnerWindow(), m_manner.traits);
}

void Button::DrawPushButton(Graphics& graphics)
{
    const RECT place = {0, 0, m_width.GetOr(0), m_height.GetOr(0)};
    const HTHEME theme = MvxOpenThemeData(GetInnerWindow(), L"Button");
    const int state = theme_state(m_state, IsEnabled());
    if (MvxIsThemeBackgroundPartiallyTransparent(theme, push_part, state))
        DrawGround(graphics);
    MvxDrawThemeBackground(theme, &graphics, push_part, state, &place, nullptr);
    MvxCloseThemeData(theme);
    const bool own = IsEnabled() || m_framed || !DisabledPicture();
    DrawPicture(graphics, own ? m_picture.get() : DisabledPicture(), m_manner.align, m_image_scale);
}

void Button::DrawIconic(Graphics& graphics)
{
    const bool enabled = IsEnabled();
    DrawGround(graphics);
    if (m_underlay)
        DrawPicture(graphics, m_underlay->Tinted(StateColour(VisualState::Normal)).get(), m_manner.align,
                    m_image_scale);
    const bool fits = m_manner.align == ImageAlign::SizeToFit;
    if (m_manner.has_background && enabled)
        DrawPicture(graphics, StateBackground(m_state), fits ? ImageAlign::CentreScale : ImageAlign::Centre, 1);
    const NativePicture* picture = enabled || m_framed ? MainPicture(m_state) : DisabledPicture();
    if (const NativePicture* const framed = FramePicture(m_state))
        picture = framed;
    DrawPicture(graphics, picture, m_manner.align, m_image_scale);
    if (HasCaption())
        DrawCaption(&graphics);
    DrawPicture(graphics, OverlayPicture(m_state, !enabled), m_overlay_align, m_overlay_scale);
    if (m_image_overlay) {
        if (m_manner.overlay_background)
            DrawPicture(graphics, StateBackground(m_state), ImageAlign::SizeToFit, m_image_scale);
        DrawPicture(graphics, m_image_overlay.get(), ImageAlign::SizeToFit, m_image_scale);
    }
    if (m_badge)
        DrawPicture(graphics, m_badge->GetCurrentPicture(), m_badge->GetPosition(), m_image_scale,
                    m_badge->GetOffset());
    if (m_manner.show_border) {
        const Color colour = m_manner.traits.GetColor(ColorKey::ThinBorder, Color::FromArgb(0xFF989898));
        const FRect edge = {0.75F, 0.75F, float(m_width.GetOr(0)) - 1.5F, float(m_height.GetOr(0)) - 1.5F};
        graphics.StrokePath(Path().Rectangle(edge), {colour.ToOpaque(), 1.5F, false, {}});
    }
}

// Large enough for fingers and eyes, and not too wide.
float Button::FittedTextSize()
{
    const NativeFont font = font_for_window(GetInnerWindow());
    const auto width = float(std::max(int32_t(1), measure_text(GetCaption(), font).cx));
    const auto room = float(m_width.GetOr(0)) * 0.85F, height = float(m_height.GetOr(0)) * 0.3F;
    return std::max(font.size, std::min({height, font.size * room / width, font.size * 2.2F}));
}

void Button::DrawTactiva(Graphics& graphics)
{
    const int width = m_width.GetOr(0), height = m_height.GetOr(0);
    const auto w = float(width), h = float(height);
    DrawGround(graphics);
    const Path shape = rounded_rect_path(2, 2, w - 4, h - 4, 10, 10);
    graphics.Save();
    graphics.Clip(shape);
    const RECT upper = {0, 0, width, height / 2 + 1}, lower = {0, height / 2, width, height};
    fill_gradient(graphics, 0xFF7A7A7A, 0xFF2F2F2F, upper, upper);
    fill_gradient(graphics, 0xFF181818, 0xFF000000, lower, lower);
    if (m_state != VisualState::Normal)
        graphics.FillRect({2, 2, width - 2, height - 2}, (StateColour(m_state) & 0xFFFFFF) | 0x66000000);
    graphics.Restore();
    CaptionLook look;
    look.style = GetTextStyle();
    look.style.Merge({Utility::TextAlignment::VerticalCentre});
    look.traits = &m_manner.traits;
    look.enabled = IsEnabled();
    if (GetTextStyle().Has(Utility::TextAlignment::Fit))
        look.em_size = FittedTextSize();
    draw_caption(graphics, GetInnerWindow(), GetCaption(), {0, 0, w, h}, look);
    const Color border = m_manner.traits.GetColor(ColorKey::ThinBorder, Color::FromArgb(0xFF989898));
    graphics.StrokePath(shape, {border.ToOpaque(), 2, false, {}});
}

void Button::DrawCaption(HDC context)
{
    const std::wstring text = GetCaption();
    const bool has_picture = m_picture && !m_picture->Empty();
    const int beside = has_picture ? int(PicturePlace(*m_picture, m_manner.align, m_image_scale, 0).width) : 0;
    const RECT place = {beside, 0, m_width.GetOr(0), m_height.GetOr(0)};
    const HTHEME theme = MvxOpenThemeData(GetInnerWindow(), L"Button");
    MvxDrawThemeText(theme, context, push_part, theme_state(m_state, IsEnabled()), text.c_str(), int(text.size()),
                     DT_END_ELLIPSIS | DT_NOPREFIX | DT_SINGLELINE | DT_VCENTER, 0, &place);
    MvxCloseThemeData(theme);
}

void Win::W2K::Button::DrawCaption(HDC context)
{
    RECT place = {m_image_path.empty() ? 0 : GetToolboxHeight(), 0, m_width.GetOr(0), m_height.GetOr(0)};
    const int mode = SetBkMode(context, TRANSPARENT);
    DrawTextW(context, GetCaption(), &place, DT_END_ELLIPSIS | DT_NOPREFIX | DT_SINGLELINE | DT_VCENTER);
    SetBkMode(context, mode);
}

// Beside the window first, so that nothing half drawn appears.
void Button::DrawItem(HDC context, const RECT& place)
{
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (width < 1 || height < 1)
        return;
    NativeBitmap bitmap(width, height);
    Graphics graphics(bitmap);
    SelectFont(&graphics, HFONT(SendMessage(GetInnerWindow(), WM_GETFONT, 0, 0)));
    if (m_manner.type == ButtonType::Iconic)
        DrawIconic(graphics);
    else if (m_manner.type == ButtonType::Tactiva)
        DrawTactiva(graphics);
    else
        DrawPushButton(graphics);
    BitBlt(context, place.left, place.top, width, height, &graphics, 0, 0, SRCCOPY);
}

} // namespace Framework
