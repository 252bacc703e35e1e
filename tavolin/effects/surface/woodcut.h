#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <span>
#include <vector>

class EffectTarget;

// A print from two blocks of wood: one with the dark shapes of the picture, one with a few flat colours.

enum class WoodcutColours : int16_t { ColourSet = 0, Picture = 1, AsTheyAre = 2 }; // stored numbers

struct Woodcut {
    bool prints_black = true, prints_colours = true;
    int16_t colour_source = int16_t(WoodcutColours::Picture);
    int16_t colour_count = 16; // 1 to 256, that the painter wants; the picture may have fewer
    int16_t erosion_time = 4;  // 0 to 20: how often shapes are rounded off
    float black_edge = 40;     // pixels: size of the dark shapes
    float erosion_edge = 2;    // pixels
    float heaviness = 0.5f;    // of the dark shapes, 0 to 1
    float colour_edge = 3;     // pixels: how smooth the colours' shapes are

    // What is near to one of the first becomes its neighbour in the second, 0x00RRGGBB. At most 256.
    std::vector<uint32_t> matched, printed;
};
constexpr size_t most_woodcut_colours = 256;

// Takes the colours from where the woodcut says. False: there is no colour set to take them from.
bool find_woodcut_colours(Woodcut& woodcut, const EffectTarget& target);

size_t nearest_colour(std::span<const uint32_t> colours, uint32_t colour); // there is one at least

EffectWork print_woodcut(const Woodcut& woodcut);

// Asks for the settings.
void woodcut_command();
