#include "tavolin/document/channels.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/save_format.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace
{

constexpr int16_t too_many_channels = 569;
constexpr int16_t names_list = 400;
constexpr int16_t channel_name = 14;
constexpr int16_t layer_channel_name = 23;

void free_channel_items(canvas& document)
{
    while (!list_is_empty(&document.channel_items)) {
        auto* last = static_cast<channel_item*>(document.channel_items.prev);
        list_remove(last);
        delete last;
    }
    document.current_channel_item = nullptr;
}

} // namespace

mask_channel* new_mask_channel(canvas* naming_document, picture* owner, const TNxStringUTF8& name)
{
    if (list_count(&owner->mask_channels) >= max_picture_channels) {
        note_alert_message(too_many_channels);
        return nullptr;
    }
    auto made = std::make_unique<mask_channel>();
    if (!new_database_ref(made->database, owner, (owner->width + 3) / 4, owner->height, 0))
        return nullptr;
    made->name = name.Length() ? name : make_default_channel_name(naming_document, owner, owner != naming_document);
    list_append(&owner->mask_channels, made.get());
    return made.release();
}

TNxStringUTF8 make_default_channel_name(canvas* naming_document, const cruiser* owner, bool layer_form)
{
    TNxStringUTF8 name, text;
    if (layer_form && owner)
        name = owner->name;
    get_ind_string_utf8(text, names_list, layer_form ? layer_channel_name : channel_name);
    name += text;
    name += TNxStringUTF8(" " + std::to_string(naming_document->channel_name_counter++));
    return name;
}

void dispose_mask_channel(mask_channel* channel)
{
    dispose_database_ref(channel->database);
    delete channel;
}

void remove_mask_channel(canvas*, mask_channel* channel)
{
    list_remove(channel);
    dispose_mask_channel(channel);
}

void dispose_picture_channels(picture* owner)
{
    if (owner->is_canvas)
        free_channel_items(static_cast<canvas&>(*owner));
    while (!list_is_empty(&owner->mask_channels))
        remove_mask_channel(nullptr, static_cast<mask_channel*>(owner->mask_channels.next));
}

void channel_get_mask(const mask_channel* channel, int row, int column, int count, uint32_t* words, int byte)
{
    channel->database->pb_get_mask(row, column, count, words, byte, false);
}

void channel_get_mask_packed(const mask_channel* channel, int row, int column, int count, uint8_t* values)
{
    channel->database->pb_get_mask_packed(row, column, count, values, false);
}

void channel_put_mask(mask_channel* channel, int row, int column, int count, const uint32_t* words, int byte)
{
    channel->database->pb_put_mask(row, column, count, words, byte, false);
}

// Nothing there is selected. But where other programs see the picture through the channel, and it is opaque throughout,
// new paper is opaque, too.
uint8_t channel_value_beyond(canvas& document, const mask_channel& channel)
{
    const uint8_t unselected = channel.view_masked ? 255 : 0, opaque = 255 - unselected;
    if (&channel != document.mask_channels.next || !save_format_of(document).KeepsAlphaAs(file_type_id::tiff))
        return unselected;
    std::vector<uint8_t> row(size_t(document.width));
    for (int v = 0; v < document.height; ++v) {
        channel_get_mask_packed(&channel, v, 0, document.width, row.data());
        if (std::ranges::count(row, opaque) != document.width)
            return unselected;
    }
    return opaque;
}
