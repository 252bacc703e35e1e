#pragma once

#include "platform/toolbox/types.h"

// Drawing of the toolbox: ports, pixel maps, pens, text, cursors. A coordinate names the corner of a pixel; the pen
// hangs right and below of it, and frames lie inside their rectangle. Nothing is antialiased but text, and inverting
// twice restores every pixel. Pixels of 32 bits are native 0xTTRRGGBB; drawing leaves their top byte alone.

struct Region;
using RgnHandle = Region**;
class PortRecorder;

// Eight rows of eight bits, the leftmost bit on top; 1 is foreground.
struct Pattern {
    uint8_t rows[8];
};

struct ColorSpec {
    int16_t value;
    RGBColor rgb;
};

struct ColorTable {
    int32_t seed;
    int16_t flags;
    int16_t size; // entries - 1
    ColorSpec table[1];
};
using CTabHandle = ColorTable**;

// `baseAddr` may be foreign memory. A map of 8 bits without a table is grey, 0 black; one of 1 bit has 1 black.
struct PixMap {
    Ptr baseAddr;
    int32_t rowBytes;
    Rect bounds; // coordinates of the buffer's first and last pixel in the port that uses the map
    int16_t pixelType;
    int16_t pixelSize; // 32, 8 or 1
    int16_t cmpCount;
    int16_t cmpSize;
    CTabHandle pmTable;
};
using PixMapHandle = PixMap**;

// Replaceable steps of drawing a picture; SetStdCProcs fills in the standard ones.
struct StdProcs {
    void (*getPic)(void* to, int16_t count); // the picture's next bytes, after its 10-byte header
};

// A drawing surface with its pen. Plain memory: a port may live in a zeroed block. A toolbox window derives from it.
struct GrafPort {
    PixMapHandle portPixMap; // where drawing and CopyBits go
    Rect portRect;
    RgnHandle visRgn, clipRgn; // local coordinates; null does not clip
    StdProcs* grafProcs;       // null: the standard ones

    Point penPlace, penSize;
    int16_t penMode;
    Pattern penPattern;
    RGBColor foreColor, backColor;
    int16_t textFont, textSize, textFace, textMode;
    int16_t textScale; // percent of the size that text is drawn with; 0 counts as 100

    // Of windows: the screen position of the map's first pixel, and what is told after each drawing (local rectangle).
    Point pixelsOnScreen;
    void (*drawn)(GrafPort* port, const Rect* changed);

    PixMapHandle ownPixMap; // made by OpenCPort
    PortRecorder* recorder; // between OpenPicture or OpenRgn and the call that closes it
};
using GrafPtr = GrafPort*;
using CGrafPtr = GrafPort*;
using GWorldPtr = GrafPort*;

struct GDevice {
    int16_t gdType;
    int16_t gdFlags;
    Rect gdRect;
    PixMapHandle gdPMap;
};
using GDHandle = GDevice**;

struct PenState {
    Point pnLoc, pnSize;
    int16_t pnMode;
    Pattern pnPat;
};

struct FontInfo {
    int16_t ascent, descent, widMax, leading;
};

// A cursor resource as it stands in memory: 1 bits of `mask` cover; `image` is black there.
struct Cursor {
    uint8_t image[32];
    uint8_t mask[32];
    Point hotSpot;
};
using CursHandle = Cursor**;

struct ColorCursor; // premultiplied pixels of any size
using CCrsrHandle = ColorCursor**;

struct QuickDrawGlobals {
    GrafPort* thePort;
    PixMap screenBits; // bounds: the whole desktop
    Cursor arrow;
    Pattern white, black, gray, ltGray, dkGray;
};
extern QuickDrawGlobals qd;

enum TransferMode : int16_t {
    srcCopy = 0,
    srcOr = 1,  // text: the letters alone
    srcXor = 2, // one-bit sources invert under their set bits
    srcBic = 3, // one-bit sources paint background under their set bits
    notSrcCopy = 4,
    patCopy = 8,
    patOr = 9,
    patXor = 10, // inverts where the pattern has a bit
    patBic = 11,
    notPatXor = 14,       // inverts where the pattern has none
    transparentCopy = 36, // leaves out source pixels of the background colour
    ditherCopy = 64
};

enum FontNumber : int16_t {
    systemFont = 0,
    applFont = 1,
    geneva = 3,
    monaco = 4,
    times = 20,
    helvetica = 21,
    symbolFont = 23
};

