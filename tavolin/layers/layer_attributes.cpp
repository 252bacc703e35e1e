#include "tavolin/layers/layer_attributes.h"

#include "riplib/combine_methods.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <memory>

namespace
{

constexpr int16_t opacity_step = 212, methods_step = 2;
constexpr uint16_t opacity_opcode = 98, method_control = 74, depth_method_control = 128;
constexpr int32_t opaque = 0xFFFF;

// The blend that a layer had.
class BlendChange : public UndoChange
{
public:
    BlendChange(canvas& document, cruiser& object) : m_document(document), m_object(object), m_other(*blend_of(&object))
    {
    }

    void Swap(bool, Rect&) override
    {
        const LayerBlend now = *blend_of(&m_object);
        set_blend(m_object, m_other);
        m_other = now;
        note_layer_changed(&m_document, &m_object);
    }

private:
    canvas& m_document;
    cruiser& m_object;
    LayerBlend m_other;
};

// Sets one attribute of those that do not have it yet. False: they are locked.
template <class Value>
bool change_layers(canvas& document, std::vector<cruiser*> changed, Value LayerBlend::*attribute, Value value,
                   UndoKind kind, int16_t name_id)
{
    std::erase_if(changed, [&](const cruiser* object) { return (*blend_of(object)).*attribute == value; });
    if (changed.empty())
        return true;
    if (!leave_out_locked_layers(changed))
        return false;
    DocumentChange change(document);
    prepare_undo_kind(&document, kind, name_id, false);
    for (cruiser* const one : changed) {
        undo_entry_add_change(std::make_unique<BlendChange>(document, *one));
        LayerBlend blend = *blend_of(one);
        blend.*attribute = value;
        set_blend(*one, blend);
        note_layer_changed(&document, one);
    }
    change.IsDrawn();
    change.Finish();
    return true;
}

void set_flag(cruiser& object, uint32_t flag, bool on)
{
    object.flags = on ? object.flags | flag : object.flags & ~flag;
}

void set_flag_with_members(cruiser& object, uint32_t flag, bool on)
{
    set_flag(object, flag, on);
    if (is_container(object))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(object).members))
            set_flag_with_members(member, flag, on);
}

// --- Script commands

constexpr SettingsCommand opacity_record = {"floating_opacity", opacity_opcode,
                                            ScriptNeeds::Picture | ScriptNeeds::CurrentLayer};
std::vector<ScriptSetting> settings_of(Fixed& opacity)
{
    return {fixed_setting("", opacity, {0, 1}, "%10.5f")};
}

bool opacity_command(const ScriptCall& call)
{
    Fixed opacity = 0;
    return run_settings_command(call, opacity_record, opacity_command, settings_of(opacity), [&] {
        set_selected_layers_opacity(*current_document(), uint16_t(std::clamp(opacity, 0, opaque)));
    });
}

struct MethodCommand {
    const char* keyword;
    uint16_t control;
    int16_t count;
    int16_t first_version; // that counts from 0
    void (*set)(canvas& document, int16_t method);
};
constexpr MethodCommand method_commands[] = {
    {"compositing_method", method_control, method_count, 5, set_selected_layers_method},
    {"depth_compositing_method", depth_method_control, 4, 0, set_selected_layers_depth_method},
};

template <size_t row>
bool method_command(const ScriptCall& call)
{
    constexpr const MethodCommand& command = method_commands[row];
    int16_t method = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, method_command<row>);
        register_script_control(command.control, method_command<row>, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_short(call, command.control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, method) && script_print_name_int(command.keyword, method);
    case ScriptMode::PlayBack: {
        if (!session_get_short(*call.session, method))
            return false;
        const int16_t version = call.node ? call.node->script_version : int16_t(0);
        if (version > 0 && version < command.first_version)
            --method;
        if (canvas* const document = current_document(); document && method >= 0 && method < command.count)
            command.set(*document, method);
        return true;
    }
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {opacity_command, method_command<0>, method_command<1>};

} // namespace

