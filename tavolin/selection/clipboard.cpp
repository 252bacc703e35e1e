#include "tavolin/selection/clipboard.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/renderer/impasto.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/text/text_clipboard.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <utility>

namespace
{

// --- Script commands

template <auto command>
void perform()
{
    command();
}

constexpr BareScriptCommand cut_record = {"cut", 37, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer};
constexpr BareScriptCommand copy_record = {"copy", 38, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer};
constexpr BareScriptCommand copy_merged_record = {"copy_merged", 343, ScriptNeeds::Picture};
constexpr BareScriptCommand new_picture_record = {"paste_into_new_picture", 40, ScriptNeeds::Clipboard};

bool cut_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(cut_record.opcode, ScriptAttributes::FillsClipboard);
    return run_bare_script_command(call, cut_record, cut_command, perform<cut_selection>);
}

bool copy_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(copy_record.opcode, ScriptAttributes::FillsClipboard);
    return run_bare_script_command(call, copy_record, copy_command, perform<copy_selection>);
}

bool copy_merged_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(copy_merged_record.opcode, ScriptAttributes::FillsClipboard);
    return run_bare_script_command(call, copy_merged_record, copy_merged_command, perform<copy_merged>);
}

bool paste_into_new_picture_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::PlayBack && call.node->copy_is_missing)
        return true; // what was done to the new one is left out
    const bool done = run_bare_script_command(call, new_picture_record, paste_into_new_picture_command,
                                              perform<paste_into_new_picture>);
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(new_picture_record.opcode, ScriptAttributes::SwitchesPicture);
    return done;
}

constexpr uint16_t paste_opcode = 39;
constexpr int32_t bare_length = 8, placed_length = 12, full_length = 16;
constexpr int16_t farthest = 32000;

// The size of what was pasted is told since it may not be there to be pasted; older scripts don't tell it.
struct PasteRecord {
    Point corner = {};
    int16_t height = 0, width = 0;
    int32_t length = bare_length;
};

void put_paste(ScriptSession& session, const PasteRecord& record)
{
    session_put_header(session, {paste_opcode, 0, record.length});
    const int16_t values[] = {record.corner.h, record.corner.v, record.height, record.width};
    for (int i = 0; i < (record.length - bare_length) / 2; ++i)
        session_put_short(session, values[i]);
}

bool get_paste(const ScriptCall& call, PasteRecord& record)
{
    ScriptSession& session = *call.session;
    record.length = call.header.length >= full_length     ? full_length
                    : call.header.length >= placed_length ? placed_length
                                                          : bare_length;
    return (record.length < placed_length ||
            (session_get_short(session, record.corner.h) && session_get_short(session, record.corner.v))) &&
           (record.length < full_length ||
            (session_get_short(session, record.height) && session_get_short(session, record.width)));
}

bool parse_paste(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    PasteRecord record;
    if (text.MatchKeyword("left")) {
        record.length = placed_length;
        if (!text.ReadShort("", record.corner.h, -farthest, farthest) ||
            !text.ReadShort("top", record.corner.v, -farthest, farthest))
            return false;
    }
    if (record.length == placed_length && text.MatchKeyword("height")) {
        record.length = full_length;
        if (!text.ReadShort("", record.height, 1, farthest) || !text.ReadShort("width", record.width, 1, farthest))
            return false;
    }
    if (!text.ExpectEnd())
        return false;
    put_paste(*call.session, record);
    return true;
}

bool print_paste(const PasteRecord& record)
{
    std::string line = "paste";
    if (record.length >= placed_length)
        line += " left " + std::to_string(record.corner.h) + " top " + std::to_string(record.corner.v);
    if (record.length >= full_length)
        line += " height " + std::to_string(record.height) + " width " + std::to_string(record.width);
    return script_print_line(line);
}

void play_paste(PasteRecord record, const ScriptCall& call)
{
    const ScriptPlaybackNode* const node = call.node;
    if (record.length >= placed_length)
        rect_mapping_map_corner(playback_mapping(call), record.corner);
    if (!clipboard_can_be_pasted() || (node && node->copy_is_missing && !text_is_edited()))
        paste_nothing(record.corner, record.height, record.width);
    else if (record.length >= placed_length)
        paste_at(record.corner.h, record.corner.v);
    else
        paste_clipboard();
}

