#pragma once

#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/view_sampling.h"
#include "tavolin/document/compositing/view_scan.h"

class CEmap;
class PaintCombiner;
struct canvas;

// Drawing one tile of a picture into the pixels of a view.

// What a piece does to the pixels that it covers. `Preview` modes go through the preview tables of tonal effects;
// `Combine` modes lay pixels onto those below them.
enum class ViewMode {
    Copy = 0,
    CopyPreview = 2,
    Combine = 3,
    CombinePreview = 4,
    MaskGrey = 5,
    MaskGreyPreview = 6,
    MaskCombine = 7,
    MaskCombinePreview = 8,
    TintProtected = 9, // where a mask is not 255
    TintShown = 10,    // where it is not 0
    DepthAdd = 11,
    DepthCombine = 12,
    CopyOnPaper = 13, // where the checkerboard has the colour of `tint`
};

// A rectangle of a window in memory.
struct ViewTarget {
    uint32_t* pixels = nullptr;
    Rect bounds = {}; // window coordinates; the rows are as wide

    uint32_t* At(int h, int v) const
    {
        return pixels + int64_t(v - bounds.top) * (bounds.right - bounds.left) + h - bounds.left;
    }
};

// Where in the document they do; the rest of it shows as it is.
struct PreviewPlace {
    const canvas* document = nullptr;
    Rect area = {0, 0, 32767, 32767};
    bool in_selection = false; // only as far as the pixels of the area are selected
};
PreviewPlace& effect_preview_place();
uint32_t previewed_pixel(uint32_t pixel, uint32_t kept); // 255: stays as it is

inline constexpr uint32_t checkerboard_colours[] = {0x00CCCCCC, 0x00FFFFFF};
uint32_t checkerboard_at(int h, int v); // of the window

struct ViewPiece {
    ViewMode mode = ViewMode::Copy;
    Rect area = {};       // the part of the window to draw
    Rect clip = {};       // the picture pixels to show, all in the tile
    Point corner = {};    // the picture position of the tile's first pixel
    SampledPixels pixels; // colours or depth
    SampledPixels second; // of DepthCombine: the layer's pixels; may be missing
    SampledValues values; // of mask modes, and what weakens a layer's pixels and relief; may be missing
    SampledValues kept;   // of preview modes: 255 where the effect changes nothing; may be missing
    ReliefWeight weight;  // of DepthCombine
    const PaintCombiner* combiner = nullptr; // of the others that combine
    uint32_t tint = 0;                       // 0x00RRGGBB
    uint16_t tint_weight = 0;
};

void composite_view_rect(const ViewPiece& piece, const ViewScan& scan, const ViewTarget& target);

// Shades the colours of a part of the window by depth that lies in memory, `corner` being its first picture pixel.
struct ViewRelief {
    Rect area = {};
    Rect clip = {};
    Point corner = {};
    SampledPixels depth;
    CEmap* map = nullptr;
};
void composite_view_relief(const ViewRelief& relief, const ViewScan& scan, const ViewTarget& target);
