#pragma once

#include "platform/toolbox/windows.h"

// The one drop-down list or browser that is open for a moment. It closes when the pointer leaves it or the user goes on
// with something else, unless the user wants pop-ups to stay.

WindowPtr set_transient_popup(WindowPtr window); // one that is registered already stays
WindowPtr transient_popup();                     // null: none
void close_transient_popup();                    // disposes the window
void close_transient_popup_left_by(Point mouse); // when that is over another window than at first

bool popup_option_on();
void set_popup_option(bool on); // kept at once
void toggle_popup_option();
