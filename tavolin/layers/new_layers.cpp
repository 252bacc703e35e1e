#include "tavolin/layers/new_layers.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/recorded_group.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr uint16_t create_opcode = 288;

// String list 1
enum LayerNameText : int16_t { kImageLayerName = 239, kLiquidInkLayerName = 624, kWaterColorLayerName = 631 };

// Where a new layer stands above the current one, which has to be able to take neighbours.
LayerPlace place_above_current(canvas& document)
{
    cruiser* const current = document.current_layer;
    if (!current)
        return top_of(document);
    if (cruiser& place = place_outside_locks(*current); &place != current)
        return right_above(place);
    layer* const holder = current->type == CruiserType::Image ? floats_on(*current) : nullptr;
    return right_above(holder ? *holder : *current);
}

void record_create_floater(const Rect& area, bool water_color)
{
    record_script_header({create_opcode, uint16_t(water_color), 16});
    record_script_short(area.left);
    record_script_short(area.top);
    record_script_short(int16_t(rect_width(area)));
    record_script_short(int16_t(rect_height(area)));
}

// Played again, layers come on top of all others: what `record` tells is followed by the way from there.
template <class Record>
void put_new_layer(canvas& document, cruiser& made, bool above_current, uint16_t opcode, const Record& record)
{
    if (is_script_playing() && (made.type == CruiserType::WaterColor || made.type == CruiserType::LiquidInk))
        leave_to_frame(document, made); // recordings make it for a stroke
    const LayerPlace top = top_of(document), place = above_current ? place_above_current(document) : top;
    put_layer(made, top);
    if (place.below == top.below)
        return record();
    const RecordedAsOneStep one_step{int16_t(opcode)};
    record();
    record_floater_move_layers(document, made, static_cast<cruiser*>(place.below));
    put_layer(made, place);
    update_group_bounds(*made.holder);
}

// --- Script commands: "create_floater" and "create_water_color"

bool parse_create(const ScriptCall& call)
{
    int16_t x = 0, y = 0, width = 0, height = 0;
    if (!call.text->ReadShort("x", x, -32767, 32767) || !call.text->ReadShort("y", y, -32767, 32767) ||
        !call.text->ReadShort("width", width, 1, 32767) || !call.text->ReadShort("height", height, 1, 32767) ||
        !call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {create_opcode, call.first_mark, 16});
    for (const int16_t value : {x, y, width, height})
        session_put_short(*call.session, value);
    return true;
}

bool read_create(const ScriptCall& call, int16_t (&values)[4])
{
    return std::ranges::all_of(values, [&](int16_t& value) { return session_get_short(*call.session, value); });
}

