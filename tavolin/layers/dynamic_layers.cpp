#include "tavolin/layers/dynamic_layers.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/layers/brought_layers.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/layers/layer_margins.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/document_looks.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

namespace
{

constexpr size_t name_place = 2, name_room = 32, flags_place = 34, places_place = 38, places_size = 8,
                 length_place = 46, settings_place = 50;
constexpr int16_t create_name = 288, change_name = 284;

PluginLayerRecord record_of(canvas& document, cruiser_plugin& object)
{
    return {&object,
            &document,
            object.Whole(),
            object.settings.data(),
            uint32_t(object.settings.size()),
            &object,
            [](void* owner, const void* data, uint32_t size) {
                const auto* const bytes = static_cast<const uint8_t*>(data);
                static_cast<cruiser_plugin*>(owner)->settings.assign(bytes, bytes + (bytes ? size : 0));
            },
            {},
            object.plugin_flags & plugin_layer_flag::holds_image_layer ? static_cast<layer*>(object.held) : nullptr};
}

// What a plug-in is asked about at the moment.
struct AskedLayer {
    PluginLayerRecord record;
    const layer* replaced; // by it, once the plug-in is done; null: none
};

AskedLayer*& asked_layer()
{
    static AskedLayer* asked = nullptr;
    return asked;
}

bool ask_plugin(const Plugin& plugin, const char* message, canvas& document, cruiser_plugin& object,
                const layer* replaced = nullptr, const Rect& added = {})
{
    AskedLayer asked = {record_of(document, object), replaced};
    asked.record.added = added;
    AskedLayer* const before = std::exchange(asked_layer(), &asked);
    const int answer = send_to_plugin(plugin, message, &asked.record);
    asked_layer() = before;
    if (answer != 0)
        return false;
    forget_thumbnails(&object);
    // Never less than before: a layer that shows what lies below hears only of changes within its bounds.
    object.bounds = united_areas(object.bounds, common_rect(fitted_bounds(object, document), document.bounds));
    return true;
}

// Its data as they were before a step.
class PluginDataChange : public UndoChange
{
public:
    PluginDataChange(canvas& document, cruiser_plugin& object)
        : m_document(document), m_object(object), m_other(object.settings)
    {
    }

    void Swap(bool undo, Rect&) override
    {
        std::swap(m_object.settings, m_other);
        if (const Plugin* const plugin = find_plugin(m_object.plugin))
            ask_plugin(*plugin, undo ? "Plugin Floater Undo" : "Plugin Floater Redo", m_document, m_object);
    }

private:
    canvas& m_document;
    cruiser_plugin& m_object;
    std::vector<uint8_t> m_other;
};

// Plain pixels that the painter may change; null: the current layer has none.
layer* layer_to_change(const canvas& document)
{
    cruiser* const current = document.current_layer;
    return current && current->type == CruiserType::Image && !(current->flags & cruiser_flag::locked)
               ? static_cast<layer*>(current)
               : nullptr;
}

// As large as the original, and as it looks among the others.
cruiser_plugin* layer_made_from(layer& original)
{
    auto* const object = new cruiser_plugin;
    if (!init_layer_size(object, original.height, original.width, clear_pixel))
        return nullptr;
    OwnedCruiser<cruiser_plugin> made(object);
    made->origin_h = original.origin_h;
    made->origin_v = original.origin_v;
    made->content_h = original.content_h;
    made->content_v = original.content_v;
    made->bounds = original.bounds;
    made->extendable = original.extendable;
    made->masking_on = original.masking_on;
    made->masking_inverted = original.masking_inverted;
    made->held = copy_cruiser(nullptr, &original, nullptr);
    if (!made->held)
        return nullptr;
    dispose_detached_layer_mask(std::exchange(made->held->layer_mask, nullptr)); // the new layer has it
    made->plugin_flags |= plugin_layer_flag::holds_image_layer;
    made->name = original.name;
    made->opacity = original.opacity;
    made->composite_method = original.composite_method;
    made->depth_method = original.depth_method;
    return made.release();
}

// The document that a plug-in's layer stands in; null: it is none, or stands nowhere.
canvas* document_of(const PictureRecord* object)
{
    for (canvas* const document : existing_documents()) {
        bool is_there = false;
        for_each_layer_in(*document, [&](cruiser& item) {
            const auto* const made = dynamic_cast<const cruiser_plugin*>(&item);
            is_there |= made && made == object;
        });
        if (is_there)
            return document;
    }
    return nullptr;
}

// Whatever the plug-in is asked for has its own step, or none: to follow what lies below is no change of the painter's.
bool resize_asked_layer(canvas* document, cruiser_plugin& object, const CanvasMargins& margins)
{
    const UndoRecordingPause no_steps;
    const Rect before = object.bounds;
    const Rect area = moved_rect(object.Whole(), object.origin_h, object.origin_v);
    if (!set_layer_area(object, area_with_margins(area, margins)))
        return false;
    if (document)
        invalidate_in_view(*document, united_areas(before, object.bounds));
    return true;
}

} // namespace

