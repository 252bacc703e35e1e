#pragma once

#include <cstdint>

// What scripts tell about papers.

enum class PaperControl : uint16_t {
    Inverted = 4,
    Scale = 7,
    Contrast = 124,
    Brightness = 125,
    Directional = 151,
};

void record_paper_selection();
void record_paper();                             // with how the painter changed it at an earlier time
void record_whole_paper();                       // and how it lies
void record_paper_control(PaperControl control); // as it is set now

void invert_paper_command();