bool script_create_floater(const ScriptCall& call)
{
    const bool water_color = call.header.word2 & 1;
    int16_t values[4] = {};
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("create_water_color", script_create_floater, true);
        register_script_keyword_unique("create_floater", script_create_floater, false);
        register_script_opcode(create_opcode, script_create_floater, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_create(call);
    case ScriptMode::PrintText:
        return read_create(call, values) &&
               script_print_line(std::string(water_color ? "create_water_color" : "create_floater") + " x " +
                                 std::to_string(values[0]) + " y " + std::to_string(values[1]) + " width " +
                                 std::to_string(values[2]) + " height " + std::to_string(values[3]));
    case ScriptMode::PlayBack:
        if (!read_create(call, values))
            return false;
        new_layer_command(water_color);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {script_create_floater};

} // namespace

void record_clear_layer(const Rect& area)
{
    record_create_floater(area, false);
}

layer* new_stand_in(canvas* document, const Rect& area)
{
    layer* const made = new_layer_for_rect(document, area, clear_pixel);
    if (made) {
        made->auto_method = made->masking_on = true;
        made->opacity = 0xFFFF; // what is painted there is seen
    }
    return made;
}

layer* new_layer_in_rect(canvas* document, const Rect& area, const NewLayerOptions& options)
{
    layer* const made =
        options.water_color ? new_water_color_layer(document, &area) : new_layer_for_rect(document, area, options.fill);
    if (!made)
        return nullptr;
    made->auto_method = made->masking_on = true;
    made->opacity = 0xFFFF;
    set_default_layer_name(made, document);
    if (options.with_undo) {
        add_new_object(document, made, create_opcode, options.above_current,
                       [&] { record_create_floater(area, options.water_color); });
    } else {
        const ScriptRecordingPause unrecorded;
        made->depth = 1;
        put_new_layer(*document, *made, options.above_current, create_opcode, [] {});
        if (options.select)
            select_layer(document, made);
        note_layer_changed(document, made);
    }
    return made;
}

void add_new_layer(canvas* document, layer* made, uint16_t opcode, bool above_current)
{
    made->auto_method = made->masking_on = true;
    set_default_layer_name(made, document);
    add_new_object(document, made, opcode, above_current, [opcode] { record_script_opcode(opcode); });
}

void add_new_object(canvas* document, cruiser* made, uint16_t opcode, bool above_current,
                    const std::function<void()>& record)
{
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(opcode), document);
    made->depth = 1;
    put_new_layer(*document, *made, above_current, opcode, record);
    undo_entry_add_object(made);
    select_layer(document, made);
    note_layer_changed(document, made);
    change.IsDrawn();
    change.Finish();
}

void add_object_below(canvas* document, cruiser* made, cruiser& above, uint16_t opcode,
                      const std::function<void()>& record)
{
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(opcode), document);
    made->depth = above.depth;
    put_layer(*made, place_of(above));
    record();
    undo_entry_add_object(made);
    note_layer_changed(document, made);
    change.IsDrawn();
    change.Finish();
}

layer* new_layer_command(bool water_color, bool above_current, uint32_t fill)
{
    canvas* const document = current_document();
    if (!document)
        return nullptr;
    bool is_rect = false;
    const bool has_rect = picture_has_selection(document, &is_rect) && is_rect && !is_empty_rect(document->op_rect);
    const Rect area = has_rect ? document->op_rect : document->Whole();
    layer* const made = new_layer_in_rect(document, area, {water_color, above_current, fill});
    if (!made)
        show_alert_message(message_no_new_layer);
    return made;
}

TNxStringUTF8 make_numbered_layer_name(picture* holder, const TNxStringUTF8& name_template)
{
    const std::wstring pattern = name_template.GetWide();
    const size_t place = pattern.find(L"%d");
    if (place == std::wstring::npos)
        return name_template;
    const std::wstring prefix = pattern.substr(0, place), suffix = pattern.substr(place + 2);
    int32_t greatest = 0;
    const auto look_at = [&](const cruiser& item) {
        const std::wstring name = item.name.GetWide();
        if (name.size() < prefix.size() + suffix.size() || !name.starts_with(prefix) || !name.ends_with(suffix))
            return;
        const std::wstring between = name.substr(prefix.size(), name.size() - prefix.size() - suffix.size());
        greatest = std::max(greatest, TNxStringUTF8(between).ToInt32());
    };
    if (holder)
        for_each_layer_and_group_in(*holder, look_at);
    return prefix + std::to_wstring(greatest + 1) + suffix;
}

void set_default_layer_name(cruiser* object, canvas* document)
{
    if (!object || !document)
        return;
    int16_t text = 0;
    switch (object->type) {
    case CruiserType::Image:
        text = kImageLayerName;
        break;
    case CruiserType::WaterColor:
        text = kWaterColorLayerName;
        break;
    case CruiserType::LiquidInk:
        text = kLiquidInkLayerName;
        break;
    default:
        return;
    }
    std::wstring name_template;
    get_ind_string_w(name_template, 1, text);
    object->name = make_numbered_layer_name(document, name_template);
}