void plugin_floater_resize(canvas& document, cruiser_plugin& object, const Rect& added)
{
    undo_entry_add_change(std::make_unique<PluginDataChange>(document, object));
    if (const Plugin* const plugin = find_plugin(object.plugin))
        ask_plugin(*plugin, "Plugin Floater Resize", document, object, nullptr, added);
}

const picture* layer_in_document(PictureRecord* object)
{
    const AskedLayer* const asked = asked_layer();
    return asked && asked->record.layer == object && asked->replaced ? asked->replaced : static_cast<picture*>(object);
}

int resize_own_layer(PictureRecord* object, int top, int left, int bottom, int right)
{
    constexpr int16_t not_allowed = 589;
    canvas* const document = document_of(object);
    AskedLayer* const asked = asked_layer();
    const bool is_asked = asked && asked->record.layer == object;
    if (!document && !is_asked) {
        show_alert_message(not_allowed);
        return plugin_parameter_error;
    }
    auto& resized = static_cast<cruiser_plugin&>(*object);
    const CanvasMargins margins = {top, left, bottom, right};
    if (is_asked) {
        if (!resize_asked_layer(document, resized, margins))
            return plugin_parameter_error;
        asked->record.area = resized.Whole();
        return 0;
    }
    std::optional<ScriptRecordingPause> pause(std::in_place);
    const uint32_t flags = std::exchange(resized.plugin_flags, resized.plugin_flags & ~plugin_layer_flag::fixed_size);
    const bool done = resize_layer_by_margins(*document, resized, margins);
    resized.plugin_flags = flags;
    pause.reset();
    if (done && document == current_document() && document->current_layer == &resized)
        record_changed_layer(resized); // scripts know the current layer only
    return done ? 0 : int(plugin_parameter_error);
}

cruiser_plugin* new_plugin_layer(canvas& document, const Rect& area)
{
    auto* const made = new cruiser_plugin;
    made->masking_on = true; // clear pixels show what lies below
    return init_layer_for_rect(made, document, area, clear_pixel) ? made : nullptr;
}

bool make_plugin_layer(const Plugin& plugin)
{
    canvas* const document = current_document();
    if (!document)
        return false;
    layer* const original = plugin.Can(kChangesLayer) ? layer_to_change(*document) : nullptr;
    OwnedCruiser<cruiser_plugin> made(original ? layer_made_from(*original)
                                               : new_plugin_layer(*document, document->bounds));
    if (!made)
        return false;
    made->plugin = plugin.identifier;
    if (!original) {
        made->name = plugin.title;
        made->opacity = 0xFFFF;
    }
    if (!ask_plugin(plugin, "Plugin Floater New", *document, *made, original))
        return false;
    if (!original) {
        cruiser_plugin& object = *made;
        add_new_object(document, made.release(), uint16_t(create_name), false,
                       [&object] { record_brought_layer(object); });
        return true;
    }
    cruiser_plugin& object = *made;
    DocumentChange change(*document);
    if (!prepare_undo_layers(create_name, document) || !replace_with_image(*document, *original, std::move(made)))
        return false;
    change.Finish();
    record_changed_layer(object);
    return true;
}

