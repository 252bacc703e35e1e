#include "tavolin/layers/layer_conversion.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/part_masks.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/shape_conversion.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_object.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

constexpr int16_t message_not_converted = 568;
constexpr int16_t collapse_name = 136, text_name = 312;
constexpr BareScriptCommand convert_record = {"convert_to_floater", 195, ScriptNeeds::Picture};
constexpr BareScriptCommand commit_record = {"commit_dynamic_layer", 284, ScriptNeeds::CurrentLayer};

int16_t conversion_name(const cruiser& object)
{
    switch (object.type) {
    case CruiserType::Group:
        return collapse_name;
    case CruiserType::Shape:
        return int16_t(convert_record.opcode);
    case CruiserType::Text:
        return text_name;
    default:
        return int16_t(commit_record.opcode);
    }
}

// A layer with pixels keeps them, and how they are laid over others.
layer* image_of_pixels(layer& object)
{
    object.SetPlainImageMode(true);
    layer* const made = copy_layer_as_image_layer(&object);
    object.SetPlainImageMode(false);
    if (!made)
        return nullptr;
    made->type = CruiserType::Image;
    made->composite_method = object.composite_method;
    made->depth_method = object.depth_method;
    made->opacity = object.opacity;
    made->masking_on = object.masking_on;
    made->masking_inverted = object.masking_inverted;
    return made;
}

// As it shows where it is.
layer* image_in_place(canvas& document, cruiser& object)
{
    const ShownItem shown(object, !shows_something(object));
    OwnedCruiser<layer> made(image_of_drawing(document, object));
    cruiser* const items[] = {&object};
    if (made) {
        keep_look_in_place(document, items, *made, OwnMask::LeftOut);
        copy_annotations_of_shown(object, *made);
    }
    return made.release();
}

layer* image_of_text(canvas& document, text_cruiser& object)
{
    const text_block& text = *object.text;
    if (!has_shadow(text)) {
        TextImages made;
        return render_text_to_layers(text, made) ? made.letters : nullptr;
    }
    if (text.style.shadow_method == TextShadow::Inside && text.style.fill.opacity > 0)
        return render_shaded_text(text);
    return image_in_place(document, object);
}

// Shapes with fill and stroke, and texts with a shadow, can become a group of two layers.
enum class Result { AsItIs, OneLayer };

cruiser* new_image_of(canvas& document, cruiser& object, Result wanted)
{
    if (object.type == CruiserType::Shape) {
        auto& drawn = static_cast<shape&>(object);
        if (wanted == Result::AsItIs || !drawn.IsFilled() || !drawn.IsStroked())
            return shape_to_layers(drawn);
    }
    if (object.type == CruiserType::Text) {
        auto& text = static_cast<text_cruiser&>(object);
        return wanted == Result::AsItIs ? text_as_layers(*text.text) : image_of_text(document, text);
    }
    auto* const pixels = dynamic_cast<layer*>(&object);
    const bool stands_alone = pixels && list_is_empty(&pixels->members);
    return stands_alone ? image_of_pixels(*pixels) : image_in_place(document, object);
}

// Groups have no mask of their own: all their members get it. False: no memory.
bool take_mask(const canvas& document, cruiser& from, cruiser& made)
{
    if (made.type != CruiserType::Group)
        return copy_layer_mask(&from, &made, document.bounds);
    const list_members<cruiser> members(static_cast<cruiser_group&>(made).members);
    return std::ranges::all_of(members, [&](cruiser& member) { return take_mask(document, from, member); });
}

// Within the newest undo step. False: no memory, or there is nothing to see.
bool convert(canvas& document, cruiser& object, Result wanted)
{
    OwnedCruiser<cruiser> made(new_image_of(document, object, wanted));
    if (!made)
        return false;
    made->name = object.name;
    auto* const image = dynamic_cast<layer*>(made.get());
    auto* const both = made->type == CruiserType::Group ? static_cast<cruiser_group*>(made.get()) : nullptr;
    if (!replace_with_image(document, object, std::move(made)))
        return false;
    if (both)
        hide_below(static_cast<layer&>(*both->members.prev), static_cast<layer&>(*both->members.next));
    if (const auto* const shown = dynamic_cast<const layer*>(&object); image && shown && source_had_room(*shown))
        extend_layer(*image, document.bounds);
    return true;
}

