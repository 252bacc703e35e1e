#include "tavolin/palettes/info_palette.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/io/print/printing.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace
{

constexpr int margin = 8, row_height = 18, row_count = 5;

std::wstring info_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Info Palette", key);
}

DataBinding::DataSource<int16_t>& rgb_source()
{
    // As long as the program: sources end with their registry.
    static auto* const source = new DataBinding::DataSource<int16_t>("info-rgb-mode", 0, true);
    return *source;
}

DataBinding::DataSource<int16_t>& preview_source()
{
    static auto* const source = new DataBinding::DataSource<int16_t>("info-preview-mode", 0, true);
    return *source;
}

std::optional<Point> pointer; // in the current document; none outside

std::optional<Point> find_pointer()
{
    const DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return {};
    const CurrentPort port(area->GetWindow());
    Point place;
    GetMouse(&place);
    const Rect inside = area->GetToolRect();
    if (!MacPtInRect(place, &inside))
        return {};
    const canvas& document = *area->GetPicture();
    const Point found = document.WindowToPicturePoint(place);
    const Rect whole = document.Whole();
    return MacPtInRect(found, &whole) ? std::optional(found) : std::nullopt;
}

std::wstring document_size()
{
    const canvas* const document = current_document();
    return document ? std::to_wstring(document->width) + L" \u00D7 " + std::to_wstring(document->height) : L"";
}

std::wstring pointer_place()
{
    return pointer ? std::to_wstring(pointer->h) + L", " + std::to_wstring(pointer->v) : L"";
}

std::wstring channel_text(uint32_t value)
{
    wchar_t text[16];
    switch (info_rgb_mode()) {
    case InfoRgbMode::Percentages:
        std::swprintf(text, std::size(text), L"%.0f%%", value * 100 / 255.0);
        break;
    case InfoRgbMode::Hexadecimal:
        std::swprintf(text, std::size(text), L"%02X", value);
        break;
    case InfoRgbMode::ActualValues:
        std::swprintf(text, std::size(text), L"%u", value);
        break;
    }
    return text;
}

std::wstring colour_under_pointer()
{
    canvas* const document = current_document();
    if (!document || !pointer)
        return {};
    const uint32_t pixel = get_composited_pixel(document, pointer->h, pointer->v);
    return channel_text(pixel >> 16 & 0xFF) + L", " + channel_text(pixel >> 8 & 0xFF) + L", " +
           channel_text(pixel & 0xFF);
}

// A title and a text, which is asked for, or was told to the object.
class Readout : public PaletteItem
{
public:
    Readout(const wchar_t* title, int16_t object, std::wstring (*text)())
        : PaletteItem(object), m_title(info_text(title)), m_text(text)
    {
    }

    void SetText(ConstPascal new_text) override { m_told = pascal_to_wide(new_text); }

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const FRect line = {float(place.left), float(place.top), float(place.right - place.left),
                            float(place.bottom - place.top)};
        graphics.FillRect(place, theme::face);
        graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
        graphics.DrawString(m_title, line, theme::text, {Align::Near, Align::Centre, false, false, false});
        graphics.DrawString(m_text ? m_text() : m_told, line, theme::text,
                            {Align::Far, Align::Centre, false, false, false});
    }

private:
    const std::wstring m_title;
    std::wstring (*const m_text)();
    std::wstring m_told;
};

class Preview : public PaletteItem
{
public:
    Preview() : PaletteItem(objects::info_preview) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const int side = place.bottom - place.top;
        canvas* const document = current_document();
        const NativeBitmap* const picture = document ? get_document_thumbnail(*document, int16_t(side)) : nullptr;
        if (!picture)
            return;
        if (info_preview_mode() == InfoPreview::Page) {
            DrawPage(graphics, *document, *picture, side);
            return;
        }
        const int left = place.left + (side - picture->Width()) / 2, top = place.top + (side - picture->Height()) / 2;
        graphics.DrawBitmap(*picture, float(left), float(top));
        graphics.FrameRect({left, top, left + picture->Width(), top + picture->Height()}, theme::border);
    }

