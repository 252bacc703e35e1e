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

// The menu shows those that there are now, by name. Items are chosen from what it shows.
inline constexpr char template_menu_key[] = "MenuFile|Open_Template";
void build_template_menu();
const std::vector<TemplateEntry>& listed_templates();
bool choose_template_item(int16_t menu_id, int16_t item); // false for other menus
