#include "tavolin/palettes/channel_list.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/list_menu.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/masks/channel_dialogs.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

constexpr int eye_width = 24, gap = 6, row_margin = 3, least_row = 18;

int scaled(int pixels)
{
    return theme::scaled(pixels);
}

int thumbnail_size()
{
    return scaled(channel_thumbnail_size());
}

int row_height()
{
    return std::max(thumbnail_size(), scaled(least_row)) + 2 * scaled(row_margin);
}

std::wstring name_of(const channel_item& item)
{
    constexpr int16_t list_texts = 400, composite_name = 102;
    if (item.kind != ChannelKind::Composite)
        return item.name.GetWide();
    std::wstring name;
    get_ind_string_w(name, list_texts, composite_name);
    return name;
}

const NativeBitmap* thumbnail_of(canvas& document, const channel_item& item)
{
    const auto size = int16_t(thumbnail_size());
    if (item.kind == ChannelKind::LayerMask)
        return get_layer_mask_thumbnail(document, static_cast<const layer_mask_channel&>(*item.channel), size);
    return item.channel ? get_user_mask_thumbnail(document, *item.channel, size)
                        : get_document_thumbnail(document, size);
}

void draw_thumbnail(Graphics& graphics, const NativeBitmap& picture, const RECT& place)
{
    const int left = place.left + (place.right - place.left - picture.Width()) / 2;
    const int top = place.top + (place.bottom - place.top - picture.Height()) / 2;
    graphics.DrawBitmap(picture, float(left), float(top));
    graphics.FrameRect({left - 1, top - 1, left + picture.Width() + 1, top + picture.Height() + 1}, theme::soft_border);
}

NativeFont row_font()
{
    return {{}, float(scaled(theme::text_size))};
}

int name_left(const RECT& row)
{
    const int size = thumbnail_size();
    return row.left + scaled(eye_width) + scaled(gap) + (size ? size + scaled(gap) : 0);
}

void draw_row(Graphics& graphics, canvas& document, const channel_item& item, const RECT& row)
{
    const int eye_right = row.left + scaled(eye_width);
    if (item.selected)
        graphics.FillRect({eye_right, row.top, row.right, row.bottom}, theme::accent);
    graphics.FillRect({row.left, row.bottom - 1, row.right, row.bottom}, theme::soft_border);
    draw_icon(graphics, channel_item_is_shown(document, item) ? "Visible" : "Hidden",
              {row.left + scaled(4), row.top, eye_right - scaled(2), row.bottom});
    const int picture_left = eye_right + scaled(gap), left = name_left(row);
    if (const int size = thumbnail_size())
        if (const NativeBitmap* const picture = thumbnail_of(document, item))
            draw_thumbnail(graphics, *picture, {picture_left, row.top, picture_left + size, row.bottom});
    graphics.SetFont(row_font());
    graphics.DrawString(
        name_of(item),
        {float(left), float(row.top), float(row.right - left - scaled(gap)), float(row.bottom - row.top)},
        item.selected ? theme::accent_text : theme::text, {Align::Near, Align::Centre, false, true, false});
}

channel_item* item_at(const canvas& document, Point point, const RECT& place)
{
    return channel_item_at_row(&document, document.first_visible_channel_row + (point.v - place.top) / row_height());
}

} // namespace

int CMaskThumbList::RowsIn(const RECT& place)
{
    return std::max(1, int(place.bottom - place.top) / row_height());
}

void CMaskThumbList::Draw(Graphics& graphics, const RECT& place)
{
    graphics.FillRect(place, theme::field);
    sync_channels_palette();
    if (canvas* const document = current_document()) {
        const int last = std::max(0, channel_item_count(document) - RowsIn(place));
        document->first_visible_channel_row = int16_t(std::clamp(int(document->first_visible_channel_row), 0, last));
        RECT row = {place.left, place.top, place.right, place.top + row_height()};
        for (int i = document->first_visible_channel_row; row.top < place.bottom; ++i) {
            const channel_item* const item = channel_item_at_row(document, i);
            if (!item)
                break;
            draw_row(graphics, *document, *item, row);
            row = moved(row, 0, row_height());
        }
    }
    graphics.FrameRect(place, theme::border);
}

bool CMaskThumbList::IsSecondClick(const EventRecord& event, int row)
{
    const bool second = row == m_last_row && is_double_click(m_last_click, event);
    m_last_click = event;
    m_last_row = second ? -1 : row;
    return second;
}

void CMaskThumbList::Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw)
{
    canvas* const document = current_document();
    if (!document || event.message == kTipBounced)
        return;
    channel_item* const item = item_at(*document, event.where, place);
    if (!item)
        return;
    const bool on_eye = event.where.h < place.left + scaled(eye_width);
    const bool second = !on_eye && IsSecondClick(event, (event.where.v - place.top) / row_height());
    click_channel_item(*document, item, on_eye);
    redraw();
    if (second)
        edit_channel_item_attributes(*document, item);
    document->UpdateView();
    update_last_effect_items();
}

bool CMaskThumbList::OpenMenu(Point point, const RECT& place, const std::function<void()>& redraw)
{
    constexpr const char* channel_menu[] = {"MenuMasksPal|Duplicate",
                                            "MenuMasksPal|Delete",
                                            nullptr,
                                            "MenuMasksPal|Clear",
                                            "MenuMasksPal|Invert",
                                            nullptr,
                                            "MenuMasksPal|Feather",
                                            nullptr,
                                            "MenuMasksPal|Channel_Attributes"};
    canvas* const document = current_document();
    channel_item* const item = document ? item_at(*document, point, place) : nullptr;
    if (!item)
        return false;
    click_channel_item(*document, item, false); // the commands are about the current one
    redraw();
    document->UpdateView();
    update_last_effect_items();
    run_list_menu(channel_menu, point);
    return true;
}

std::wstring CMaskThumbList::HelpTextAt(Point point, const RECT& place) const
{
    const canvas* const document = current_document();
    const channel_item* const item = document ? item_at(*document, point, place) : nullptr;
    if (!item)
        return {};
    const std::wstring name = name_of(*item);
    const int room = place.right - scaled(gap) - name_left(place);
    return measure_text(name, row_font()).cx > room ? name : std::wstring();
}

void CMaskThumbList::Scroll(int rows, const RECT&)
{
    if (canvas* const document = current_document()) // drawing keeps it in range
        document->first_visible_channel_row = int16_t(document->first_visible_channel_row + rows);
    RedrawObjects(objects::mask_list, true); // the scroll bar, too
}