private:
    // What lies beyond the printable part is not printed.
    void DrawPage(Graphics& graphics, const canvas& document, const NativeBitmap& picture, int side) const
    {
        const PrintedPage printed = printed_page(document);
        const int page_width = printed.page.right - printed.page.left,
                  page_height = printed.page.bottom - printed.page.top;
        const float scale = float(side) / float(std::max({page_width, page_height, 1}));
        const int width = int(float(page_width) * scale), height = int(float(page_height) * scale);
        const int left = Place().left + (side - width) / 2, top = Place().top + (side - height) / 2;
        const RECT page = {left, top, left + width, top + height};
        constexpr uint32_t white = 0xFFFFFFFF;
        graphics.FillRect(page, white);
        graphics.Save();
        graphics.Clip(page);
        graphics.DrawBitmap(picture,
                            {float(left) + float(printed.picture.left) * scale,
                             float(top) + float(printed.picture.top) * scale, float(printed.picture.width) * scale,
                             float(printed.picture.height) * scale},
                            {0, 0, float(picture.Width()), float(picture.Height())});
        graphics.Restore();
        graphics.FrameRect(page, theme::border);
    }
};

} // namespace

InfoPalette::InfoPalette()
    : m_preview(Add(std::make_unique<Preview>())),
      m_texts{Add(std::make_unique<Readout>(L"Size", objects::info_document_size, document_size)),
              Add(std::make_unique<Readout>(L"Pointer", objects::info_xy, pointer_place)),
              Add(std::make_unique<Readout>(L"Color", objects::info_color, colour_under_pointer)),
              Add(std::make_unique<Readout>(L"Top Left", objects::info_tl, nullptr)),
              Add(std::make_unique<Readout>(L"Bottom Right", objects::info_br, nullptr))}
{
}

int InfoPalette::HeightFor(int) const
{
    return theme::scaled(2 * margin + row_count * row_height);
}

MenuHandle InfoPalette::Menu() const
{
    constexpr int16_t palette_kind = 53;
    return get_palette_menu(palette_kind);
}

void InfoPalette::Layout(int width, int height)
{
    const int edge = theme::scaled(margin), right = width - edge;
    const int side =
        std::min(height, HeightFor(width)) - 2 * edge; // the last palette of a column is higher than it needs
    m_preview->SetPlace({edge, edge, edge + side, edge + side});
    int top = edge;
    for (PaletteItem* const text : m_texts) {
        text->SetPlace({2 * edge + side, top, right, top + theme::scaled(row_height)});
        top += theme::scaled(row_height);
    }
}

void refresh_info_palette()
{
    static const canvas* shown = nullptr; // compared alone: it may be gone
    if (const canvas* const current = current_document(); current != std::exchange(shown, current))
        RedrawObjects(objects::info_preview, true);
    static std::wstring size; // that shows
    if (const std::wstring now = document_size(); now != size) {
        size = now;
        RedrawObjects(objects::info_document_size, true);
    }
    const std::optional<Point> now = find_pointer();
    if (now == pointer)
        return;
    pointer = now;
    RedrawObjects(objects::info_xy, true);
    RedrawObjects(objects::info_color, true);
}

InfoPreview info_preview_mode()
{
    return preview_source().GetValue() == int16_t(InfoPreview::Page) ? InfoPreview::Page : InfoPreview::Canvas;
}

void set_info_preview_mode(InfoPreview mode)
{
    preview_source().SetValue(int16_t(mode));
    RedrawObjects(objects::info_preview, true);
}

InfoRgbMode info_rgb_mode()
{
    const auto mode = InfoRgbMode(rgb_source().GetValue());
    return mode == InfoRgbMode::Percentages || mode == InfoRgbMode::Hexadecimal ? mode : InfoRgbMode::ActualValues;
}

void set_info_rgb_mode(InfoRgbMode mode)
{
    rgb_source().SetValue(int16_t(mode));
    RedrawObjects(objects::info_color, true);
}
