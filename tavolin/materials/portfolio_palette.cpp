#include "tavolin/materials/portfolio_palette.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/panel.h"
#include "tavolin/interface/scroll_bar_item.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int usual_height = 190, least_height = 110, cell_size = 36, gap = 6, drag_cursor = 402;
constexpr int16_t palette_menu = 227;

const PortfolioPalette* open_palette = nullptr;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Portfolio Palette", key);
}

DataBinding::DataSource<bool>& thumbnails_only()
{
    static DataBinding::DataSource<bool> only("portfolio-palette-thumbnails", false, true);
    return only;
}

// What the list shows. Pictures are read once.
struct ImageList {
    std::optional<std::vector<LibraryItemPicture>> images;
    int chosen = -1;
    int first_row = 0;

    const std::vector<LibraryItemPicture>& All()
    {
        if (!images) {
            const std::shared_ptr<AttrLibrary> library = portfolio_library();
            images = library ? library_item_pictures(*library) : std::vector<LibraryItemPicture>();
        }
        return *images;
    }
};

ImageList& image_list()
{
    static ImageList list;
    return list;
}

int columns_in(const RECT& place)
{
    return thumbnails_only().GetValue() ? std::max(1, int(place.right - place.left) / theme::scaled(cell_size)) : 1;
}

int rows_in(const RECT& place)
{
    return std::max(1, int(place.bottom - place.top) / theme::scaled(cell_size));
}

int all_rows(const RECT& place)
{
    const int columns = columns_in(place);
    return (int(image_list().All().size()) + columns - 1) / columns;
}

RECT cell_place(int index, const RECT& list)
{
    const int size = theme::scaled(cell_size), columns = columns_in(list);
    const int top = list.top + (index / columns - image_list().first_row) * size;
    const int left = list.left + index % columns * size;
    return {left, top, columns == 1 ? list.right : left + size, top + size};
}

int image_at(Point point, const RECT& place)
{
    for (int i = 0; i < int(image_list().All().size()); ++i) {
        const RECT cell = cell_place(i, place);
        if (point.h >= cell.left && point.h < cell.right && point.v >= cell.top && point.v < cell.bottom)
            return i;
    }
    return -1;
}

void draw_image(Graphics& graphics, const LibraryItemPicture& image, const RECT& cell, bool chosen)
{
    if (chosen)
        graphics.FillRect(cell, theme::accent);
    const int side = theme::scaled(item_preview_side - 2), edge = (cell.bottom - cell.top - side) / 2;
    const RECT frame = {cell.left + edge, cell.top + edge, cell.left + edge + side, cell.top + edge + side};
    if (image.picture)
        graphics.DrawBitmap(*image.picture, {float(frame.left), float(frame.top), float(side), float(side)},
                            {0, 0, float(image.picture->Width()), float(image.picture->Height())});
    graphics.FrameRect(frame, theme::soft_border);
    if (thumbnails_only().GetValue())
        return;
    const int left = frame.right + theme::scaled(gap);
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(
        utf8_to_wide(image.name),
        {float(left), float(cell.top), float(cell.right - left - theme::scaled(gap)), float(cell.bottom - cell.top)},
        chosen ? theme::accent_text : theme::text, {Align::Near, Align::Centre, false, true, false});
}

// In the middle of where the mouse let it go.
void drop_into_document(const std::string& name, Point screen_point)
{
    canvas* const document = document_at_point(screen_point);
    if (!document)
        return;
    set_current_picture(document);
    const CurrentPort port(document->window);
    GlobalToLocal(&screen_point);
    place_portfolio_item(*document, name, document->WindowToPicturePoint(screen_point));
}

class ImagePanel : public CPalettedBuddy
{
public:
    std::wstring HelpTextAt(Point point, const RECT& place) const override
    {
        const int index = image_at(point, place);
        return index >= 0 && thumbnails_only().GetValue() ? utf8_to_wide(image_list().All()[size_t(index)].name)
                                                          : palette_text(L"Images");
    }

    void Draw(Graphics& graphics, const RECT& place) override
    {
        graphics.FillRect(place, theme::field);
        ImageList& list = image_list();
        const std::vector<LibraryItemPicture>& images = list.All();
        list.first_row = std::clamp(list.first_row, 0, std::max(0, all_rows(place) - rows_in(place)));
        for (int i = list.first_row * columns_in(place); i < int(images.size()); ++i) {
            const RECT cell = cell_place(i, place);
            if (cell.bottom > place.bottom)
                break;
            draw_image(graphics, images[size_t(i)], cell, i == list.chosen);
        }
        if (images.empty())
            draw_list_hint(graphics, place, palette_text(L"No Images"));
        graphics.FrameRect(place, theme::border);
    }

    void Scroll(int rows, const RECT&) override { image_list().first_row += rows; }

    void Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw) override
    {
        const int index = image_at(event.where, place);
        const bool twice = index >= 0 && index == image_list().chosen && is_double_click(m_last_click, event);
        m_last_click = event;
        image_list().chosen = index;
        redraw();
        if (index < 0)
            return;
        const std::string name = image_list().All()[size_t(index)].name;
        if (twice) {
            place_portfolio_item(name);
            return;
        }
        Point mouse = event.where;
        while (follow_mouse(mouse))
            set_cursor(IsWithin(mouse, place) ? cursor_arrow : int16_t(drag_cursor));
        set_cursor(cursor_arrow);
        if (IsWithin(mouse, place))
            return;
        LocalToGlobal(&mouse);
        drop_into_document(name, mouse);
    }

private:
    static bool IsWithin(Point point, const RECT& place)
    {
        return point.h >= place.left && point.h < place.right && point.v >= place.top && point.v < place.bottom;
    }

    EventRecord m_last_click = {};
};

class ImageScrollBar : public ScrollBarItem
{
public:
    explicit ImageScrollBar(const PaletteItem& list) : ScrollBarItem(objects::image_list_scroll_bar), m_list(list) {}

protected:
    Range GetRange() const override
    {
        return {all_rows(m_list.Place()), rows_in(m_list.Place()), image_list().first_row};
    }
    void MoveTo(int first_row) override
    {
        image_list().first_row = first_row;
        RedrawObjects(objects::image_list_scroll_bar, true);
    }

private:
    const PaletteItem& m_list;
};

} // namespace

PortfolioPalette::PortfolioPalette() : ListPalette({usual_height, least_height, 0, palette_menu})
{
    m_list = Add(std::make_unique<PanelItem>(objects::image_list_scroll_bar, std::make_unique<ImagePanel>()));
    m_scroll_bar = Add(std::make_unique<ImageScrollBar>(*m_list));
    RestDuringDialogs();
    open_palette = this;
}

PortfolioPalette::~PortfolioPalette()
{
    open_palette = nullptr;
    image_list() = {};
}

bool images_are_thumbnails()
{
    return thumbnails_only().GetValue();
}

void show_images_as_thumbnails(bool thumbnails)
{
    thumbnails_only().SetValue(thumbnails);
    image_list().first_row = 0;
    RedrawObjects(objects::image_list_scroll_bar, false);
}

void reload_image_list()
{
    image_list().images.reset();
    image_list().chosen = -1;
    RedrawObjects(objects::image_list_scroll_bar, false);
}

WindowRecord* image_portfolio_window(Rect* drop_area)
{
    if (!open_palette || !open_palette->IsShown())
        return nullptr;
    const RECT& place = open_palette->List().Place();
    *drop_area = {to_short(place.top), to_short(place.left), to_short(place.bottom), to_short(place.right)};
    return is_empty_rect(*drop_area) ? nullptr : open_palette->Window();
}
