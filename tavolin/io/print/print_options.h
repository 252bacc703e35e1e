#pragma once

#include <array>
#include <cstdint>

// How pictures are printed; kept while the program runs.

enum class PrintMode : int16_t {
    Picture = 1,          // the printer gets pixels
    PostScriptColour = 2, // the next ones keep shapes and texts sharp
    Separations = 3,      // a page for each ink
    PostScriptGrey = 4,
};

struct PrintScreen {
    double lines_per_inch, angle;
};

struct PrintOptions {
    PrintMode mode = PrintMode::Picture;
    bool fits_page = false;
    bool grey = false;                   // pixels without their colours
    int first_plate = 0, last_plate = 3; // of separations: cyan, magenta, yellow, black
    std::array<PrintScreen, 4> screens = {{{60, 15}, {60, 75}, {60, 0}, {60, 45}}}; // cyan to black
};
PrintOptions& print_options();

// Asks for them, where the edition leaves a choice: otherwise pictures are printed as pixels that fit the page. False:
// cancelled.
bool choose_print_options();
