#pragma once

// The brush commands of the menus, with their dialogs.

void save_variant_command();
void copy_variant_command();
void capture_category_command();
void load_library_command();