bool paste_command(const ScriptCall& call)
{
    PasteRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("paste", paste_command);
        register_script_opcode(paste_opcode, paste_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_paste(call);
    case ScriptMode::PrintText:
        return get_paste(call, record) && print_paste(record);
    case ScriptMode::PlayBack:
        if (!get_paste(call, record))
            return false;
        play_paste(record, call);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- What the painter has copied is there again after a recording that copies, too

struct Clipboards {
    std::unique_ptr<clipboard_contents> present = std::make_unique<clipboard_contents>();
    std::unique_ptr<clipboard_contents> painters; // set aside
    int playing = 0;                              // what else comes back may be played meanwhile
};

Clipboards& clipboards()
{
    static Clipboards all;
    return all;
}

void script_has_ended(bool was_recording)
{
    Clipboards& all = clipboards();
    if (--all.playing > 0 || !all.painters)
        return;
    if (was_recording)
        std::swap(all.painters, all.present);
    else
        clipboard_was_filled();
    all.painters.reset();
}

const PlaybackWatcher watcher([](PlaybackMode) { ++clipboards().playing; }, script_has_ended);

const ScriptCommands commands = {cut_command, copy_command, copy_merged_command, paste_command,
                                 paste_into_new_picture_command};

} // namespace

void record_paste(Point corner, int height, int width)
{
    record_with([&](ScriptSession& session) {
        put_paste(session, {corner, int16_t(height), int16_t(width), full_length});
    });
}

void clipboard_contents::Clear()
{
    release_cruiser(std::exchange(item, nullptr));
    source_document = nullptr;
    source_area = {};
    color_settings.reset();
    impasto_map.reset();
    if (!list_is_empty(&paths))
        frisket_list_dispose(paths);
    selection_is_mask = false;
}

void clipboard_contents::Take(cruiser* copied, canvas* source)
{
    static uint32_t newest = 0;
    Clear();
    serial = ++newest;
    item = copied;
    source_document = source;
    if (!source)
        return;
    source_area = source->Whole();
    if (source->color_document) {
        color_settings = std::make_shared<CMDocument>();
        color_settings->CopySettingsFrom(*source->color_document);
    }
    const layer* const painted = as_painted_layer(item);
    if (painted && database_ref_is_valid(painted->depth_plane) && source->impasto_display && source->impasto_map)
        impasto_map = std::make_shared<CEmap>(*source->impasto_map);
}

OwnedCruiser<layer> unmasked_copy(layer& copied)
{
    constexpr uint16_t opaque = 0xFFFF;
    const layer_mask_channel* const mask = copied.layer_mask;
    const bool is_masked = mask && mask->mask_enabled;
    const bool weakens_wet_paint = copied.opacity != opaque && has_wet_paint(copied);
    if (!is_masked && !weakens_wet_paint)
        return shared_picture(copied);
    OwnedCruiser<layer> shown(static_cast<layer*>(copy_layer_to_new_layer(&copied)));
    if (!shown)
        return nullptr;
    const UndoRecordingPause no_step;
    dry_within_step(*shown);
    if (!is_masked)
        return shown;
    if (!shown->layer_mask) // no picture is open
        shown->layer_mask = duplicate_layer_mask(*mask);
    if (!shown->layer_mask)
        return nullptr;
    apply_layer_mask_pixels(shown.get());
    free_layer_mask(shown.get());
    return shown;
}

void read_on_paper(layer& shown, int row, uint32_t paper, std::vector<uint32_t>& pixels)
{
    const int v = shown.bounds.top - shown.origin_v + row, h = shown.bounds.left - shown.origin_h;
    read_layer_row(&shown, v, h, int(pixels.size()), pixels.data());
    lay_on_paper(shown, row, paper, pixels);
}

void lay_on_paper(layer& shown, int row, uint32_t paper, std::vector<uint32_t>& pixels)
{
    const std::vector<uint32_t> own = pixels;
    std::ranges::fill(pixels, paper & 0xFFFFFF);
    const bool weighed = std::exchange(shown.path_mode, false);
    const PaintCombiner combiner = layer_float_combine_setup(&shown, false);
    shown.path_mode = weighed;
    combiner.Lay(pixels.data(), own.data(), int(own.size()), {int16_t(row), 0});
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = (pixels[i] & 0xFFFFFF) | (own[i] & 0xFF000000);
}

clipboard_contents& get_clipboard_contents()
{
    return *clipboards().present;
}

void empty_clipboard()
{
    Clipboards& all = clipboards();
    if (is_script_playing() && !all.painters)
        all.painters = std::exchange(all.present, std::make_unique<clipboard_contents>());
    else if (!is_script_playing())
        all.painters.reset(); // the script pauses
    all.present->Clear();
}

void forget_copied_document(const canvas* closed)
{
    for (const auto& clipboard : {clipboards().present.get(), clipboards().painters.get()}) {
        if (!clipboard || clipboard->source_document != closed)
            continue;
        clipboard->source_document = nullptr;
        if (clipboard->item)
            give_texts_to(nullptr, *clipboard->item);
    }
}

bool clipboard_can_be_pasted()
{
    return text_is_edited() ? scrap_has_text() : get_clipboard_contents().item != nullptr;
}

void update_edit_command_states()
{
    const bool can_copy = query_ui_condition(kHasSelectionOrLayer) == 1 && query_ui_condition(kSeveralLayers) != 1;
    DataBinding::set_source_value("enable-copy", can_copy);
    DataBinding::set_source_value("enable-cut", can_copy && query_ui_condition(kOneImageLayerUnselected) != 1);
    DataBinding::set_source_value("enable-paste", query_ui_condition(kDocumentOpen) == 1 && clipboard_can_be_pasted());
}
