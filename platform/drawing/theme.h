#pragma once

#include <cstdint>

// The look of everything that belongs to the interface: native controls, menus, dialogs, lists. Neutral greys, so
// that colours in a picture can be judged beside them; one quiet accent for what is chosen or has the focus.

namespace theme
{

// Colours: 0xAARRGGBB
constexpr uint32_t face = 0xFFD0D0D0;  // dialogs, palettes, menu bar
constexpr uint32_t field = 0xFFF2F2F2; // edit fields, lists, menus
constexpr uint32_t text = 0xFF1C1C1C;
constexpr uint32_t disabled_text = 0xFF868686;
constexpr uint32_t accent = 0xFF4A6E96; // selection, default button, focus
constexpr uint32_t accent_text = 0xFFFFFFFF;
constexpr uint32_t accent_pressed = 0xFF385778;
constexpr uint32_t border = 0xFF8C8C8C;      // around buttons and fields
constexpr uint32_t soft_border = 0xFFAEAEAE; // separators, group frames, edge of a dialog
constexpr uint32_t button = 0xFFE6E6E6;
constexpr uint32_t button_hot = 0xFFF0F0F0;
constexpr uint32_t button_pressed = 0xFFBCBCBC;
constexpr uint32_t button_disabled = 0xFFD6D6D6;
constexpr uint32_t trough = 0xFFC2C2C2; // scroll bars, sliders
constexpr uint32_t thumb = 0xFF989898;
constexpr uint32_t thumb_hot = 0xFF7C7C7C;
constexpr uint32_t caption = 0xFFC4C4C4; // title bars of palettes and dialogs
constexpr uint32_t caption_active = 0xFFB0B0B0;
constexpr uint32_t tip = 0xFFFAF8EC;
constexpr uint32_t shadow = 0x40000000; // under menus and pop-ups

// Metrics in pixels at scale 1
constexpr int text_size = 12;
constexpr int small_text_size = 10;
constexpr int button_height = 22;
constexpr int field_height = 20;
constexpr int menu_item_height = 22;
constexpr int menu_bar_height = 24;
constexpr int separator_height = 7;
constexpr int scroll_bar_width = 15;
constexpr int check_size = 14;
constexpr int caption_height = 20;
constexpr int corner_radius = 3;
constexpr int padding = 6; // between a border and its text

// Families in order of preference; the first that is installed is used.
constexpr const char* interface_family = "Noto Sans, Open Sans, DejaVu Sans, Sans";
constexpr const char* fixed_family = "DejaVu Sans Mono, Monospace";

// How large the interface is drawn: 1 on an ordinary display, up to 3 on a dense one. Set once, before the first
// window, from the display or the user's settings.
double scale();
void set_scale(double scale);
int scaled(int pixels);

} // namespace theme
