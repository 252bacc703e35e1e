#pragma once

#include "platform/toolbox/quickdraw.h"

// Recorded drawing. The data behind a picture's 10-byte header is big-endian commands of version 1 or 2, or one bitmap.

struct Picture {
    int16_t picSize; // low 16 bits of the length; unreliable
    Rect picFrame;
};
using PicHandle = Picture**;

// Until ClosePicture all drawing of the current port is recorded and nothing reaches its pixels.
PicHandle OpenPicture(const Rect* frame);
void ClosePicture();
void PicComment(int16_t kind, int16_t size, Handle data);

PicHandle GetPicture(int16_t id); // null when missing
void KillPicture(PicHandle picture);

// Scales the picture's frame to the rectangle. Pixels that the picture doesn't draw stay as they are. Data comes from
// the port's `getPic` when that is replaced; damaged data ends the drawing.
void DrawPicture(PicHandle picture, const Rect* to);

void SetStdCProcs(StdProcs* procedures);

// Like OpenPicture, but what is drawn becomes one bitmap, as other programs take it from the clipboard.
PicHandle Qmw_OpenScrapPict(const Rect* frame);

// A picture that holds one bitmap.
class NativeBitmap;
PicHandle picture_from_bitmap(const NativeBitmap& bitmap);

// The other way round: what the picture draws on white, opaque. Empty when there is no memory.
NativeBitmap bitmap_of_picture(PicHandle picture, int16_t width, int16_t height);
