#pragma once

#include <cstdint>

// The values that every manager of the toolbox shares.

struct Point {
    int16_t v, h;

    friend bool operator==(const Point&, const Point&) = default;
};

// `bottom` and `right` lie outside.
struct Rect {
    int16_t top, left, bottom, right;

    friend bool operator==(const Rect&, const Rect&) = default;
};

using Fixed = int32_t;   // 16.16
using Fract = int32_t;   // 2.30
using OSType = uint32_t; // four characters, the first in the top byte
using Ptr = uint8_t*;
using Handle = Ptr*;  // an empty resource handle holds null until it is loaded
using Ref = intptr_t; // reference constants and callback data; may carry a pointer
using Err = int16_t;  // 0 is good

using ConstPascal = const uint8_t*; // length byte, then the text
using PascalBuffer = uint8_t*;      // room for 256 bytes

// Each part is an 8-bit value times 257.
struct RGBColor {
    uint16_t red, green, blue;

    friend bool operator==(const RGBColor&, const RGBColor&) = default;
};

struct EventRecord {
    uint16_t what;
    uintptr_t message;
    uint32_t when;
    Point where;
    uint16_t modifiers;
};

void SetPt(Point* point, int16_t h, int16_t v);

// The smallest rectangle between two corners, given in any order.
void Pt2Rect(Point a, Point b, Rect* rect);

// Rectangle sums are formed in 32 bits and cut to 16; results may overwrite an argument.

// False and an all-zero result when no pixel is shared.
bool SectRect(const Rect* a, const Rect* b, Rect* result);

// Plain minimum and maximum: an empty rectangle counts too.
void MacUnionRect(const Rect* a, const Rect* b, Rect* result);

// May turn a rectangle inside out.
void MacInsetRect(Rect* rect, int16_t dh, int16_t dv);
void MacOffsetRect(Rect* rect, int16_t dh, int16_t dv);
bool MacPtInRect(Point point, const Rect* rect);
