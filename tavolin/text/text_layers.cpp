#include "tavolin/text/text_layers.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/text/text_editing.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_scripts.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <iterator>

bool current_text_is_empty(const canvas& document)
{
    const text_cruiser* const layer = current_text_layer(&document);
    return layer && text_is_empty(*layer->text);
}

// What was in hand before the click that began the text, if nothing but the text was changed since.
static std::optional<ChosenLayers> left_for_new_text(const canvas& document, const text_cruiser& text)
{
    using enum TextOpcode;
    constexpr TextOpcode changes[] = {Char, Delete, Parameters, Curve, Cut, Paste, Clear};
    if (document.members.prev != &text) // new ones lie on top
        return std::nullopt;
    for (const auto& entry : document.history.undo) {
        const auto* const step = dynamic_cast<const undo_stack_entry*>(entry.get());
        if (!step || step->kind != UndoKind::LayersChanged)
            break;
        if (step->name_id == int16_t(Create))
            return step->other_layers;
        if (std::ranges::find(changes, TextOpcode(step->name_id)) == std::end(changes))
            break;
    }
    return std::nullopt;
}

void remove_empty_text_layer(canvas& document)
{
    text_cruiser* const layer = current_text_layer(&document);
    if (!layer || !text_is_empty(*layer->text) || text_is_locked(*layer))
        return;
    const ScriptRecordingPause pause; // whoever plays the script leaves it, too
    if (newest_undo_step_is(document, UndoKind::LayersChanged, int16_t(TextOpcode::Create)) &&
        document.members.prev == layer) {
        undo_newest_step(document, true);
        return;
    }
    const std::optional<ChosenLayers> left = left_for_new_text(document, *layer);
    unselect_all_layers(&document);
    select_layer(&document, layer);
    delete_selected_layers(document);
    if (left) {
        left->Choose(document);
        tell_document_changed(document);
    }
}

text_cruiser* add_text_layer(canvas& document, TNxPoint place, TextAlignment alignment)
{
    // Before another text becomes current, whose style the controls show.
    LetterStyle style = alignment == TextAlignment::Left ? plain_text_style() : style_of_new_texts();
    if (alignment == TextAlignment::Left)
        style.Justify(0);
    else if (current_text_is_empty(document) && running_playbacks() == 0) // the painter found a better place for it
        style = current_text_layer(&document)->text->style;
    const ChosenLayers left = leave_current_layer(document);
    text_cruiser* const made = new_text_layer(place, &document);
    if (!made)
        return nullptr;
    set_text_style(*made->text, style);
    DocumentChange change(document);
    prepare_undo_layers(int16_t(TextOpcode::Create), &document);
    put_layer(*made, top_of(document));
    undo_entry_add_object(made);
    let_undo_return_to(document, left);
    select_layer(&document, made);
    set_text_settings_for(TextPart::Fill);
    change.IsDrawn();
    change.Finish();
    record_style_of_new_text(*made);
    record_text_create(place);
    restart_caret_blink(*made->text);
    const TextRedraw with_marks(*made->text);
    return made;
}

void give_texts_to(canvas* document, cruiser& item)
{
    if (is_container(item))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            give_texts_to(document, member);
    text_block* const text = item.type == CruiserType::Text ? static_cast<text_cruiser&>(item).text : nullptr;
    if (!text || text->document == document)
        return;
    const double pixels = text->style.point_size * pixels_per_point(*text);
    text->document = document;
    text->style.point_size = float(pixels / pixels_per_point(*text));
    lay_text_out(*text);
}

void text_marks_changed(canvas* document)
{
    constexpr int16_t empty_text_alert = 309, remove_button = 1;
    refresh_text_marks(document);
    text_cruiser* const layer = current_text_layer(document);
    if (!layer || shows_text_marks(*layer->text) || running_playbacks() > 0)
        return; // what the painter answered stands in the script
    if (layer->text->message_due != 0)
        tell_missing_letters(*layer);
    if (!text_is_empty(*layer->text))
        return;
    const bool removes = caution_alert(empty_text_alert) == remove_button;
    const std::optional<ChosenLayers> left = left_for_new_text(*document, *layer);
    unselect_all_layers(document); // others may be selected with it
    if (removes)
        select_layer(document, layer);
    else
        set_current_layer(document, nullptr);
    record_item_selection_path(*document, false);
    if (removes)
        delete_selected_layers(*document);
    if (left && left->current) {
        return_to_layers(*document, *left);
    } else if (left && removes) {
        clear_current_layer(document, false); // not of the layer that took over
        record_item_selection_path(*document, false);
    }
}