// A shape or a text that shows nothing stays what it is.
bool can_be_converted(const cruiser& object)
{
    if (object.type == CruiserType::Text) {
        const text_block* const text = static_cast<const text_cruiser&>(object).text;
        return text && !text_is_empty(*text);
    }
    if (object.type != CruiserType::Shape)
        return !is_plain_image(object);
    const auto& drawn = static_cast<const shape&>(object);
    return drawn.points.size() > 1 && (drawn.IsFilled() || (drawn.IsStroked() && drawn.stroke_width > 0));
}

bool convert_all(canvas& document, const std::vector<cruiser*>& converted, Result wanted = Result::AsItIs)
{
    if (converted.empty())
        return true;
    if (std::ranges::none_of(converted, [](const cruiser* object) { return can_be_converted(*object); })) {
        message_box_by_key("Nothing Painted");
        return false;
    }
    const BusyCursor busy;
    DocumentChange change(document);
    prepare_undo_layers(conversion_name(*converted.front()), &document);
    const auto done =
        std::ranges::count_if(converted, [&](cruiser* object) { return convert(document, *object, wanted); });
    change.IsDrawn();
    if (done > 0)
        change.Finish();
    const bool complete = size_t(done) == converted.size();
    if (!complete)
        show_alert_message(message_not_converted);
    return complete;
}

std::vector<cruiser*> layers_to_convert(canvas& document)
{
    std::vector<cruiser*> found;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (can_be_converted(object))
                found.push_back(&object);
        },
        false);
    if (found.empty() && can_be_converted(*document.current_layer)) // chosen by a point, in a closed group
        found.push_back(document.current_layer);
    return found;
}

// Layers that plug-ins made are plain ones when a recording is played. What was a step of Undo stays one, or Undo would
// take back another.
void convert_nothing(canvas& document)
{
    if (!current_playback()->is_recording)
        return;
    DocumentChange change(document);
    prepare_undo_layers(int16_t(commit_record.opcode), &document);
    change.IsDrawn();
    change.Finish();
}

bool script_convert_to_floater(const ScriptCall& call)
{
    return run_bare_script_command(call, convert_record, script_convert_to_floater, [] {
        canvas& document = *current_document();
        if (document.current_layer && layers_to_convert(document).empty())
            convert_nothing(document);
        else
            convert_selected_layers();
    });
}

void commit_played_layer()
{
    canvas& document = *current_document();
    if (is_plain_image(*document.current_layer))
        return convert_nothing(document); // while the tool goes on that asked for it
    const AgreedCommand ends_tool;
    if (ends_tool && !layer_is_locked(*document.current_layer)) // else commands on the whole picture do it
        commit_dynamic_layer(document.current_layer);
}

bool script_commit_layer(const ScriptCall& call)
{
    const bool done = run_bare_script_command(call, commit_record, script_commit_layer, commit_played_layer);
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(commit_record.opcode, ScriptAttributes::LeavesTool);
    return done;
}

std::vector<FollowedLayers*>& followers()
{
    static std::vector<FollowedLayers*> all;
    return all;
}

const ScriptCommands commands = {script_convert_to_floater, script_commit_layer};

} // namespace

layer* image_of_drawing(canvas& document, cruiser& object)
{
    const ShownItem shown(object, !shows_something(object));
    cruiser* const items[] = {&object};
    return flatten_to_layer(document, items, OwnMask::LeftOut);
}

FollowedLayers::FollowedLayers(canvas& document) : m_document(document)
{
    for_each_layer_and_group_in(document, [this](const cruiser& item) { m_layers.push_back(&item); });
    followers().push_back(this);
}

FollowedLayers::~FollowedLayers()
{
    std::erase(followers(), this);
}

bool FollowedLayers::Has(const cruiser& item) const
{
    return std::ranges::find(m_layers, &item) != m_layers.end();
}

