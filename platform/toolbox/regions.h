#pragma once

#include "platform/toolbox/quickdraw.h"
#include "platform/windows/handles.h"

// Regions: pixel-exact sets of pixels. An output may be an input.

struct Region {
    Rect bounds; // the smallest rectangle around all pixels; empty: 0, 0, 0, 0
    HRGN pixels; // the same set for native windows and contexts; owned by the region
};

RgnHandle NewRgn(); // empty
void DisposeRgn(RgnHandle region);
RgnHandle GetGrayRgn(); // all monitors; belongs to the toolbox

void SetEmptyRgn(RgnHandle region);
void RectRgn(RgnHandle region, const Rect* rect);
void SetRectRgn(RgnHandle region, int16_t left, int16_t top, int16_t right, int16_t bottom);
void CopyRgn(RgnHandle from, RgnHandle to);
void OffsetRgn(RgnHandle region, int16_t dh, int16_t dv);
void InsetRgn(RgnHandle region, int16_t dh, int16_t dv);
void SectRgn(RgnHandle a, RgnHandle b, RgnHandle to);
void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle to);
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle to);

bool EmptyRgn(RgnHandle region);
bool EqualRgn(RgnHandle a, RgnHandle b);
bool PtInRgn(Point point, RgnHandle region);
bool RectInRgn(const Rect* rect, RgnHandle region); // any common pixel

// Between these two, lines and frames of the current port are not drawn: their even-odd inside becomes the region.
void OpenRgn();
void CloseRgn(RgnHandle region);

void FrameRgn(RgnHandle region);
void PaintRgn(RgnHandle region);
void EraseRgn(RgnHandle region);

// Marks parts of the current port's window for its next update event, or takes them out of it.
void InvalRect(const Rect* rect);
void InvalRgn(RgnHandle region);
void ValidRect(const Rect* rect);
