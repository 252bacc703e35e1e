#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Documents that new ones begin from: native files in the shipped folder of templates and in the painter's own. The
// File menu lists them.

struct TemplateEntry {
    std::wstring path;
    std::wstring name; // without its extension
};
std::vector<TemplateEntry> build_template_list(); // by name

void build_template_menu();
bool choose_template_item(int16_t menu_id, int16_t item); // false for other menus