const Plugin* plugin_with_options(const cruiser_plugin& object)
{
    const Plugin* const plugin = find_plugin(object.plugin);
    return plugin && plugin->Can(kHasOptions) ? plugin : nullptr;
}

// A copy takes its place, so that Undo brings back what the plug-in kept, too.
bool change_plugin_layer(canvas& document, cruiser_plugin& object)
{
    const Plugin* const plugin = plugin_with_options(object);
    OwnedCruiser<cruiser> copy(plugin ? copy_cruiser(nullptr, &object, nullptr) : nullptr);
    auto* const changed = dynamic_cast<cruiser_plugin*>(copy.get());
    if (!changed || !ask_plugin(*plugin, "Plugin Floater Options", document, *changed, &object))
        return false;
    copy->flags = object.flags;
    DocumentChange change(document);
    prepare_undo_layers(change_name, &document);
    put_in_place_of(document, object, *copy.release());
    change.IsDrawn();
    change.Finish();
    record_changed_layer(*changed);
    return true;
}

void revert_to_original()
{
    canvas* const document = current_document();
    auto* const object = document ? dynamic_cast<cruiser_plugin*>(document->current_layer) : nullptr;
    OwnedCruiser<cruiser> original(object && object->held ? copy_cruiser(nullptr, object->held, nullptr) : nullptr);
    if (!original)
        return;
    DocumentChange change(*document);
    cruiser& made = *original;
    made.name = object->name;
    if (!prepare_undo_layers(change_name, document) || !replace_with_image(*document, *object, std::move(original)))
        return;
    if (layer* const picture = as_painted_layer(&made)) { // it was cut with the other one
        include_layer_content(*picture);
        grow_layer_to_document(picture);
    }
    change.Finish();
    record_changed_layer(made);
}

void update_plugin_layer(canvas& document, cruiser_plugin& object)
{
    const Plugin* const plugin = find_plugin(object.plugin);
    if (plugin && plugin->Can(kFollowsBelow))
        ask_plugin(*plugin, "Plugin Floater Update", document, object);
}

void tell_missing_plugin(const std::string& identifier)
{
    static std::set<std::string> told;
    if (!find_plugin(identifier) && told.insert(identifier).second)
        message_box_text(StringTable::Instance().Lookup(L"Str#", L"1_565"), TNxStringUTF8(identifier));
}

StoredPluginLayer plugin_layer_from_data(std::span<const uint8_t> block)
{
    StoredPluginLayer stored;
    if (block.size() < settings_place)
        return stored;
    stored.has_picture = block[0] != 0;
    stored.has_source = block[1] != 0;
    const size_t length = std::min<size_t>(block[name_place], name_room - 1);
    stored.plugin.assign(reinterpret_cast<const char*>(&block[name_place + 1]), length);
    stored.flags = get_native<uint32_t>(block, flags_place);
    stored.places.assign(block.begin() + places_place, block.begin() + places_place + places_size);
    const size_t size = std::min<size_t>(get_native<uint32_t>(block, length_place), block.size() - settings_place);
    stored.settings.assign(block.begin() + settings_place, block.begin() + ptrdiff_t(settings_place + size));
    return stored;
}

std::vector<uint8_t> plugin_layer_data(const cruiser_plugin& object)
{
    std::vector<uint8_t> block(settings_place + object.settings.size() + 1);
    block[0] = 1;
    block[1] = object.held != nullptr;
    const std::string name = object.plugin.substr(0, name_room - 1);
    block[name_place] = uint8_t(name.size());
    std::ranges::copy(name, block.begin() + name_place + 1);
    put_native(block, flags_place, object.plugin_flags);
    std::ranges::copy(object.places, block.begin() + places_place);
    put_native(block, length_place, uint32_t(object.settings.size()));
    std::ranges::copy(object.settings, block.begin() + settings_place);
    return block;
}

void take_plugin_data(cruiser_plugin& object, const StoredPluginLayer& stored)
{
    object.plugin = stored.plugin;
    object.plugin_flags = stored.flags;
    std::copy_n(stored.places.begin(), std::min(stored.places.size(), object.places.size()), object.places.begin());
    object.settings = stored.settings;
}
