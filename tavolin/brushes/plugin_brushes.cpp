#include "tavolin/brushes/plugin_brushes.h"

#include "bristlon/host/brush_variant.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/upcalls/plugin_suites.h"

#include <algorithm>

namespace
{

constexpr uint32_t supplies_brush = kSuppliesMethod | kSuppliesStroke;

// That has the current variant's paint in hand; by its identifier, since lists of plug-ins may change.
std::string& brush_at_work()
{
    static std::string identifier;
    return identifier;
}

const Plugin* plugin_of(const BrushVariant& variant)
{
    const auto supplies = [&](const Plugin& plugin) {
        return (plugin.Can(kSuppliesMethod) && int16_t(variant.pen_type) == first_plugin_method + plugin.number) ||
               (plugin.Can(kSuppliesStroke) && int16_t(variant.stroke_type) == first_plugin_stroke + plugin.number);
    };
    const auto found = std::ranges::find_if(plugin_list(), supplies);
    return found == plugin_list().end() ? nullptr : &*found;
}

// A plug-in that has gone home leaves no procedure of its own behind.
void take_procedures_back()
{
    const auto* const suite = static_cast<const AIBrushSuite*>(plugin_suites().find("AI Brush Suite", 1));
    suite->set_stroke_hooks(nullptr);
    suite->set_dab_jitter(nullptr);
    suite->set_render_rect(nullptr);
}

PluginBrushData data_of(const BrushVariant& variant)
{
    PluginBrushData data = {};
    std::ranges::copy(variant.private_data, data.bytes);
    return data;
}

} // namespace

std::vector<const Plugin*> plugin_methods()
{
    std::vector<const Plugin*> supplying;
    for (const Plugin& plugin : plugin_list())
        if (plugin.Can(kSuppliesMethod))
            supplying.push_back(&plugin);
    return supplying;
}

const Plugin* find_plugin_brush(const std::string& identifier)
{
    const Plugin* const found = find_plugin(identifier);
    return found && found->Can(supplies_brush) ? found : nullptr;
}

bool plugin_renumber_by_identifier(const std::string& identifier, BrushVariant& variant)
{
    const Plugin* const plugin = find_plugin_brush(identifier);
    if (!plugin)
        return false;
    if (int16_t(variant.stroke_type) >= first_plugin_stroke && plugin->Can(kSuppliesStroke))
        variant.stroke_type = StrokeType(first_plugin_stroke + plugin->number);
    else if (int16_t(variant.pen_type) >= first_plugin_method && plugin->Can(kSuppliesMethod))
        variant.pen_type = PaintMethod(first_plugin_method + plugin->number);
    else
        return false;
    return true;
}

bool select_plugin_method(const std::string& identifier)
{
    const Plugin* const plugin = find_plugin_brush(identifier);
    if (!plugin || !plugin->Can(kSuppliesMethod))
        return false;
    choose_method(PaintMethod(first_plugin_method + plugin->number));
    return true;
}

void set_brush_plugin_locked()
{
    const Plugin* const wanted = plugin_of(current_variant());
    const std::string identifier = wanted ? wanted->identifier : std::string();
    if (identifier == brush_at_work())
        return;
    if (const Plugin* const before = find_plugin(brush_at_work())) {
        send_to_plugin(*before, "AI Unlock Plug-in");
        take_procedures_back();
    }
    brush_at_work() = identifier;
    if (wanted)
        send_to_plugin(*wanted, "AI Lock Plug-in");
}

bool plugin_brush_active()
{
    return plugin_of(current_variant()) != nullptr;
}

bool brush_plugin_has_options()
{
    const Plugin* const plugin = plugin_of(current_variant());
    return plugin && plugin->Can(kHasOptions);
}

void brush_plugin_options()
{
    const Plugin* const plugin = plugin_of(current_variant());
    PluginBrushData data = data_of(current_variant());
    if (plugin && send_to_plugin(*plugin, "Plugin Brush Options", &data) == 0)
        std::ranges::copy(data.bytes, current_variant().private_data.begin());
}

void pack_plugin_brush_data(BrushVariant& variant)
{
    const Plugin* const plugin = is_plugin_variant(variant) ? plugin_of(variant) : nullptr;
    if (!plugin)
        return;
    variant.pen_control_flags |= PenControlFlags::PluginBrush;
    variant.identifier = plugin->identifier;
    PluginBrushData data = data_of(variant);
    if (plugin->Can(kWantsPacking) && send_to_plugin(*plugin, "Plugin Brush Pack", &data) == 0)
        std::ranges::copy(data.bytes, variant.private_data.begin());
}

void unpack_plugin_brush_data(BrushVariant& variant)
{
    const Plugin* const plugin = plugin_of(variant);
    PluginBrushData data = data_of(variant);
    if (plugin && plugin->Can(kWantsPacking))
        send_to_plugin(*plugin, "Plugin Brush Unpack", &data);
}

void unpack_plugin_floater_data(const BrushVariant& variant)
{
    const Plugin* const plugin =
        variant.pen_control_flags & PenControlFlags::PluginFloater ? find_plugin(variant.pf_identifier) : nullptr;
    if (!plugin || !plugin->Can(kMakesLayers))
        return;
    PluginBrushData data;
    std::ranges::copy(variant.pf_private_data, data.bytes);
    send_to_plugin(*plugin, "Plugin Floater Unpack", &data);
}
