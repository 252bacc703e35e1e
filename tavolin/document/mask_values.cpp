#include "tavolin/document/mask_values.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/undo/undo_steps.h"

#include <vector>

MaskValues::MaskValues(const canvas& document) : MaskValues(document, document.current_channel_item) {}

MaskValues::MaskValues(const canvas& document, const channel_item* item)
{
    if (!item || item->kind < ChannelKind::DocumentChannel)
        return;
    if (item->kind == ChannelKind::LayerMask) {
        m_channel = item->layer ? item->layer->layer_mask : nullptr;
        if (m_channel)
            m_place = mask_channel_get_bounds(*item->layer->layer_mask);
        return;
    }
    const auto* const owner =
        item->kind == ChannelKind::DocumentChannel ? &document : dynamic_cast<const picture*>(item->layer);
    m_channel = owner ? item->channel : nullptr;
    if (m_channel)
        m_place = moved_rect(owner->Whole(), owner->origin_h, owner->origin_v);
}

void MaskValues::Read(int row, int column, int count, uint8_t* values) const
{
    m_channel->database->pb_get_mask_packed(row - m_place.top, column - m_place.left, count, values, false);
}

void MaskValues::Write(int row, int column, int count, const uint8_t* values) const
{
    m_channel->database->pb_put_mask_packed(row - m_place.top, column - m_place.left, count, values);
}

void prepare_undo_of_mask(canvas& document, const Rect& area, int16_t name_id)
{
    prepare_undo_of_mask(document, *document.current_channel_item, area, name_id);
}

void prepare_undo_of_mask(canvas& document, const channel_item& item, const Rect& area, int16_t name_id)
{
    const bool of_document = item.kind == ChannelKind::DocumentChannel;
    // Layers without pixels have masks, too.
    auto* const layer_pixels = of_document ? nullptr : dynamic_cast<picture*>(document.current_layer);
    picture* const target = layer_pixels ? layer_pixels : &document;
    if (of_document)
        prepare_undo(&document, true, name_id, &item);
    else
        prepare_undo_layer(&document, target, true, name_id, &item);
    undo_entry_alias_rect(moved_rect(area, -target->origin_h, -target->origin_v));
}

bool change_mask_values(canvas& document, const MaskValues& mask, const Rect& area, int16_t name_id,
                        const std::function<uint8_t(uint8_t value, int kept)>& changed)
{
    prepare_undo_of_mask(document, area, name_id);
    std::vector<uint8_t> values(static_cast<size_t>(rect_width(area))), before;
    std::vector<uint32_t> selection(values.size());
    bool is_changed = false;
    for (int v = area.top; v < area.bottom; ++v) {
        mask.Read(v, area.left, int(values.size()), values.data());
        before = values;
        document.pixels->pb_get(v, area.left, int(selection.size()), selection.data());
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = changed(values[i], int(selection[i] >> 24));
        mask.Write(v, area.left, int(values.size()), values.data());
        is_changed = is_changed || values != before;
    }
    return is_changed;
}
