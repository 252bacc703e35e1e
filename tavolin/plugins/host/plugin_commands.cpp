#include "tavolin/plugins/host/plugin_commands.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/menus.h"
#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/commands/registered_menus.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/effects/brought_effect.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_bindings.h"

#include <algorithm>
#include <optional>
#include <span>

namespace
{

// --- Filters

struct FilteredSurface {
    EffectSurface& surface;
    BroughtEffect& brought; // to scripts
};

FilteredSurface& filtered(void* surface)
{
    return *static_cast<FilteredSurface*>(surface);
}

void write_filtered(void* to, int v, int h, int count, uint32_t* pixels)
{
    const std::span<uint32_t> run(pixels, size_t(std::max(count, 0)));
    filtered(to).brought.Write(v, h, run);
    filtered(to).surface.Write(v, h, run);
}

bool run_filter(const Plugin& plugin)
{
    std::optional<BroughtEffect> brought;
    const bool done = run_effect(plugin_effect_name, [&](EffectSurface& surface) {
        FilteredSurface both = {surface, brought.emplace(surface)};
        PluginFilterRecord record = {
            surface.Area(),
            surface.Whole(),
            &both,
            [](void* from, int v, int h, int count, uint32_t* pixels) {
                filtered(from).surface.Read(v, h, {pixels, size_t(std::max(count, 0))});
            },
            write_filtered,
            [](void* shown, float fraction) { return filtered(shown).surface.Progress(fraction); },
        };
        return send_to_plugin(plugin, "Invoke Filter Plugin", &record) == 0;
    });
    if (done)
        brought->Record();
    return done;
}

// --- Documents from elsewhere, and other files

canvas*& acquired()
{
    static canvas* document = nullptr;
    return document;
}

PictureRecord* make_acquired(int width, int height)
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
    tell_document_changed(*document);
    return true;
}

bool export_document(const Plugin& plugin)
{
    canvas* const document = current_document();
    PluginExportRecord record = {document, document->width, document->height, document->resolution};
    return send_to_plugin(plugin, "Invoke Export Plugin", &record) == 0;
}

// --- Menus

// What greys an item. A layer that takes the place of the current one needs that one besides.
using enum UiEffect;
constexpr UiBindingRule with_document[] = {{kDocumentOpen, DisableUnless}};
constexpr UiBindingRule with_layers[] = {{kDocumentOpen, DisableUnless}, {kGroupSelected, DisableWhen}};
constexpr UiBindingRule with_pixels[] = {{kDocumentOpen, DisableUnless},
                                         {kGroupSelected, DisableWhen},
                                         {kCanPaint, DisableUnless},
                                         {kSeveralLayers, DisableWhen}};
constexpr UiBindingRule with_target[] = {
    {kCanPaint, DisableUnless}, {kHasSelectionOrLayer, DisableUnless}, {kSeveralLayers, DisableWhen}};

struct Offer {
    uint32_t ability;
    const wchar_t* text; // for a plug-in that the menu offers for several things
    std::span<const UiBindingRule> rules;
    bool (*run)(const Plugin& plugin);
};
constexpr Offer effects[] = {{kFilters, L"Effect", with_pixels, run_filter},
                             {kAcquires, L"Import", {}, acquire},
                             {kExports, L"Export", with_document, export_document}};
constexpr Offer layers[] = {{kMakesLayers, nullptr, with_layers, make_plugin_layer}};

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

std::wstring title_of(const Choice& choice, const std::vector<Choice>& all)
{
    const std::wstring title = find_plugin(choice.plugin)->title;
    const bool alone = std::ranges::count(all, choice.plugin, &Choice::plugin) == 1;
    return alone ? title : filled_text(StringTable::Instance().Lookup(L"Plug-in Menu", choice.offer->text), {title});
}

std::vector<UiBindingRule> rules_of(const Choice& choice)
{
    std::vector<UiBindingRule> rules(choice.offer->rules.begin(), choice.offer->rules.end());
    const Plugin* const plugin = find_plugin(choice.plugin);
    if (choice.offer->ability == kMakesLayers && plugin && plugin->Can(kChangesLayer))
        rules.insert(rules.end(), std::begin(with_target), std::end(with_target));
    return rules;
}

Choice& last_choice()
{
    static Choice last;
    return last;
}

void perform(const Choice& choice)
{
    const Plugin* const plugin = find_plugin(choice.plugin);
    if (!plugin || !rules_allow(rules_of(choice)) || !CommandScope::Settle())
        return;
    last_choice() = choice;
    choice.offer->run(*plugin);
}

void register_plugin_menu(MenuHandle menu, const std::vector<Choice>& choices)
{
    std::vector<std::string> names;
    for (const Choice& choice : choices)
        names.push_back(w_to_utf8(find_plugin(choice.plugin)->title));
    register_menu(menu, names);
    for (size_t place = 0; place < choices.size(); ++place)
        for (const UiBindingRule& rule : rules_of(choices[place]))
            bind_control({(*menu)->menuID, int16_t(place + 1), nullptr}, rule);
}

} // namespace

void build_plugin_menus()
{
    for (const PluginMenu& listed : menus) {
        const MenuHandle menu = find_menu_item(listed.key).menu;
        if (!menu)
            continue;
        clear_menu(menu);
        const std::vector<Choice> choices = choices_of(listed);
        for (const Choice& choice : choices)
            append_menu_text(menu, title_of(choice, choices));
        register_plugin_menu(menu, choices);
    }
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

const Plugin* last_plugin()
{
    return last_choice().offer ? find_plugin(last_choice().plugin) : nullptr;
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
