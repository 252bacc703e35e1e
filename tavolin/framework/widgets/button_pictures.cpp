#include "nxcore/strings/wide_string.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/core/window_areas.h"
#include "tavolin/framework/drawing/shapes.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;

// --- Where they come from

Button::Picture Button::LoadUiImage(const std::wstring& name) const
{
    const std::wstring path = name.empty() ? name : resolve_ui_image_path(name);
    return path.empty() ? nullptr : load_native_picture(path, m_image_resolution);
}

void Button::ApplyImagePath()
{
    m_image_overlay = LoadUiImage(m_image_overlay_path);
    if (m_image_path.find(L"data-source:") != m_image_path.npos)
        m_image_source.Bind(w_to_utf8(m_image_path), [this](auto*) { SetPicture(m_image_source.GetValue()); });
    else if (!m_image_path.empty())
        LoadImage();
}

void Button::LoadImage()
{
    m_disabled.reset();
    m_picture = LoadUiImage(m_image_path);
    std::ranges::fill(m_tinted, nullptr);
}

void Button::SetImagePath(const std::wstring& path)
{
    if (resolve_ui_image_path(path).empty())
        return;
    m_image_path = path;
    LoadImage();
    Invalidate();
}

void Button::SetImageOverlayPath(const std::wstring& path)
{
    m_image_overlay_path = path;
    m_image_overlay = LoadUiImage(path);
    PictureChanged();
}

void Button::SetPicture(const NativePicture* picture)
{
    if (picture && picture == m_picture.get())
        return;
    m_disabled.reset();
    std::ranges::fill(m_tinted, nullptr);
    std::ranges::fill(m_backgrounds, nullptr);
    m_picture = picture && !picture->Empty() ? std::make_unique<NativePicture>(*picture) : nullptr;
    BuildFrameImages();
    PictureChanged();
}

void Button::PictureChanged()
{
    GrowToPictures();
    Invalidate();
}

void Button::DropStatePictures()
{
    m_disabled.reset();
    std::ranges::fill(m_backgrounds, nullptr);
    std::ranges::fill(m_tinted, nullptr);
    std::ranges::fill(m_overlays, nullptr);
}

// The name that a source holds stands for a file, or for one for each state.
void Button::ShowNamedImages(const std::wstring& name)
{
    if (name.empty())
        return;
    const std::wstring base = m_location.empty() ? name : m_location + L'/' + name;
    const auto path = [&](const wchar_t* ending) { return resolve_ui_image_path(base + ending); };
    const bool several = m_image_kind == ImageKind::FourState || m_image_kind == ImageKind::TwoState;
    if (several)
        m_disabled_path = base + L"-inactive.png";
    if (m_image_kind == ImageKind::FourState) {
        if (path(L"-normal.png").empty())
            return;
        DropStatePictures();
        const std::wstring pressed = path(L"-pressed.png");
        m_manner.state_paths = {path(L"-normal.png"), path(L"-over.png"), pressed, pressed};
        Invalidate();
        return;
    }
    DropStatePictures();
    const bool plain = m_image_kind == ImageKind::Plain || m_image_kind == ImageKind::Static;
    SetImagePath(base + (plain ? L".png" : L"-normal.png"));
}

void Button::SetDisabledOpacity(float opacity)
{
    m_disabled_opacity = std::clamp(opacity, 0.0F, 1.0F);
    m_disabled.reset();
}

// --- What each state shows

uint32_t Button::StateColour(VisualState state)
{
    constexpr ColorKey keys[] = {ColorKey::Foreground, ColorKey::HotTrack, ColorKey::Selected, ColorKey::Selected};
    return m_manner.traits.GetColor(keys[size_t(state)], Color::FromTransparency(0)).ToOpaque();
}

NativePicture* Button::StateBackground(VisualState state)
{
    constexpr const wchar_t* usual[] = {L"toolbox/tb-normal-othertool.png", L"toolbox/tb-hover-othertool.png",
                                        L"toolbox/tb-active-othertool.png", L"toolbox/tb-mousedown-othertool.png"};
    Picture& picture = m_backgrounds[size_t(state)];
    if (picture)
        return picture->Empty() ? nullptr : picture.get();
    std::wstring& path = m_manner.state_paths[size_t(state)];
    if (path.empty())
        path = resolve_ui_image_path(std::wstring(usual[size_t(state)]));
    if (!path.empty())
        picture = load_native_picture(path, m_image_resolution);
    if (!picture && m_picture && state != VisualState::Normal)
        picture = state == VisualState::Hover ? m_picture->WithOrangeHalo() : m_picture->WithBlueHalo();
    if (!picture)
        picture = std::make_unique<NativePicture>(); // looked for
    return picture->Empty() ? nullptr : picture.get();
}

NativePicture* Button::MainPicture(VisualState state)
{
    if (!m_manner.colorize || !m_picture)
        return m_picture.get();
    Picture& tinted = m_tinted[size_t(state)];
    if (!tinted)
        tinted = m_picture->Tinted(StateColour(m_image_kind == ImageKind::Static ? VisualState::Normal : state));
    return tinted.get();
}

// Buttons whose states have pictures of their own have no other one.
NativePicture* Button::DisabledPicture()
{
    if (m_disabled)
        return m_disabled.get();
    if (m_manner.colorize && m_picture) {
        const Color grey = Utility::system_color(17);
        m_disabled = m_picture->Tinted(m_manner.traits.GetColor(ColorKey::Disabled, grey).ToArgb());
    } else {
        m_disabled = LoadUiImage(m_disabled_path);
    }
    if (!m_disabled && m_picture)
        m_disabled = m_picture->WithOpacity(m_disabled_opacity);
    return m_disabled.get();
}