enum TextStyle : int16_t { plainText = 0, boldText = 1, italicText = 2, underlineText = 4 };

// Start and current port
void InitGraf(void* thePort);
void InitFonts();
void InitCursor(); // the arrow, shown
void GetPort(GrafPort** port);
void MacSetPort(GrafPort* port);

// Ports and their coordinates
void OpenCPort(GrafPort* port); // a port without pixels: black on white, plain pen, clip wide open; becomes current
void CloseCPort(GrafPort* port);
void SetPortPix(PixMapHandle pixels); // of the current port
void PortSize(int16_t width, int16_t height);
void MovePortTo(int16_t h, int16_t v);
void SetOrigin(int16_t h, int16_t v);
void GetClip(RgnHandle region);
void SetClip(RgnHandle region);
void ClipRect(const Rect* rect);
void LocalToGlobal(Point* point);
void GlobalToLocal(Point* point);

// Pixel maps, offscreen worlds, devices
PixMapHandle NewPixMap();
void DisposePixMap(PixMapHandle map); // frees the pixels too, unless baseAddr was cleared
Err NewGWorld(GWorldPtr* world, int16_t depth, const Rect* bounds, CTabHandle table, GDHandle device, uint32_t flags);
void DisposeGWorld(GWorldPtr world);
void GetGWorld(GrafPort** port, GDHandle* device);
void SetGWorld(GrafPort* port, GDHandle device);
GDHandle GetGWorldDevice(GWorldPtr world);
bool LockPixels(PixMapHandle map);
GDHandle NewGDevice(int16_t driver, int32_t mode);
GDHandle GetGDevice();
void SetGDevice(GDHandle device);
void DisposeGDevice(GDHandle device);
void MakeITable(CTabHandle table, void* inverse, int16_t resolution);

// Pen and colours
void PenNormal();
void PenSize(int16_t width, int16_t height);
void PenMode(int16_t mode);
void PenPat(const Pattern* pattern);
void GetPenState(PenState* state);
void SetPenState(const PenState* state);
void RGBForeColor(const RGBColor* colour);
void RGBBackColor(const RGBColor* colour);

// Lines and shapes; one call inverts a pixel once
void MoveTo(int16_t h, int16_t v);
void MacLineTo(int16_t h, int16_t v); // draws both end points
void MacFrameRect(const Rect* rect);
void PaintRect(const Rect* rect);
void EraseRect(const Rect* rect);
void InvertRect(const Rect* rect);
void FillRect(const Rect* rect, const Pattern* pattern);
void FrameOval(const Rect* rect);
void PaintOval(const Rect* rect);
void EraseOval(const Rect* rect);
void FrameRoundRect(const Rect* rect, int16_t ovalWidth, int16_t ovalHeight);
inline void LineTo(int16_t h, int16_t v)
{
    MacLineTo(h, v);
}
inline void FrameRect(const Rect* rect)
{
    MacFrameRect(rect);
}

// Pixels. Scaled by the nearest pixel; `to` is the current port's map or any other; `mask` may be null.
void CopyBits(const PixMap* from, const PixMap* to, const Rect* fromRect, const Rect* toRect, int16_t mode,
              RgnHandle mask);
// One-bit masks copy under their set bits, grey masks by their darkness, 32-bit masks by the darkness of each channel.
void CopyMask(const PixMap* from, const PixMap* mask, const PixMap* to, const Rect* fromRect, const Rect* maskRect,
              const Rect* toRect);

// Text: sizes in pixels; widths are whole pixels and add up
void TextFont(int16_t font);
void TextSize(int16_t size);
void TextFace(int16_t style);
void TextMode(int16_t mode);
void DrawString(ConstPascal text);
void DrawChar(int16_t character);
void DrawText(const void* text, int16_t first, int16_t count);
int16_t StringWidth(ConstPascal text);
int16_t CharWidth(uint8_t character);
int16_t TextWidth(const void* text, int16_t first, int16_t count);
void GetFNum(ConstPascal name, int16_t* font); // 0 when there is none of that name
void GetFontInfo(FontInfo* info);
int32_t GetCTSeed();

// Cursors, patterns
CursHandle MacGetCursor(int16_t id); // null when missing
CCrsrHandle GetCCursor(int16_t id);
void MacSetCursor(const Cursor* cursor);
void SetCCursor(CCrsrHandle cursor);
