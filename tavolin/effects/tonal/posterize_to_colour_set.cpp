#include "tavolin/effects/tonal/posterize_to_colour_set.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/colour/told_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_writes.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/last_effects.h"

#include <unordered_map>
#include <vector>

namespace
{

constexpr uint32_t clear = 0xFF000000; // pixels of layers from here on have no colour
constexpr BareScriptCommand record = {"posterize_using_color_set", 126, ScriptNeeds::Picture};

// Pictures have few colours beside their pixels.
class NearestColours
{
public:
    uint32_t Of(uint32_t pixel)
    {
        const auto [known, is_new] = m_found.try_emplace(pixel & 0xFFFFFF);
        if (is_new)
            known->second = painted_color_set().squares[size_t(painted_color_set().Nearest(known->first))].rgb;
        return (pixel & 0xFF000000) | known->second;
    }

private:
    std::unordered_map<uint32_t, uint32_t> m_found;
};

enum class Posterized { Stopped, Nothing, Colours };

Posterized posterize_rows(const canvas& document, picture& target, const Rect& area, bool whole_rows)
{
    NearestColours nearest;
    const int width = rect_width(area), height = area.bottom - area.top;
    std::vector<uint32_t> old(size_t(width), 0), row;
    bool has_changed = false;
    for (int v = area.top; v < area.bottom; ++v) {
        target.pixels->pb_get(v, area.left, width, old.data());
        row = old;
        for (uint32_t& pixel : row)
            if (target.is_canvas || pixel < clear)
                pixel = nearest.Of(pixel);
        if (whole_rows)
            target.pixels->pb_put(v, area.left, width, row.data());
        else
            layer_put_row(document, &target, v, area.left, width, row.data(), old.data());
        if (!has_changed) {
            target.pixels->pb_get(v, area.left, width, row.data()); // what is not selected stayed
            has_changed = row != old;
        }
        if (progress_update(float(v + 1 - area.top) / float(height), true))
            return Posterized::Stopped;
    }
    return has_changed ? Posterized::Colours : Posterized::Nothing;
}

bool posterize_command(const ScriptCall& call)
{
    return run_bare_script_command(call, record, posterize_command, posterize_using_color_set);
}

const ScriptCommands commands = {posterize_command};

} // namespace

void posterize_using_color_set()
{
    canvas* const document = current_document();
    if (!document)
        return;
    if (painted_color_set().squares.empty()) {
        message_box_by_key("Color Set Empty");
        return;
    }
    if (cruiser* const layer = document->current_layer;
        layer && (refuse_group(*layer) || refuse_locked_layer(layer) || !confirm_commit_dynamic_layer(layer)))
        return;
    const OperationTarget found = get_operation_target(document);
    picture* target = document;
    if (found.layer_target)
        target = as_painted_layer(document->current_layer);
    const Rect area = document->op_rect_layer;
    if (!target || is_empty_rect(area))
        return;
    DocumentChange change(*document);
    if (found.layer_target)
        prepare_undo_layer_rect(document, &area, int16_t(record.opcode));
    else
        prepare_undo_rect(document, area, int16_t(record.opcode));
    dry_within_step(*target);
    progress_begin(w_to_utf8(StringTable::Instance().Lookup(L"Color Set Palette", L"Posterizing")).c_str());
    const Posterized done = posterize_rows(*document, *target, area, found.rect_only);
    progress_end();
    if (done == Posterized::Stopped)
        return;
    if (done == Posterized::Nothing && !is_script_playing()) {
        message_box_by_key("Nothing Changed");
        return;
    }
    change.Redraw(document->op_rect);
    change.Finish();
    tell_painted_color_set();
    record_script_opcode(record.opcode);
    store_last_effect("MenuTonalControl|Posterize_Color_Set");
    update_last_effect_items(); // they name it
    remind_of_hidden_layer(*target);
}