void FollowedLayers::PutInPlaceOf(const cruiser& old, const cruiser& made)
{
    if (Has(old))
        m_layers.push_back(&made);
}

void leave_to_frame(const canvas& document, cruiser& made)
{
    const auto follows = [&](const FollowedLayers* follower) { return follower->IsIn(document); };
    made.belongs_to_frame = document.frame_of && std::ranges::none_of(followers(), follows);
}

void put_in_place_of(canvas& document, cruiser& old, cruiser& made)
{
    undo_entry_add_replaced_layer(old, made);
    put_in_place_of_several(document, old, made);
}

void put_in_place_of_several(canvas& document, cruiser& old, cruiser& made)
{
    made.number = newest_layer(old);
    made.belongs_to_frame = old.belongs_to_frame;
    if (is_container(made))
        for_each_layer_in(static_cast<cruiser_group&>(made), [&](cruiser& part) { part.number = made.number; });
    for (FollowedLayers* const follower : followers())
        follower->PutInPlaceOf(old, made);
    const cruiser* const current = document.current_layer;
    // What floats on a layer becomes part of the new one, if that has no floaters itself.
    const bool was_current = current == &old || (current && holds(old, *current) && !is_container(made));
    const LayerPlace place = place_of(old);
    made.depth = old.depth;
    made.selected = std::exchange(old.selected, false);
    note_layer_changed(&document, &old);
    undo_entry_add_removed_layer(&old);
    put_layer(made, place);
    undo_entry_add_object(&made);
    for (channel_item& item : list_members<channel_item>(document.channel_items)) // who paints its mask goes on
        if (item.layer == &old)
            item.layer = &made;
    if (was_current && !set_current_layer(&document, &made))
        document.current_layer = &made;
    note_layer_changed(&document, &made);
}

bool replace_with_image(canvas& document, cruiser& old, OwnedCruiser<cruiser> made)
{
    if (old.layer_mask && !made->layer_mask && !take_mask(document, old, *made))
        return false;
    const uint32_t state = (old.flags & cruiser_flag::locked) | (shows_something(old) ? 0 : cruiser_flag::hidden);
    made->flags |= state | (old.flags & cruiser_flag::clone_source);
    if (is_container(*made)) // which has neither for its members
        for_each_layer_and_group_in(static_cast<cruiser_group&>(*made), [&](cruiser& part) { part.flags |= state; });
    copy_link(old, *made);
    if (made->flags & cruiser_flag::link_polygon) // whose points only shapes have
        made->flags ^= cruiser_flag::link_polygon | cruiser_flag::link_rectangle;
    put_in_place_of(document, old, *made.release());
    return true;
}

void convert_selected_layers()
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    std::vector<cruiser*> converted = layers_to_convert(*document);
    if (converted.empty() && !is_script_playing())
        message_box_by_key("Nothing Painted");
    if (!converted.empty() && leave_out_locked_layers(converted) && convert_all(*document, converted))
        record_script_opcode(convert_record.opcode);
}

void convert_current_layer()
{
    canvas* const document = current_document();
    cruiser* const current = document ? document->current_layer : nullptr;
    if (current && !is_plain_image(*current) && refuse_locked_layer(current))
        return;
    if (current && current->type == CruiserType::Text)
        convert_text_to_layers(); // its shadow gets a layer of its own
    else if (current && !is_plain_image(*current) && convert_all(*document, {current}))
        record_script_opcode(convert_record.opcode);
}

void record_step_of_plugin_layer()
{
    record_script_opcode(commit_record.opcode);
}

bool commit_dynamic_layer(cruiser* object)
{
    canvas* const document = document_of(*object);
    if (!document || is_plain_image(*object))
        return document;
    const bool is_current = object == document->current_layer;
    if (!convert_all(*document, {object}, Result::OneLayer))
        return false;
    // The command that asked for it may come to nothing, and this step stays. Within a group both go together.
    if (is_current && !document->history.InGroup())
        record_script_opcode(commit_record.opcode);
    return true;
}
