#pragma once

#include "content/brushes/shipped_brushes.h"
#include "tavolin/painting/sample_painting.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// What the sheets of shipped brushes have in common: they paint from the recipes, without a window.

constexpr uint32_t paper_colour = 0xFDFDFB, blue = 0x2F5F95, red = 0xC2452A, black = 0x202024, sand = 0xD9BE98,
                   yellow = 0xE8B62C;

struct Specimen {
    const ShippedCategory* category;
    const ShippedBrush* brush;
    std::string name;
    std::string changes; // of values, between commas
};

struct Picture {
    Picture(int across, int down) : width(across), height(down), pixels(size_t(across * down), 0xFFFFFF) {}

    int width, height;
    std::vector<uint32_t> pixels;
};

// A brush with all that it needs on a white picture: colours, a captured dab, a nozzle, something to clone.
class Trial
{
public:
    Trial(const Specimen& specimen, int width, int height);
    ~Trial();

    void Stroke(const std::vector<BrushSavePnt>& points) { m_painting->Stroke(points); }
    Picture Result(); // dry

    const BrushVariant brush;
    const uint32_t ink;

private:
    const int m_width, m_height;
    std::optional<SamplePainting> m_painting;
};

void resize_brush(float radius);
void use_colour(uint32_t ink);
void fill_area(uint32_t colour, int left, int top, int right, int bottom); // of the picture that is painted on
void let_dry();

// The whole of a sheet program: its arguments are FILE.png [paper=NAME] [CATEGORY or BRUSH,VALUE=...]
int write_sheet(int count, char** arguments, int columns, const std::function<Picture(const Specimen&)>& paint);
