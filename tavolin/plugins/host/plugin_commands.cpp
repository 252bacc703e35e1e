#include "tavolin/plugins/host/plugin_commands.h"

#include "platform/toolbox/menus.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/effect_surface.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/plugins/dynamic_layers.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"

#include <algorithm>
#include <span>

namespace
{

constexpr EffectName filter_name = {287, 24};

// --- Filters

EffectSurface& surface_of(void* surface)
{
    return *static_cast<EffectSurface*>(surface);
}

bool run_filter(const Plugin& plugin)
{
    return run_effect(filter_name, [&](EffectSurface& surface) {
        PluginFilterRecord record = {
            surface.Area(),
            surface.Whole(),
            &surface,
            [](void* from, int v, int h, int count, uint32_t* pixels) {
                surface_of(from).Read(v, h, {pixels, size_t(std::max(count, 0))});
            },
            [](void* to, int v, int h, int count, uint32_t* pixels) {
                surface_of(to).Write(v, h, {pixels, size_t(std::max(count, 0))});
            },
            [](void* shown, float fraction) { return surface_of(shown).Progress(fraction); },
        };
        return send_to_plugin(plugin, "Invoke Filter Plugin", &record) == 0;
    });
}

// --- Documents from elsewhere, and other files

canvas*& acquired()
{
    static canvas* document = nullptr;
    return document;
}

picture_record* make_acquired(int width, int height)
{
    if (!acquired()) {
        NewDocument wanted;
        wanted.width = width;
        wanted.height = height;
        acquired() = create_document_picture(wanted, {});
    }
    return acquired();
}

bool acquire(const Plugin& plugin)
{
    PluginAcquireRecord record = {make_acquired, 72, {}};
    const bool made = send_to_plugin(plugin, "Invoke Acquire Plugin", &record) == 0;
    canvas* const document = std::exchange(acquired(), nullptr);
    if (!made || !document) {
        release_cruiser(document);
        return false;
    }
    record.name[sizeof record.name - 1] = 0;
    document->SetFileName(record.name[0] ? TNxStringUTF8(record.name) : make_default_document_name());
    document->resolution = record.resolution > 0 ? record.resolution : 72;
    if (!open_document_window(document))
        return false;
    mark_document_modified(document, true);
    return true;
}

bool export_document(const Plugin& plugin)
{
    canvas* const document = current_document();
    PluginExportRecord record = {document, document->width, document->height, document->resolution};
    return send_to_plugin(plugin, "Invoke Export Plugin", &record) == 0;
}

// --- Menus

bool always_offered()
{
    return true;
}

bool document_is_open()
{
    return query_ui_condition(kDocumentOpen) == 1;
}

bool layers_can_be_made()
{
    return document_is_open() && query_ui_condition(kGroupSelected) != 1;
}

bool pixels_can_change()
{
    return layers_can_be_made() && query_ui_condition(kCanPaint) == 1 && query_ui_condition(kSeveralLayers) != 1;
}

struct Offer {
    uint32_t ability;
    bool (*is_offered)();
    bool (*run)(const Plugin& plugin);
};
constexpr Offer effects[] = {{kFilters, pixels_can_change, run_filter},
                             {kAcquires, always_offered, acquire},
                             {kExports, document_is_open, export_document}};
constexpr Offer layers[] = {{kMakesLayers, layers_can_be_made, make_plugin_layer}};

struct PluginMenu {
    const char* key;
    std::span<const Offer> offers;
};
constexpr PluginMenu menus[] = {{"MenuEffects|Plugins", effects}, {"MenuLayers|Dynamic_Plugins", layers}};

struct Choice {
    std::string plugin;
    const Offer* offer = nullptr;
};

std::vector<Choice> choices_of(const PluginMenu& menu)
{
    std::vector<Choice> choices;
    for (const Offer& offer : menu.offers)
        for (const Plugin& plugin : plugin_list())
            if (plugin.Can(offer.ability))
                choices.push_back({plugin.identifier, &offer});
    return choices;
}

Choice& last_choice()
{
    static Choice last;
    return last;
}

void perform(const Choice& choice)
{
    const Plugin* const plugin = find_plugin(choice.plugin);
    if (!plugin || !choice.offer->is_offered() || !CommandScope::Settle())
        return;
    last_choice() = choice;
    set_ui_state(kPluginChosen, true);
    set_ui_state(kPluginCanRunAgain, true);
    choice.offer->run(*plugin);
}

} // namespace

void build_plugin_menus()
{
    for (const PluginMenu& listed : menus) {
        const MenuHandle menu = find_menu_item(listed.key).menu;
        if (!menu)
            continue;
        while (CountMenuItems(menu) > 0)
            DeleteMenuItem(menu, CountMenuItems(menu));
        for (const Choice& choice : choices_of(listed))
            append_menu_text(menu, find_plugin(choice.plugin)->title);
    }
}

void enable_plugin_items(MenuHandle menu)
{
    const auto* const listed =
        std::ranges::find_if(menus, [&](const PluginMenu& known) { return find_menu_item(known.key).menu == menu; });
    if (!menu || listed == std::end(menus))
        return;
    int16_t item = 0;
    for (const Choice& choice : choices_of(*listed))
        (choice.offer->is_offered() ? EnableItem : DisableItem)(menu, ++item);
}

bool choose_plugin_item(int16_t menu_id, int16_t item)
{
    const auto* const menu =
        std::ranges::find_if(menus, [&](const PluginMenu& known) { return find_menu_item(known.key).id == menu_id; });
    if (menu == std::end(menus) || item < 1)
        return false;
    const std::vector<Choice> choices = choices_of(*menu);
    if (size_t(item) > choices.size())
        return false;
    perform(choices[size_t(item - 1)]);
    return true;
}

void repeat_last_plugin()
{
    if (last_choice().offer)
        perform(last_choice());
}

void layer_options_command()
{
    canvas* const document = current_document();
    auto* const object = document ? dynamic_cast<cruiser_plugin*>(document->current_layer) : nullptr;
    if (object && plugin_with_options(*object))
        change_plugin_layer(*document, *object);
    else
        layer_attributes_command();
}
