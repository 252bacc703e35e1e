#pragma once

#include "platform/screen/region.h"
#include "platform/toolbox/quickdraw.h"

#include <optional>
#include <span>
#include <vector>

// The common floor of all toolbox drawing: sets of pixels, filled through a port's clip.

// The current port, or one without pixels while there is none.
GrafPort& current_port();

RECT native_rect(const Rect& rect);
Rect toolbox_rect(const RECT& rect); // cut to what 16 bits hold

// What a port lets through, in its own coordinates.
NativeRegion port_clip(const GrafPort& port);

// Tells the port's window that pixels have changed.
void report_drawing(GrafPort& port, const RECT& changed);

uint32_t rgb_word(const RGBColor& colour); // 0x00RRGGBB
RGBColor rgb_colour(uint32_t word);

// A colour as a map of this depth stores it, and back.
uint32_t map_value(const PixMap& map, uint32_t colour);
uint32_t map_colour(const PixMap& map, uint32_t value);

// Reads and writes single pixels of maps with 32, 8 or 1 bits; the caller keeps within the bounds.
uint32_t read_pixel(const PixMap& map, int32_t h, int32_t v);
void write_pixel(const PixMap& map, int32_t h, int32_t v, uint32_t value);

// What drawing does to a pixel: (old & keep) ^ change.
struct PixelChange {
    uint32_t keep = ~0u;
    uint32_t change = 0;
};

// The changes for bits 0 and 1 of a pattern or one-bit picture, by pattern mode (8 to 15).
struct BitChanges {
    PixelChange clear, set;
};
BitChanges bit_changes(const PixMap& map, int16_t mode, uint32_t fore, uint32_t back);

void fill_region(GrafPort& port, const NativeRegion& shape, int16_t mode, const Pattern& pattern);
void fill_rects(GrafPort& port, std::span<const RECT> apart, int16_t mode, const Pattern& pattern);

// Shapes as the pen and the fill commands know them.
enum class Verb : uint8_t { Frame, Paint, Erase, Invert, Fill };

struct Shape {
    enum class Kind : uint8_t { Rectangle, RoundRectangle, Oval, Region } kind;
    Rect rect{};
    Point oval{}; // size of the corners' oval
    RgnHandle region = nullptr;
};

NativeRegion shape_region(const Shape& shape);
void draw_shape(Verb verb, const Shape& shape, const Pattern* pattern = nullptr);

// The pixels of a line, both ends included; the same for both directions.
NativeRegion line_region(Point from, Point to, Point pen);
NativeRegion oval_region(const Rect& rect);

struct PortEdge {
    Point from, to;
};
// Pixels within the limits whose centre lies behind an odd number of edges.
NativeRegion inside_of_edges(std::span<const PortEdge> edges, const RECT& limits = {-32768, -32768, 32767, 32767});

// Takes the place of the pixels while a picture or a region is open.
class PortRecorder
{
public:
    virtual ~PortRecorder() = default;
    virtual void RecordLine(GrafPort& port, Point from, Point to) = 0;
    virtual void RecordShape(GrafPort& port, Verb verb, const Shape& shape, const Pattern* pattern) = 0;
    virtual void RecordText(GrafPort& port, std::span<const uint8_t> text) = 0;
    virtual void RecordBits(GrafPort& port, const PixMap& from, const Rect& from_rect, const Rect& to_rect,
                            int16_t mode, RgnHandle mask) = 0;
};
