#include "tavolin/masks/channel_commands.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/masks/channel_records.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/vanishing_selection.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/chosen_channel.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <vector>

namespace
{

enum Opcode : int16_t {
    kNewMask = 269,
    kDeleteMask = 270,
    kCopyMask = 273,
    kCopyMaskToFloater = 274,
    kMaskAttributes = 290,
};

// Layer masks count what they show, and channels with `view_masked` what they protect.
bool counts_protection(const channel_item& item)
{
    return item.kind != ChannelKind::LayerMask && item.channel->view_masked;
}

// Row by row, the values of one mask where another one lies. What the source does not cover is protected.
void copy_values(const MaskValues& source, const MaskValues& destination, uint8_t outside, bool inverted)
{
    const Rect& area = destination.Place();
    const Rect common = common_rect(area, source.Place());
    std::vector<uint8_t> values(static_cast<size_t>(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        std::ranges::fill(values, outside);
        if (!is_empty_rect(common) && v >= common.top && v < common.bottom)
            source.Read(v, common.left, rect_width(common), values.data() + (common.left - area.left));
        if (inverted)
            std::ranges::transform(values, values.begin(), [](uint8_t value) { return uint8_t(~value); });
        destination.Write(v, area.left, int(values.size()), values.data());
    }
}

void invert_stored_values(const picture& owner, const mask_channel& channel)
{
    channel.database->invert_mask_database(owner.height, owner.width);
}

} // namespace

channel_item* add_alpha_channel(canvas& document, const TNxStringUTF8& name, int16_t opcode)
{
    prepare_undo_kind(&document, UndoKind::ChannelAdded, opcode, false);
    mask_channel* const made = new_mask_channel(&document, &document, name);
    if (!made)
        return nullptr;
    undo_entry_add_channel(made);
    return new_channel_item(&document, nullptr, ChannelKind::DocumentChannel, made->name, made);
}

void new_alpha_channel(canvas& document)
{
    DocumentChange change(document);
    channel_item* const item = add_alpha_channel(document, {}, kNewMask);
    if (!item)
        return;
    select_channel_item(&document, item);
    set_channel_item_shown(&document, item, true);
    record_new_mask(*item);
    change.Finish();
}

void delete_channel(canvas& document, channel_item* item)
{
    if (!item || item->kind < ChannelKind::DocumentChannel)
        return;
    if (item->kind == ChannelKind::LayerMask) {
        delete_layer_mask(document);
        return;
    }
    if (refuse_locked_channel(document, *item))
        return;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::ChannelDeleted, kDeleteMask, false);
    record_delete_mask(*item);
    mask_channel* const channel = item->channel;
    const bool was_current = item == document.current_channel_item;
    remove_channel_item(&document, item);
    if (was_current && document.current_channel_item->layer && !is_script_playing()) { // older scripts count on it
        select_channel_item(&document, channel_item_at_row(&document, 0));             // the picture
        record_select_mask(*document.current_channel_item);
    }
    undo_entry_take_channel(channel);
    update_document_channel_flags(document);
    change.Finish();
}

void delete_current_channel(canvas& document)
{
    delete_channel(document, document.current_channel_item);
}

void copy_channel(canvas& document, channel_item* destination)
{
    channel_item* const source = document.current_channel_item;
    if (!source || source->kind < ChannelKind::DocumentChannel || destination == source ||
        (destination && refuse_locked_channel(document, *destination)))
        return;
    const bool is_new = !destination;
    const MaskValues values(document, source);
    DocumentChange change(document);
    if (is_new)
        destination = add_alpha_channel(document, {}, kCopyMask);
    if (!destination || destination->kind < ChannelKind::DocumentChannel)
        return;
    const BusyCursor busy;
    const MaskValues copies(document, destination);
    if (!is_new)
        prepare_undo_of_mask(document, *destination, copies.Place(), kCopyMask);
    mask_channel& copy = *destination->channel;
    const bool from_mask = source->kind == ChannelKind::LayerMask,
               to_mask = destination->kind == ChannelKind::LayerMask;
    const uint8_t outside = from_mask ? static_cast<const layer_mask_channel&>(*source->channel).outside_value
                            : counts_protection(*source) ? 255
                                                         : 0;
    copy_values(values, copies, outside, to_mask && counts_protection(*source));
    if (!is_new) {
        undo_entry_remember(copy.view_masked);
        undo_entry_remember(copy.opacity);
        undo_entry_remember(copy.color);
    }
    if (!to_mask)
        copy.view_masked = counts_protection(*source);
    copy.shown = source->channel->shown;
    copy.opacity = source->channel->opacity;
    copy.color = source->channel->color;
    record_copy_mask(*source, *destination, is_new);
    forget_thumbnails(&copy);
    change.Finish();
}

