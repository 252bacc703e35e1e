#include "tavolin/selection/selection_floating.h"

#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/erasing.h"
#include "tavolin/selection/lifting.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr uint16_t float_opcode = 31;
constexpr int16_t interface_texts = 400, floater_name = 115;

LiftedArea area_to_float(const canvas& document, const picture& source, bool rectangular)
{
    LiftedArea floated;
    floated.masked = !(rectangular && !document.path_mode);
    floated.area = common_rect(floated.masked ? document.mask_bounds : document.op_rect,
                               moved_rect(source.Whole(), source.origin_h, source.origin_v));
    return floated;
}

// The floater, in no list yet.
layer* lift(canvas& document, picture& source, const LiftedArea& floated)
{
    layer* const floater = lift_selected(document, source, floated);
    if (!floater)
        return nullptr;
    if (&source == &document) {
        floater->depth_method = database_ref_is_valid(floater->depth_plane);
        set_default_layer_name(floater, &document);
        return floater;
    }
    const auto& from = static_cast<const layer&>(source);
    floater->opacity = from.opacity;
    floater->composite_method = from.composite_method;
    floater->depth_method = from.depth_method;
    std::wstring name;
    get_ind_string_w(name, interface_texts, floater_name);
    floater->name = name;
    return floater;
}

void prepare_step(canvas& document, picture& source, const Rect& area, bool keep_source)
{
    const auto name = int16_t(float_opcode);
    if (keep_source)
        prepare_undo_kind(&document, UndoKind::LayerAdded, name, false);
    else if (&source == &document)
        prepare_undo_rect(&document, area, name);
    else {
        prepare_undo_layer(&document, &source, false, name);
        undo_entry_alias_rect(area);
    }
    if (undo_stack_entry* const step = open_undo_step())
        step->other_layers.emplace(document);
}

// Above the picture that it was lifted from, which loses those pixels unless it keeps them.
void place_floater(canvas& document, picture& source, const LiftedArea& floated, OwnedCruiser<layer> made,
                   const FloatOptions& options)
{
    const Rect lifted = moved_rect(floated.area, -source.origin_h, -source.origin_v);
    prepare_step(document, source, lifted, options.keep_source);
    layer* const floater = made.release();
    if (&source != &document) { // the frames of a movie have it already
        floater->number = source.number;
        floater->belongs_to_frame = source.belongs_to_frame;
    } else if (options.switch_tool) {
        leave_to_frame(document, *floater);
    }
    undo_entry_save_selection(&document);
    if (!options.keep_source) {
        const uint32_t left_behind = &source == &document ? document.paper_color & 0xFFFFFF : clear_pixel;
        erase_selected_area(document, source, lifted, left_behind,
                            floated.masked ? ErasedPart::Selected : ErasedPart::WholeRectangle);
        forget_thumbnails(&source);
    }
    // The simplified edition lists layers only, not what floats on them.
    put_layer(*floater, top_of(feature_enabled("Drafton-UI") ? document : source));
    undo_entry_add_object(floater);
    if (floated.masked)
        set_frisket_draw_mode(document, 0);
    select_layer(&document, floater);
    if (&source != &document)
        include_layer_content(static_cast<layer&>(source));
}

void record_float(const canvas& document, const FloatOptions& options)
{
    const uint8_t choices[2] = {options.rectangular, options.keep_source};
    record_script_header({float_opcode, 0, 18});
    record_script_bytes(choices, sizeof choices, ScriptValueType::Bytes);
    for (const int16_t side :
         {document.op_rect.top, document.op_rect.left, document.op_rect.bottom, document.op_rect.right})
        record_script_short(side);
}

// --- Script command

struct FloatRecord {
    uint8_t choices[2] = {}; // rectangular, and a copy
    int16_t sides[4] = {};   // top, left, bottom, right
};
constexpr const char* side_names[] = {"top", "left", "bottom", "right"};

bool read_float(const ScriptCall& call, FloatRecord& record)
{
    return session_get_bytes(*call.session, record.choices, sizeof record.choices, ScriptValueType::Bytes) &&
           std::ranges::all_of(record.sides, [&](int16_t& side) { return session_get_short(*call.session, side); });
}

bool parse_float(const ScriptCall& call)
{
    FloatRecord record;
    for (int i = 0; i < 4; ++i)
        if (!call.text->ReadShort(side_names[i], record.sides[i], -32767, 32767))
            return false;
    record.choices[0] = call.text->MatchKeyword("rectangular");
    record.choices[1] = call.text->MatchKeyword("option");
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {float_opcode, 0, 18});
    session_put_bytes(*call.session, record.choices, sizeof record.choices, ScriptValueType::Bytes);
    for (const int16_t side : record.sides)
        session_put_short(*call.session, side);
    return true;
}

bool print_float(const FloatRecord& record)
{
    std::string line = "float_selection";
    for (int i = 0; i < 4; ++i)
        line += std::string(" ") + side_names[i] + " " + std::to_string(record.sides[i]);
    return script_print_line(line + (record.choices[0] ? " rectangular" : "") + (record.choices[1] ? " option" : ""));
}

void play_float(const FloatRecord& record, const RectMapping& mapping)
{
    canvas* const document = current_document();
    Rect area = {record.sides[0], record.sides[1], record.sides[2], record.sides[3]};
    rect_mapping_map_rect(mapping, area);
    if (!picture_has_selection(document)) {
        if (list_is_empty(&document->friskets)) {
            document->op_rect = area;
            document->selection_is_rect = true;
            document->path_mode = false;
        }
        document->selection_active = true;
    }
    cruiser* const current = document->current_layer;
    picture* const source = current && current->type == CruiserType::Image ? static_cast<picture*>(current) : document;
    if (float_selection_to_layer(document, source,
                                 {.rectangular = document->selection_is_rect, .keep_source = record.choices[1] != 0}))
        clear_selection(document);
}

bool float_command(const ScriptCall& call)
{
    FloatRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("float_selection", float_command);
        register_script_opcode(float_opcode, float_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_float(call);
    case ScriptMode::PrintText:
        return read_float(call, record) && print_float(record);
    case ScriptMode::PlayBack:
        if (!read_float(call, record))
            return false;
        play_float(record, playback_mapping(call));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {float_command};

} // namespace

bool float_selection_to_layer(canvas* document, picture* source, const FloatOptions& options)
{
    if (!picture_has_selection(document) || refuse_locked_layer(source))
        return false;
    if (source == document->current_layer) {
        if (!commit_before_erasing(*document))
            return false;
        source = static_cast<picture*>(document->current_layer);
    }
    const BusyCursor busy;
    DocumentChange change(*document);
    {
        const ScriptRecordingPause pause;
        if (source != document) {
            auto* const held = list_is_empty(&source->members) ? source : static_cast<cruiser*>(source->members.prev);
            if (drop_layer(document, held, false))
                source = static_cast<picture*>(document->current_layer);
        }
        const LiftedArea floated = area_to_float(*document, *source, options.rectangular);
        if (is_empty_rect(floated.area))
            return false;
        if (floated.masked && options.switch_tool)
            ensure_selection_tool();
        OwnedCruiser<layer> made(lift(*document, *source, floated));
        if (!made) {
            show_alert_message(message_nothing_changed);
            return false;
        }
        place_floater(*document, *source, floated, std::move(made), options);
    }
    change.IsDrawn();
    change.Finish();
    record_float(*document, options);
    return true;
}
