#pragma once

#include "tavolin/plugins/plugin_api.h"

#include <string>
#include <string_view>
#include <vector>

// The plug-ins that are there, by whatever way they came: from files (host/plugin_host.h), or as functions of the
// program itself.

struct Plugin {
    std::string identifier;
    std::wstring title;
    uint32_t abilities = 0;
    PluginMain main = nullptr;
    int16_t number = 0; // among those that supply methods or strokes, from 0

    bool Can(uint32_t ability) const { return abilities & ability; }
};

// Asks it what it can do. Null: it does not answer as a plug-in, or another one has its identifier.
const Plugin* add_plugin(PluginMain main);
void forget_plugins(); // after they were told

const std::vector<Plugin>& plugin_list();
const Plugin* find_plugin(std::string_view identifier);

// Its answer. One that throws has failed.
int send_to_plugin(const Plugin& plugin, const char* message, void* record = nullptr);
