#include "tavolin/transforms/alignment.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/shapes/outline_state.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

constexpr SettingsCommand record = {"align", 172};

std::vector<ScriptSetting> settings_of(int16_t& horizontal, int16_t& vertical)
{
    return {short_setting("h_just", horizontal, {0, 3}), short_setting("v_just", vertical, {0, 3})};
}

// --- Where layers are, in 16.16 pixels

bool moves_between_pixels(const cruiser& item)
{
    return item.type == CruiserType::Shape && !item.layer_mask;
}

TNxRect extent_of(const canvas& document, cruiser& item)
{
    if (moves_between_pixels(item))
        return static_cast<const shape&>(item).extent;
    const Rect bounds = painted_bounds(document, item);
    return {bounds.left * 65536, bounds.top * 65536, bounds.right * 65536, bounds.bottom * 65536};
}

// Whole pixels.
TNxRect extent_of_all(const canvas& document, const std::vector<cruiser*>& items)
{
    constexpr int32_t fraction = 0xFFFF;
    TNxRect all = extent_of(document, *items.front());
    for (cruiser* const item : items) {
        const TNxRect extent = extent_of(document, *item);
        all = {std::min(all.left, extent.left), std::min(all.top, extent.top), std::max(all.right, extent.right),
               std::max(all.bottom, extent.bottom)};
    }
    return {all.left & ~fraction, all.top & ~fraction, (all.right + fraction) & ~fraction,
            (all.bottom + fraction) & ~fraction};
}

Fixed distance(AlignTo to, int32_t start, int32_t end, int32_t own_start, int32_t own_end)
{
    switch (to) {
    case AlignTo::Start:
        return start - own_start;
    case AlignTo::Middle:
        return Fixed((int64_t(start) + end - own_start - own_end) / 2);
    case AlignTo::End:
        return end - own_end;
    default:
        return 0;
    }
}

void move_layer(canvas& document, cruiser& item, Fixed dh, Fixed dv)
{
    note_layer_changed(&document, &item);
    if (moves_between_pixels(item)) {
        auto& moved = static_cast<shape&>(item);
        undo_entry_save_shape_outline(moved);
        shape_offset(moved, dh, dv);
        refresh_shape(moved);
    } else {
        const auto h = int16_t(dh / 65536), v = int16_t(dv / 65536);
        offset_layer(&document, &item, h, v);
        undo_entry_add_layer_offset(&item, h, v);
    }
    if (cruiser_group* const parent = group_around(item)) {
        update_group_bounds(*parent);
        undo_entry_add_group_refresh(parent);
    }
    note_layer_changed(&document, &item);
}

bool align_script(const ScriptCall& call)
{
    int16_t horizontal = 0, vertical = 0;
    return run_settings_command(call, record, align_script, settings_of(horizontal, vertical),
                                [&] { align_selected_layers(AlignTo(horizontal), AlignTo(vertical)); });
}

const ScriptCommands commands = {align_script};

// --- The dialog

// Three layers, as they would stand.
void draw_example(Graphics& graphics, const Rect& place, AlignTo horizontal, AlignTo vertical)
{
    struct Layer {
        int left, top, width, height; // in parts of the picture
        uint32_t colour;
    };
    constexpr int parts = 24, margin = 2;
    constexpr Layer layers[] = {{2, 3, 15, 5, 0xFF4A7EBB}, {6, 10, 5, 12, 0xFFD9843B}, {13, 14, 9, 4, 0xFF6AA84F}};
    const float unit = float(std::min(rect_width(place), rect_height(place))) / parts;
    const RECT whole = {place.left, place.top, place.right, place.bottom};
    graphics.FillRect(whole, 0xFFFFFFFF);
    graphics.FrameRect(whole, theme::border);
    for (const auto& [left, top, width, height, colour] : layers) {
        const auto at = [&](AlignTo to, int start, int size) {
            return float(start) +
                   float(distance(to, 2 * margin, 2 * (parts - margin), 2 * start, 2 * (start + size))) / 2;
        };
        const float x = place.left + unit * at(horizontal, left, width),
                    y = place.top + unit * at(vertical, top, height);
        const RECT drawn = {int(x), int(y), int(x + unit * float(width)), int(y + unit * float(height))};
        graphics.FillRect(drawn, colour);
    }
}

} // namespace

void align_selected_layers(AlignTo horizontal, AlignTo vertical)
{
    canvas* const document = current_document();
    std::vector<cruiser*> aligned = document ? selected_layer_rows(*document) : std::vector<cruiser*>();
    if (aligned.empty())
        return;
    const TNxRect all = extent_of_all(*document, aligned); // locked ones stay, and the others go to them
    const cruiser* const first = aligned.front();
    std::erase_if(aligned, [](const cruiser* item) { return layer_is_locked(*item); });
    if (aligned.empty()) {
        refuse_locked_layer(first);
        return;
    }
    const auto way_of = [&](cruiser* item) {
        const TNxRect own = extent_of(*document, *item);
        return std::pair(distance(horizontal, all.left, all.right, own.left, own.right),
                         distance(vertical, all.top, all.bottom, own.top, own.bottom));
    };
    if (!is_script_playing() &&
        std::ranges::all_of(aligned, [&](cruiser* item) { return way_of(item) == decltype(way_of(item)){}; })) {
        message_box_by_key("Nothing Changed");
        return;
    }
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(record.opcode), document);
    for (cruiser* const item : aligned) {
        const auto [dh, dv] = way_of(item);
        move_layer(*document, *item, dh, dv);
    }
    change.IsDrawn();
    change.Finish();
    auto h = int16_t(horizontal), v = int16_t(vertical);
    record_settings(record, settings_of(h, v));
}

void align_command()
{
    constexpr int16_t dialog_id = 308;
    constexpr int choices = 4;
    enum Item : int16_t { kHorizontal = 3, kVertical = 7, kExample = 11 };

    static int16_t last_horizontal = 0, last_vertical = int16_t(AlignTo::Nothing);
    int16_t horizontal = last_horizontal, vertical = last_vertical;
    {
        EffectDialog dialog(dialog_id, nullptr, std::nullopt);
        if (!dialog.IsOpen())
            return;
        dialog.AddRadios(kHorizontal, choices, horizontal);
        dialog.AddRadios(kVertical, choices, vertical);
        dialog.AddOwnItem(kExample, {.draw = [&](Graphics& graphics, const Rect& place) {
                              draw_example(graphics, place, AlignTo(horizontal), AlignTo(vertical));
                          }});
        dialog.changed = [&] { dialog.DrawOwnItem(kExample); };
        if (!dialog.RunModal())
            return;
    }
    last_horizontal = horizontal;
    last_vertical = vertical;
    align_selected_layers(AlignTo(horizontal), AlignTo(vertical));
}
