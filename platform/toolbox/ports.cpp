#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"

#include <algorithm>

// Ports with their pens and coordinates, pixel maps, offscreen worlds.

QuickDrawGlobals qd = {
    nullptr,
    {},
    // The arrow: its outline is covered by the mask, one pixel wider than the black inside.
    {{0x00, 0x00, 0x40, 0x00, 0x60, 0x00, 0x70, 0x00, 0x78, 0x00, 0x7C, 0x00, 0x7E, 0x00, 0x7F, 0x00,
      0x7F, 0x80, 0x7C, 0x00, 0x6C, 0x00, 0x46, 0x00, 0x06, 0x00, 0x03, 0x00, 0x03, 0x00, 0x00, 0x00},
     {0xC0, 0x00, 0xE0, 0x00, 0xF0, 0x00, 0xF8, 0x00, 0xFC, 0x00, 0xFE, 0x00, 0xFF, 0x00, 0xFF, 0x80,
      0xFF, 0xC0, 0xFF, 0xE0, 0xFE, 0x00, 0xEF, 0x00, 0xCF, 0x00, 0x87, 0x80, 0x07, 0x80, 0x03, 0x80},
     {1, 1}},
    {{0, 0, 0, 0, 0, 0, 0, 0}},
    {{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}},
    {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}},
    {{0x88, 0x22, 0x88, 0x22, 0x88, 0x22, 0x88, 0x22}},
    {{0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD, 0x77, 0xDD}},
};

namespace
{
GDHandle current_device = nullptr;

constexpr Rect wide_open = {-16383, -16383, 16383, 16383};

void set_plain_pen(GrafPort& port)
{
    port.penSize = {1, 1};
    port.penMode = patCopy;
    port.penPattern = qd.black;
}

int32_t row_bytes(int32_t width, int16_t depth)
{
    return depth == 32 ? width * 4 : (width * depth + 31) / 32 * 4;
}
} // namespace

GrafPort& current_port()
{
    static GrafPort nowhere{};
    if (qd.thePort)
        return *qd.thePort;
    if (nowhere.penSize.h == 0)
        set_plain_pen(nowhere);
    return nowhere;
}

void InitGraf(void*)
{
    const SIZE desktop = screen_size();
    qd.screenBits.bounds = {0, 0, int16_t(desktop.cy), int16_t(desktop.cx)};
    qd.screenBits.pixelType = 16;
    qd.screenBits.pixelSize = 32;
}

void InitFonts() {}

void GetPort(GrafPort** port)
{
    *port = qd.thePort;
}

void MacSetPort(GrafPort* port)
{
    qd.thePort = port;
}

void OpenCPort(GrafPort* port)
{
    *port = GrafPort{};
    port->ownPixMap = port->portPixMap = NewPixMap();
    port->portRect = qd.screenBits.bounds;
    port->visRgn = NewRgn();
    port->clipRgn = NewRgn();
    RectRgn(port->visRgn, &wide_open);
    RectRgn(port->clipRgn, &wide_open);
    set_plain_pen(*port);
    port->backColor = {0xFFFF, 0xFFFF, 0xFFFF};
    port->textMode = srcOr;
    qd.thePort = port;
}

void CloseCPort(GrafPort* port)
{
    if (!port)
        return;
    DisposeRgn(port->visRgn);
    DisposeRgn(port->clipRgn);
    DisposeHandle(plain_handle(port->ownPixMap));
    port->visRgn = port->clipRgn = nullptr;
    port->ownPixMap = port->portPixMap = nullptr;
    if (qd.thePort == port)
        qd.thePort = nullptr;
}

void SetPortPix(PixMapHandle pixels)
{
    current_port().portPixMap = pixels;
}

void PortSize(int16_t width, int16_t height)
{
    Rect& rect = current_port().portRect;
    rect.right = int16_t(rect.left + width);
    rect.bottom = int16_t(rect.top + height);
}

void MovePortTo(int16_t h, int16_t v)
{
    GrafPort& port = current_port();
    if (!port.portPixMap)
        return;
    Rect& bounds = (*port.portPixMap)->bounds;
    MacOffsetRect(&bounds, int16_t(port.portRect.left - h - bounds.left), int16_t(port.portRect.top - v - bounds.top));
}

void SetOrigin(int16_t h, int16_t v)
{
    GrafPort& port = current_port();
    const auto dh = int16_t(h - port.portRect.left), dv = int16_t(v - port.portRect.top);
    MacOffsetRect(&port.portRect, dh, dv);
    if (port.portPixMap)
        MacOffsetRect(&(*port.portPixMap)->bounds, dh, dv);
    if (port.visRgn)
        OffsetRgn(port.visRgn, dh, dv);
}

void GetClip(RgnHandle region)
{
    if (current_port().clipRgn)
        CopyRgn(current_port().clipRgn, region);
    else
        RectRgn(region, &wide_open);
}

void SetClip(RgnHandle region)
{
    GrafPort& port = current_port();
    if (!port.clipRgn)
        port.clipRgn = NewRgn();
    CopyRgn(region, port.clipRgn);
}

void ClipRect(const Rect* rect)
{
    GrafPort& port = current_port();
    if (!port.clipRgn)
        port.clipRgn = NewRgn();
    RectRgn(port.clipRgn, rect);
}

namespace
{
// From the port's coordinates to the screen's.
Point screen_offset(const GrafPort& port)
{
    const Rect bounds = port.portPixMap ? (*port.portPixMap)->bounds : Rect{};
    return {int16_t(port.pixelsOnScreen.v - bounds.top), int16_t(port.pixelsOnScreen.h - bounds.left)};
}
} // namespace

