#pragma once

#include <cstdint>
#include <string>

// Texts of items that show or hide something, or switch between two things: what choosing them would do now.

std::wstring undo_menu_text(); // names the step
std::wstring redo_menu_text();

std::wstring impasto_menu_text();
std::wstring tracing_paper_menu_text();
std::wstring rulers_menu_text();
std::wstring guides_menu_text();
std::wstring grid_menu_text();
std::wstring perspective_grid_menu_text();
std::wstring divine_proportion_menu_text();
std::wstring layout_grid_menu_text();
std::wstring show_annotations_menu_text();

std::wstring lock_menu_text();
std::wstring layer_mask_menu_text();
std::wstring layer_indicators_menu_text();
std::wstring shape_marquee_menu_text();
std::wstring shape_attributes_menu_text();

std::wstring toolbox_menu_text();
std::wstring brush_selector_bar_menu_text();
std::wstring property_bar_menu_text();
std::wstring palettes_menu_text();
std::wstring layers_menu_text();
std::wstring sketch_pad_menu_text();
std::wstring color_set_menu_text();
std::wstring brush_creator_menu_text();
std::wstring palette_menu_text(int16_t visibility_id, const std::string& command); // empty without a command

std::wstring color_display_menu_text();
std::wstring color_set_display_menu_text();
std::wstring record_script_menu_text();