std::optional<LayerBlend> blend_of(const cruiser* object)
{
    if (const layer* const blended = as_blended_layer(const_cast<cruiser*>(object)))
        return LayerBlend{blended->opacity, blended->composite_method};
    if (!object || object->type != CruiserType::Shape)
        return {};
    const auto& drawn = static_cast<const shape&>(*object);
    if (drawn.IsFilled() || !drawn.IsStroked())
        return LayerBlend{drawn.fill_opacity, int16_t(drawn.FillMethod())};
    return LayerBlend{drawn.stroke_opacity, int16_t(drawn.StrokeMethod())};
}

std::vector<cruiser*> selected_blended_layers(canvas& document, bool (*takes_group)(const cruiser& group))
{
    std::vector<cruiser*> found;
    const auto add = [&](cruiser& object) {
        if (blend_of(&object))
            found.push_back(&object);
    };
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (object.type != CruiserType::Group)
                add(object);
            else if (!takes_group || takes_group(object))
                for_each_layer_in(static_cast<cruiser_group&>(object), add);
        },
        false);
    return found;
}

void set_blend(cruiser& object, const LayerBlend& blend)
{
    if (layer* const blended = as_blended_layer(&object)) {
        blended->opacity = blend.opacity;
        blended->composite_method = blend.method;
        return;
    }
    auto& drawn = static_cast<shape&>(object);
    const bool fill = drawn.IsFilled() || !drawn.IsStroked();
    const int shift = fill ? shape_flag::fill_method_shift : shape_flag::stroke_method_shift;
    (fill ? drawn.fill_opacity : drawn.stroke_opacity) = blend.opacity;
    drawn.flags = (drawn.flags & ~(0x3Fu << shift)) | uint32_t(blend.method & 0x3F) << shift;
    refresh_shape(drawn);
}

void set_selected_layers_opacity(canvas& document, uint16_t opacity)
{
    if (!change_layers(document, selected_blended_layers(document), &LayerBlend::opacity, opacity,
                       UndoKind::LayerOpacity, opacity_step))
        return;
    Fixed recorded = opacity;
    record_settings(opacity_record, settings_of(recorded));
}

void set_selected_layers_method(canvas& document, int16_t composite_method)
{
    if (!change_layers(document, selected_blended_layers(document, holds_only_shapes), &LayerBlend::method,
                       composite_method, UndoKind::LayerMethods, methods_step))
        return;
    record_control_short(method_control, composite_method);
}

void set_selected_layers_depth_method(canvas& document, int16_t depth_method)
{
    std::vector<cruiser*> found;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (const layer* const relief = as_relief_layer(&object); relief && relief->depth_method != depth_method)
                found.push_back(&object);
        },
        false);
    if (!found.empty()) {
        if (!leave_out_locked_layers(found))
            return;
        DocumentChange change(document);
        prepare_undo_kind(&document, UndoKind::LayerMethods, methods_step, false);
        for (cruiser* const object : found) {
            layer* const one = as_relief_layer(object);
            undo_entry_remember(one->depth_method, [&document, one] { note_layer_changed(&document, one); });
            one->depth_method = depth_method;
            note_layer_changed(&document, one);
        }
        change.IsDrawn();
        change.Finish();
    }
    record_control_short(depth_method_control, depth_method);
}

void show_layer(canvas& document, cruiser& object, bool shown)
{
    if (object.is_canvas)
        set_flag(object, cruiser_flag::hidden, !shown);
    else
        set_flag_with_members(object, cruiser_flag::hidden, !shown);
    invalidate_picture_rect(&document, nullptr);
    tell_document_changed(document);
}

void lock_layer(canvas& document, cruiser& object, bool locked)
{
    set_flag_with_members(object, cruiser_flag::locked, locked);
    if (!locked) // a lock around it would go on keeping it; the other members have locks of their own
        for (cruiser* around = group_around(object); around; around = group_around(*around))
            set_flag(*around, cruiser_flag::locked, false);
    tell_document_changed(document);
    record_layer_lock(document, object, locked);
}

void open_group(canvas& document, cruiser& group, bool open)
{
    const SmallChange small(document, UnsavedWork::None);
    group.open = open;
    if (group.type == CruiserType::Group) {
        if (open && group.selected)
            narrow_selection_to_points(static_cast<cruiser_group&>(group));
        else
            update_group_bounds(static_cast<cruiser_group&>(group));
    }
    tell_document_changed(document);
}