void LocalToGlobal(Point* point)
{
    const Point offset = screen_offset(current_port());
    *point = {int16_t(point->v + offset.v), int16_t(point->h + offset.h)};
}

void GlobalToLocal(Point* point)
{
    const Point offset = screen_offset(current_port());
    *point = {int16_t(point->v - offset.v), int16_t(point->h - offset.h)};
}

// Pixel maps and offscreen worlds

PixMapHandle NewPixMap()
{
    const auto map = reinterpret_cast<PixMapHandle>(NewHandleClear(sizeof(PixMap)));
    if (map) {
        (*map)->pixelType = 16;
        (*map)->pixelSize = 32;
        (*map)->cmpCount = 3;
        (*map)->cmpSize = 8;
    }
    return map;
}

void DisposePixMap(PixMapHandle map)
{
    if (!map)
        return;
    DisposePtr((*map)->baseAddr);
    DisposeHandle(plain_handle((*map)->pmTable));
    DisposeHandle(plain_handle(map));
}

namespace
{
constexpr Err out_of_memory = -108, bad_parameter = -50;

CTabHandle copy_of(CTabHandle table)
{
    if (!table)
        return nullptr;
    const Handle copy = NewHandle(0);
    PtrAndHand(*table, copy, GetHandleSize(plain_handle(table)));
    return reinterpret_cast<CTabHandle>(copy);
}
} // namespace

Err NewGWorld(GWorldPtr* world, int16_t depth, const Rect* bounds, CTabHandle table, GDHandle, uint32_t)
{
    *world = nullptr;
    if (depth == 0 || depth == 16)
        depth = 32;
    const int32_t width = bounds->right - bounds->left, height = bounds->bottom - bounds->top;
    if (width <= 0 || height <= 0 || (depth != 32 && depth != 8 && depth != 1))
        return bad_parameter;

    auto* port = reinterpret_cast<GrafPort*>(NewPtrClear(sizeof(GrafPort)));
    const Ptr pixels = NewPtrClear(int64_t(row_bytes(width, depth)) * height);
    if (!port || !pixels) {
        DisposePtr(reinterpret_cast<Ptr>(port));
        DisposePtr(pixels);
        return out_of_memory;
    }
    GrafPort* const previous = qd.thePort;
    OpenCPort(port);
    PixMap& map = **port->portPixMap;
    map.baseAddr = pixels;
    map.rowBytes = row_bytes(width, depth);
    map.bounds = port->portRect = *bounds;
    map.pixelSize = depth;
    map.pmTable = depth == 8 ? copy_of(table) : nullptr;
    EraseRect(bounds);
    qd.thePort = previous;
    *world = port;
    return 0;
}

void DisposeGWorld(GWorldPtr world)
{
    if (!world)
        return;
    if (world->ownPixMap) {
        DisposePtr((*world->ownPixMap)->baseAddr);
        DisposeHandle(plain_handle((*world->ownPixMap)->pmTable));
    }
    CloseCPort(world);
    DisposePtr(reinterpret_cast<Ptr>(world));
}

void GetGWorld(GrafPort** port, GDHandle* device)
{
    *port = qd.thePort;
    if (device)
        *device = current_device;
}

void SetGWorld(GrafPort* port, GDHandle device)
{
    qd.thePort = port;
    current_device = device;
}

GDHandle GetGWorldDevice(GWorldPtr)
{
    return current_device;
}

bool LockPixels(PixMapHandle map)
{
    return map && (*map)->baseAddr;
}

// Devices are kept and restored; drawing goes by the port's map alone.

GDHandle NewGDevice(int16_t, int32_t)
{
    const auto device = reinterpret_cast<GDHandle>(NewHandleClear(sizeof(GDevice)));
    if (device)
        (*device)->gdPMap = NewPixMap();
    return device;
}

GDHandle GetGDevice()
{
    return current_device;
}

void SetGDevice(GDHandle device)
{
    current_device = device;
}

void DisposeGDevice(GDHandle device)
{
    if (!device)
        return;
    DisposePixMap((*device)->gdPMap);
    DisposeHandle(plain_handle(device));
    if (current_device == device)
        current_device = nullptr;
}

void MakeITable(CTabHandle, void*, int16_t) {}

int32_t GetCTSeed()
{
    static int32_t seed = 1024; // smaller ones belong to stored tables
    return ++seed;
}

// Pen and colours

void PenNormal()
{
    set_plain_pen(current_port());
}

void PenSize(int16_t width, int16_t height)
{
    current_port().penSize = {height, width};
}

void PenMode(int16_t mode)
{
    current_port().penMode = mode;
}

void PenPat(const Pattern* pattern)
{
    current_port().penPattern = *pattern;
}

void GetPenState(PenState* state)
{
    const GrafPort& port = current_port();
    *state = {port.penPlace, port.penSize, port.penMode, port.penPattern};
}

void SetPenState(const PenState* state)
{
    GrafPort& port = current_port();
    port.penPlace = state->pnLoc;
    port.penSize = state->pnSize;
    port.penMode = state->pnMode;
    port.penPattern = state->pnPat;
}

void RGBForeColor(const RGBColor* colour)
{
    current_port().foreColor = *colour;
}

void RGBBackColor(const RGBColor* colour)
{
    current_port().backColor = *colour;
}

void MoveTo(int16_t h, int16_t v)
{
    current_port().penPlace = {v, h};
}
