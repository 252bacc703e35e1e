#include "tavolin/layers/layer_rows.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>
#include <iterator>

namespace
{

constexpr int16_t move_opcode = 150;

bool shows_members(const cruiser& item)
{
    return is_container(item) && (item.type == CruiserType::Image || item.open);
}

void append_rows(cruiser_group& holder, int depth, std::vector<LayerRow>& rows)
{
    for (ListLink* link = holder.members.prev; link != &holder.members; link = link->prev) {
        auto& item = *static_cast<cruiser*>(link);
        if (item.type == CruiserType::Image && static_cast<const layer&>(item).unlisted)
            continue;
        item.depth = int16_t(depth);
        rows.push_back({&item, depth});
        if (shows_members(item))
            append_rows(static_cast<cruiser_group&>(item), depth + 1, rows);
    }
}

} // namespace

std::vector<LayerRow> listed_layers(canvas& document)
{
    std::vector<LayerRow> rows;
    append_rows(document, 1, rows);
    return rows;
}

std::vector<cruiser*> selected_layer_rows(canvas& document)
{
    std::vector<cruiser*> rows;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (rows.empty() || !holds(*rows.back(), object))
                rows.push_back(&object);
        },
        false);
    return rows;
}

std::vector<cruiser*> uppermost_selected(const cruiser_group& holder)
{
    std::vector<cruiser*> found;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (member.selected)
            found.push_back(&member);
        else if (is_container(member))
            std::ranges::copy(uppermost_selected(static_cast<const cruiser_group&>(member)), std::back_inserter(found));
    }
    return found;
}

int listed_row_index(canvas& document, const cruiser* item)
{
    const std::vector<LayerRow> rows = listed_layers(document);
    const auto shown = std::ranges::find(rows, item, &LayerRow::item);
    if (shown != rows.end())
        return int(shown - rows.begin());
    const auto around = std::ranges::find_if(rows.rbegin(), rows.rend(),
                                             [item](const LayerRow& row) { return item && holds(*row.item, *item); });
    return int(rows.rend() - around) - 1;
}

cruiser& listed_item(canvas& document, cruiser& item)
{
    const int row = listed_row_index(document, &item);
    return row < 0 ? item : *listed_layers(document)[size_t(row)].item;
}

bool move_layer_above(canvas& document, cruiser& moved, cruiser* below)
{
    cruiser_group* const from = moved.holder;
    cruiser_group* const to = below ? below->holder : &document;
    const LayerPlace place = below ? right_above(*below) : bottom_of(document);
    const bool into_itself = below == &moved || (below && holds(moved, *below));
    const bool onto_a_layer = to && to != from && to != &document && to->type == CruiserType::Image;
    if (!from || !to || into_itself || onto_a_layer || moved.prev == place.below ||
        !can_hold_levels(*to, container_levels(moved)) || refuse_locked_layer(&moved) ||
        (below && &place_outside_locks(*below) != below && refuse_locked_layer(below)))
        return false;
    DocumentChange change(document);
    record_floater_move_layers(document, moved, below);
    prepare_undo_kind(&document, UndoKind::LayerOrder, move_opcode, false);
    undo_entry_add_layer_move(&moved);
    put_layer(moved, place);
    for (cruiser_group* group : {from, to})
        if (group != &document)
            update_group_bounds(*group);
    update_plugin_layers_rect(&document, &moved, nullptr, true, true);
    change.IsDrawn();
    change.Finish();
    return true;
}