NativePicture* Button::OverlayPicture(VisualState state, bool disabled)
{
    if (!m_has_overlay || m_overlay_location.empty())
        return nullptr;
    constexpr const wchar_t* names[] = {L"/Overlay-normal.png", L"/Overlay-over.png", L"/Overlay-pressed.png",
                                        L"/Overlay-pressed.png", L"/Overlay-inactive.png"};
    const size_t index = disabled ? 4 : size_t(state);
    Picture& picture = m_overlays[index];
    if (picture)
        return picture.get();
    if (!m_manner.overlay_colorize) {
        picture = LoadUiImage(m_overlay_location + names[index]);
    } else {
        const bool up = !disabled && state >= VisualState::Pushed;
        picture = LoadUiImage(m_overlay_location + (up ? L"/Overlay-Up.png" : L"/Overlay-Down.png"));
        if (picture)
            picture = picture->Tinted(StateColour(state));
    }
    if (!picture)
        picture = std::make_unique<NativePicture>(); // looked for
    return picture.get();
}

// --- Entries of lists

void Button::SetFramed()
{
    m_framed = m_manner.toggle = m_manner.sticky = true;
}

NativePicture* Button::FramePicture(VisualState state)
{
    return m_framed ? m_frames[size_t(state)].get() : nullptr;
}

// The picture within a frame for each state.
void Button::BuildFrameImages()
{
    std::ranges::fill(m_frames, nullptr);
    const int width = m_width.GetOr(0), height = m_height.GetOr(0);
    if (!m_framed || !m_picture || width < 1 || height < 1)
        return;
    const int side = std::min(m_picture->Width(), m_picture->Height());
    const Picture cropped =
        m_crop == Crop::LargestSquare ? m_picture->CroppedCentred(side, side)
        : m_crop == Crop::ToCentre
            ? m_picture->CroppedCentred(std::min(width, m_picture->Width()), std::min(height, m_picture->Height()))
            : nullptr;
    const NativePicture& shown = cropped ? *cropped : *m_picture;
    const float unit = float(get_main_screen_rect().height) * 0.001F;
    const float room_x = float(width) - 6 * unit, room_y = float(height) - 6 * unit;
    const float scale = std::min(room_x / float(shown.Width()), room_y / float(shown.Height()));
    const float w = float(shown.Width()) * scale, h = float(shown.Height()) * scale;

    const struct {
        float pen;
        ColorKey key;
        uint32_t colour;
    } frames[] = {{unit, ColorKey::ThinBorder, 0xFF8B8989},
                  {2 * unit, ColorKey::HotTrack, 0xFFEE9A00},
                  {3 * unit, ColorKey::Selected, 0xFF6CA6CD},
                  {3 * unit, ColorKey::Selected, 0xFF6CA6CD}};
    for (size_t state = 0; state < m_frames.size(); ++state) {
        const auto& [pen, key, colour] = frames[state];
        const QualityGraphics drawing = make_quality_graphics(width, height);
        drawing.graphics->DrawBitmap(shown, {(float(width) - w) / 2, (float(height) - h) / 2, w, h},
                                     {0, 0, float(shown.Width()), float(shown.Height())});
        const FRect edge = {std::floor(pen / 2), std::floor(pen / 2), std::floor(float(width) - pen),
                            std::floor(float(height) - pen)};
        draw_rounded_rect_outline(*drawing.graphics, edge, 5, 5,
                                  {m_manner.traits.GetColor(key, Color::FromArgb(colour)).ToOpaque(), pen, false, {}});
        m_frames[state] = std::make_unique<NativePicture>(std::move(*drawing.bitmap));
    }
}

// --- Sizes

// Without a size in the layout the button is as large as its largest picture.
void Button::GrowToPictures()
{
    const bool has_pictures = m_picture || m_image_kind == ImageKind::FourState;
    if (GetStyle() == Style::SizeToFit && m_manner.align != ImageAlign::SizeToFit && has_pictures) {
        int width = 0, height = 0;
        const auto grow = [&](const NativePicture* picture) {
            if (picture) {
                width = std::max(width, picture->Width());
                height = std::max(height, picture->Height());
            }
        };
        grow(m_picture.get());
        grow(m_image_overlay.get());
        for (const VisualState state :
             {VisualState::Normal, VisualState::Hover, VisualState::Pushed, VisualState::Pressed})
            if (m_manner.has_background)
                grow(StateBackground(state));
        m_width.Set(theme::scaled(width));
        m_height.Set(theme::scaled(height));
        if (GetInnerWindow())
            PlaceWindows();
    }
    if (m_badge)
        m_badge->Place(m_width.GetOr(0), m_height.GetOr(0));
}

void Button::RescaleImages(int size, bool horizontal)
{
    for (NativePicture* const picture : {m_picture.get(), m_image_overlay.get(), m_underlay.get()})
        if (picture)
            picture->SelectVariantForSize(size, horizontal);
    for (const Picture& overlay : m_overlays)
        if (overlay)
            overlay->SelectVariantForSize(size, horizontal);
    m_disabled.reset();
    std::ranges::fill(m_backgrounds, nullptr);
    std::ranges::fill(m_tinted, nullptr);
}

} // namespace Framework