namespace
{

void edit_channel_item(canvas& document, channel_item& item)
{
    select_channel_item(&document, &item);
    record_select_mask(item);
    if (picture_has_shown_mask(&document)) // it covers the picture while it is edited
        document.UpdateView();
}

// It is edited from now on, and seen.
void choose_channel_item(canvas& document, channel_item* item)
{
    if (!item || (item->selected && channel_item_is_shown(document, *item)))
        return;
    if (!channel_item_is_shown(document, *item)) {
        const bool of_document = item->kind == ChannelKind::Composite || item->kind == ChannelKind::DocumentChannel;
        if (of_document)
            for (channel_item& other : list_members<channel_item>(document.channel_items))
                if (other.kind == ChannelKind::DocumentChannel)
                    set_channel_item_shown(&document, &other, false);
        if (!channel_item_is_shown(document, *item)) // the picture returns with the last channel that hid it
            set_channel_item_shown(&document, item, true);
        if (item->kind == ChannelKind::DocumentChannel)
            set_channel_item_shown(&document, channel_item_at_row(&document, 0), false);
    }
    edit_channel_item(document, *item);
}

} // namespace

void click_channel_item(canvas& document, channel_item* item, bool on_eye)
{
    if (!item)
        return;
    if (!on_eye)
        return choose_channel_item(document, item);
    const bool was_shown = channel_item_is_shown(document, *item);
    set_channel_item_shown(&document, item, !was_shown);
    if (channel_item_is_shown(document, *item) == was_shown)
        message_box_by_key("Picture Stays Shown");
    else
        record_mask_attributes(*item);
}

void paint_channel_item(canvas& document, channel_item* item)
{
    if (item && item->kind == ChannelKind::Composite)
        return choose_channel_item(document, item);
    if (!item || item->selected)
        return;
    edit_channel_item(document, *item);
    if (!channel_item_is_shown(document, *item))
        record_mask_attributes(*item); // scripts show what they select
}

void return_to_channel(canvas& document, const RememberedChannel& left)
{
    reselect_channel_item(&document, left);
    channel_item* const edited = document.current_channel_item;
    if (!edited)
        return;
    channel_item* const seen = edited->kind == ChannelKind::LayerMask ? channel_item_at_row(&document, 0) : edited;
    if (!channel_item_is_shown(document, *seen))
        choose_channel_item(document, seen);
    select_channel_item(&document, edited);
    record_chosen_channel(document);
}

void copy_channel_to_layer(canvas& document)
{
    layer* const target = as_painted_layer(document.current_layer);
    if (!target || target->type == CruiserType::LiquidInk || refuse_locked_layer(target))
        return;
    const MaskValues values(document);
    const Rect area = values.Exist() ? common_rect(target->bounds, values.Place()) : Rect{};
    if (is_empty_rect(area))
        return;
    const BusyCursor busy;
    const Rect changed = moved_rect(area, -target->origin_h, -target->origin_v);
    DocumentChange change(document);
    prepare_undo_given_layer_rect_ex(&document, target, &changed, false, kCopyMaskToFloater);
    std::vector<uint32_t> pixels(static_cast<size_t>(rect_width(area)));
    std::vector<uint8_t> row(pixels.size());
    for (int v = area.top; v < area.bottom; ++v) {
        values.Read(v, area.left, int(row.size()), row.data());
        std::ranges::transform(row, pixels.begin(), [](uint8_t value) { return uint32_t(value) << 24; });
        target->pixels->pb_put_alpha(v - target->origin_v, changed.left, int(pixels.size()), pixels.data());
    }
    record_script_opcode(kCopyMaskToFloater);
    note_layer_changed(&document, target);
    change.Finish();
}

ChannelAttributes attributes_of(const channel_item& item)
{
    ChannelAttributes found = {item.name, 0xFFFF0000, 0, false};
    if (const mask_channel* const channel = item.channel) {
        found.color = channel->color;
        found.opacity = channel->opacity;
        found.view_masked = channel->view_masked;
    }
    return found;
}

void set_channel_attributes(canvas& document, channel_item& item, const ChannelAttributes& wanted)
{
    if (!item.channel || wanted == attributes_of(item))
        return;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::ChannelAttributes, kMaskAttributes, false);
    mask_channel& channel = *item.channel;
    undo_entry_remember(channel.color);
    undo_entry_remember(channel.opacity);
    channel.color = wanted.color;
    channel.opacity = wanted.opacity;
    if (item.kind != ChannelKind::LayerMask) {
        undo_entry_remember(channel.name);
        channel.name = item.name = wanted.name;
    }
    if (item.kind != ChannelKind::LayerMask && channel.view_masked != wanted.view_masked) {
        const picture& owner =
            item.kind == ChannelKind::LayerChannel ? static_cast<const picture&>(*item.layer) : document;
        undo_entry_remember(channel.view_masked, [&owner, &channel] { invert_stored_values(owner, channel); });
        invert_stored_values(owner, channel);
        channel.view_masked = wanted.view_masked;
    }
    record_mask_attributes(item);
    forget_thumbnails(&channel);
    change.Finish();
}

// --- Between channels and the selection

