#include "tavolin/io/movies/layers_in_frame.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/scripts/script_commands.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{

// Another number for another look, or place.
uint64_t look_of(canvas& document, const cruiser& item)
{
    constexpr uint64_t factor = 0x100000001B3;
    uint64_t look = 0xCBF29CE484222325;
    std::vector<uint32_t> row(size_t(document.width));
    for (int v = 0; v < document.height; ++v) {
        std::ranges::fill(row, clear_pixel);
        composite_item_row(&document, item, v, 0, document.width, row.data(), {.keep_transparency = true});
        for (const uint32_t pixel : row)
            look = (look ^ pixel) * factor;
    }
    return look;
}

// Parts of one layer have the same number.
std::map<uint64_t, uint64_t> looks_of_layers(canvas& document, uint64_t above)
{
    std::map<uint64_t, uint64_t> looks;
    for_each_layer_in(document, [&](const cruiser& item) {
        if (!item.IsHidden() && item.number > above)
            looks[item.number] += look_of(document, item);
    });
    return looks;
}

// Whether these are hidden while this frame is shown, or groups that hold such.
bool hides_any_of(const movie& shown, const ChosenLayers& chosen)
{
    bool any = false;
    for_each_layer_in(*shown.document, [&](const cruiser& item) {
        if (!shown.hidden_layers.contains(item.number))
            return;
        for (const cruiser* around = &item; around; around = group_around(*around))
            any =
                any || around == chosen.current || std::ranges::find(chosen.selected, around) != chosen.selected.end();
    });
    return any;
}

void copy_pixels(const picture& from, const picture& to)
{
    std::vector<uint32_t> row(size_t(from.width));
    for (int v = 0; v < from.height; ++v) {
        from.pixels->pb_get(v, 0, from.width, row.data());
        to.pixels->pb_put(v, 0, from.width, row.data());
    }
}

bool looks_as_stored(canvas& document, const FrameStack& frames)
{
    std::vector<uint32_t> shown(size_t(document.width)), stored = shown;
    reset_impasto_row_cache();
    for (int v = 0; v < document.height; ++v) {
        read_shown_row(document, v, shown);
        frames.GetRow(v, stored.data());
        if (shown != stored)
            return false;
    }
    return true;
}

void choose_in_frame(canvas& document, const ChosenLayers& chosen)
{
    const ScriptRecordingPause pause;
    chosen.Choose(document);
    mark_document_modified(&document, false);
}

} // namespace

void LayersInFrame::Add(canvas& document, uint64_t above)
{
    for (const auto& [number, look] : looks_of_layers(document, above))
        looks[number] = look;
}

void hide_layers_changed_since(movie& shown)
{
    canvas& document = *shown.document;
    for_each_layer_in(document, [&](cruiser& item) {
        if (shown.hidden_layers.contains(item.number))
            item.flags &= ~cruiser_flag::hidden;
    });
    shown.hidden_layers.clear();
    const std::map<uint64_t, uint64_t>& stored = shown.layers_in_pixels.looks;
    if (stored.empty() || list_is_empty(&document.members))
        return;
    const std::map<uint64_t, uint64_t> now = looks_of_layers(document, 0);
    for_each_layer_in(document, [&](cruiser& item) {
        const auto before = stored.find(item.number);
        if (item.IsHidden() || before == stored.end() || before->second == now.at(item.number))
            return;
        item.flags |= cruiser_flag::hidden;
        shown.hidden_layers.insert(item.number);
    });
    const ChosenLayers chosen(document);
    if (!hides_any_of(shown, chosen))
        return;
    shown.chosen_elsewhere = chosen;
    choose_in_frame(document, {});
}

void choose_layers_again(movie& shown)
{
    if (shown.document->current_layer)
        shown.chosen_elsewhere = {};
    if (shown.chosen_elsewhere.current && !hides_any_of(shown, shown.chosen_elsewhere))
        choose_in_frame(*shown.document, std::exchange(shown.chosen_elsewhere, {}));
}

void keep_canvas_below_layers(movie& left)
{
    if (left.loaded_frame != left.last_worked_on)
        return;
    canvas& document = *left.document;
    bool any = false, holds_one = false;
    for_each_layer_in(document, [&](const cruiser& item) {
        any = any || !item.IsHidden();
        holds_one = holds_one || (!item.IsHidden() && left.layers_in_pixels.looks.contains(item.number));
    });
    if (!any || holds_one)
        return;
    if (!left.canvas_below)
        left.canvas_below.reset(new_layer(document.height, document.width, document.paper_color));
    if (!left.canvas_below)
        return;
    copy_pixels(document, *left.canvas_below);
    left.frame_of_canvas_below = left.loaded_frame;
}

void lift_layers_off_frame(movie& shown)
{
    canvas& document = *shown.document;
    if (!shown.canvas_below || shown.frame_of_canvas_below != shown.loaded_frame || list_is_empty(&document.members))
        return;
    const OwnedCruiser<layer> stored(new_layer(document.height, document.width, document.paper_color));
    if (!stored)
        return;
    copy_pixels(document, *stored);
    copy_pixels(*shown.canvas_below, document);
    if (looks_as_stored(document, *shown.frames))
        shown.layers_in_pixels = {};
    else
        copy_pixels(*stored, document);
}
