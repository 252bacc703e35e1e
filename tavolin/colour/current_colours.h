#pragma once

#include <cstdint>

#include "tavolin/upcalls/scripted_work.h"
#include <functional>

struct canvas;

// The two colours that a painter works with. Colour controls edit the selected one of them.
//
// RGB words are 0x00RRGGBB; hue words 0xHHSSLL00 are what hue controls and colour jitter use. The two forms of
// a colour are kept side by side, since they do not convert without loss.

struct PaintColour {
    uint32_t rgb = 0;    // as it is painted: in printable colours only, where the painter wants that
    uint32_t hls = 0;    // as it was chosen
    uint32_t chosen = 0; // likewise, in red, green and blue; brushes vary this one before they paint
};

struct CurrentColors {
    PaintColour main;
    PaintColour additional;
    PaintColour* selected = nullptr; // null until reset_colors
    bool tracking = false;           // while a control drags one of them
    bool tracking_main = false;      // while that is the main one,
    uint32_t tracking_old = 0;       // what it was before
};

CurrentColors& current_colors();
inline bool main_color_is_selected()
{
    return current_colors().selected == &current_colors().main;
}

// Black on white, the main colour selected.
void reset_colors();

// The colours of the last session, kept with the settings.
void load_picker_colors();
void save_picker_colors();

void select_main_color(bool main);

// Changes of the selected colour; they reach the brush, the texts and shapes that take it, and running recordings.
void set_selected_color_rgb(uint32_t rgb);
void set_selected_color_hls(uint32_t hls);

void set_main_and_additional_colors(uint32_t main_rgb, uint32_t additional_rgb);
void swap_colors();
void hand_colors_to_brush(); // again, after others were put in, or are to be painted in another way

// While a control follows the mouse: the swatch shows the main colour beside the one before.
class ColourTracking
{
public:
    ColourTracking();
    ~ColourTracking();
    ColourTracking(const ColourTracking&) = delete;
    ColourTracking& operator=(const ColourTracking&) = delete;
};

// The main colour as the next dab might show it; a grey while a mask or channel is painted.
uint32_t varied_main_color();
bool target_is_mask(const canvas* document);

// Listeners learn of every change, after it. The number ends the listening.
using ColourListener = std::function<void()>;
int listen_to_colors(ColourListener listener);
void stop_listening_to_colors(int number);
void tell_color_listeners(); // at the end of a drag: the colour stays