namespace
{

constexpr int16_t load_opcode = 271, save_opcode = 272;

// Without a selection there is nothing to add to; what an earlier one left in the mask does not count.
void begin_selection_load(canvas& document, SelectionMode operation)
{
    const bool keeps_mask = operation != SelectionMode::Replace && picture_has_selection(&document);
    prepare_undo_selection(&document, load_opcode);
    document.selection_is_rect = false;
    if (keeps_mask)
        clear_picture_friskets(&document);
    else
        forget_selection(&document);
}

void end_selection_load(DocumentChange& change, canvas& document, VanishingSelection& before)
{
    show_new_selection(&document);
    before.Finish();
    {
        const ScriptRecordingPause one_record; // the picture is shown and edited again
        choose_channel_item(document, channel_item_at_row(&document, 0));
    }
    change.IsDrawn();
    change.Finish();
}

// A layer's own channels are about its transparency.
void load_layer_transparency(canvas& document, layer& target, const mask_channel& channel, SelectionMode operation)
{
    DocumentChange change(document);
    prepare_undo_layer(&document, &target, false, load_opcode);
    undo_entry_alias_rect(target.Whole());
    channel_to_mask(target, channel, operation);
    note_layer_changed(&document, &target);
    change.Finish();
}

} // namespace

void load_selection_from_channel(canvas* document, channel_item* item, SelectionMode operation)
{
    if (!document || !item || item->kind < ChannelKind::DocumentChannel)
        return;
    const BusyCursor busy;
    record_load_selection(*item, operation);
    const mask_channel& channel = *item->channel;
    if (item->kind == ChannelKind::LayerChannel) {
        if (layer* const target = as_painted_layer(document->current_layer))
            load_layer_transparency(*document, *target, channel, operation);
        return;
    }
    DocumentChange change(*document);
    VanishingSelection before(*document);
    begin_selection_load(*document, operation);
    if (item->kind == ChannelKind::LayerMask)
        copy_layer_mask_to_selection(*document, static_cast<const layer_mask_channel&>(channel), operation);
    else
        channel_to_mask(*document, channel, operation);
    end_selection_load(change, *document, before);
}

namespace
{

bool is_opaque_in(const picture& painted, const Rect& area)
{
    std::vector<uint32_t> pixels(size_t(rect_width(area)));
    for (int row = area.top; row < area.bottom; ++row) {
        const DocumentRun run = {row, area.left, rect_width(area)};
        read_painted_run(painted, run.From(run.Inside(painted.bounds)), pixels.data());
        if (std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel >> 24 != 0; }))
            return false;
    }
    return true;
}

} // namespace

void load_selection_from_layer(canvas* document, cruiser* source, SelectionMode operation)
{
    if (!document || !source)
        return;
    const layer* covering = as_painted_layer(source);
    const OwnedCruiser<layer> drawn(covering ? nullptr : image_of_drawing(*document, *source));
    if (drawn)
        covering = drawn.get();
    const Rect area = covering ? common_rect(covering->bounds, document->Whole()) : Rect{};
    if (is_empty_rect(area))
        return;
    const BusyCursor busy;
    DocumentChange change(*document);
    VanishingSelection before(*document);
    begin_selection_load(*document, operation);
    layer_to_selection(*document, *covering, operation);
    if (operation == SelectionMode::Replace && is_opaque_in(*covering, area)) {
        document->selection_is_rect = true;
        document->op_rect = area;
    }
    record_load_selection_from_layer(operation);
    end_selection_load(change, *document, before);
}

void load_layer_mask_as_selection(canvas& document)
{
    if (document.current_layer && document.current_layer->layer_mask)
        load_selection_from_channel(&document, find_channel_item(document, ChannelKind::LayerMask, 1),
                                    SelectionMode::Replace);
}

mask_channel* save_selection_to_new_channel(canvas* document)
{
    mask_channel* const made = new_mask_channel(document, document, {});
    if (!made)
        return nullptr;
    new_channel_item(document, nullptr, ChannelKind::DocumentChannel, made->name, made);
    mask_to_channel(*document, *made, document->Whole(), SelectionMode::Replace);
    return made;
}

void save_selection_to_channel(channel_item* item, const TNxStringUTF8& name, canvas* document, SelectionMode operation)
{
    if (!document || document != current_document() || (item && refuse_locked_channel(*document, *item)))
        return;
    const BusyCursor busy;
    const bool is_new = !item;
    DocumentChange change(*document);
    if (is_new)
        item = add_alpha_channel(*document, name, save_opcode);
    if (!item || item->kind < ChannelKind::DocumentChannel)
        return;
    const MaskValues values(*document, item);
    if (!is_new)
        prepare_undo_of_mask(*document, *item, values.Place(), save_opcode);
    if (item->kind == ChannelKind::LayerMask)
        selection_to_layer_mask(*document, static_cast<layer_mask_channel&>(*item->channel), operation);
    else if (item->kind == ChannelKind::LayerChannel)
        mask_to_channel(static_cast<picture&>(*item->layer), *item->channel,
                        Rect{0, 0, to_short(rect_height(values.Place())), to_short(rect_width(values.Place()))},
                        operation);
    else
        mask_to_channel(*document, *item->channel, document->Whole(), operation);
    record_save_selection(*item, is_new, operation, is_new ? name.GetUTF8() : std::string());
    forget_thumbnails(item->channel);
    change.Finish();
}
