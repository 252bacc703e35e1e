#include "tavolin/plugins/plugin_registry.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/upcalls/plugin_suites.h"

#include <algorithm>
#include <cstring>

namespace
{

std::vector<Plugin>& plugins()
{
    static auto* const list = new std::vector<Plugin>;
    return *list;
}

template <size_t size>
std::string text_of(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}

} // namespace

const std::vector<Plugin>& plugin_list()
{
    return plugins();
}

const Plugin* find_plugin(std::string_view identifier)
{
    const auto found = std::ranges::find(plugins(), identifier, &Plugin::identifier);
    return found == plugins().end() ? nullptr : &*found;
}

int send_to_plugin(const Plugin& plugin, const char* message, void* record)
{
    try {
        return plugin.main(message, record, &plugin_suites());
    } catch (...) {
        return -1;
    }
}

const Plugin* add_plugin(PluginMain main)
{
    PluginDescription description = {};
    Plugin added;
    added.main = main;
    if (send_to_plugin(added, "AI Startup Plug-in", &description) != 0)
        return nullptr;
    constexpr uint32_t brushes = kSuppliesMethod | kSuppliesStroke;
    added.identifier = text_of(description.identifier);
    added.title = utf8_to_w(text_of(description.title));
    added.abilities = description.abilities;
    if (added.title.empty())
        added.title = utf8_to_w(added.identifier);
    if (added.identifier.empty() || added.identifier.size() >= sizeof description.identifier ||
        find_plugin(added.identifier))
        return nullptr;
    added.number = int16_t(std::ranges::count_if(plugins(), [](const Plugin& plugin) { return plugin.Can(brushes); }));
    plugins().push_back(std::move(added));
    return &plugins().back();
}

void forget_plugins()
{
    for (const Plugin& plugin : plugins())
        send_to_plugin(plugin, "AI Shutdown Plug-in");
    plugins().clear();
}
