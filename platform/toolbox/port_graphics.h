#pragma once

#include "platform/drawing/graphics.h"
#include "platform/toolbox/port_painter.h"

// Native drawing on a port's pixels, in the port's coordinates and inside its clip. The port's window learns of it at
// the end.
class PortGraphics : public Graphics
{
public:
    explicit PortGraphics(GrafPort& port) : Graphics(PixelsOf(port), OriginOf(port), ClipOf(port)), m_port(port) {}

    ~PortGraphics()
    {
        const POINT origin = Origin();
        report_drawing(m_port, moved(TakeChanged(), -origin.x, -origin.y));
    }

private:
    static Surface PixelsOf(const GrafPort& port)
    {
        if (!port.portPixMap || !(*port.portPixMap)->baseAddr || (*port.portPixMap)->pixelSize != 32)
            return {};
        const PixMap& map = **port.portPixMap;
        return {map.bounds.right - map.bounds.left, map.bounds.bottom - map.bounds.top, map.rowBytes / 4,
                reinterpret_cast<uint32_t*>(map.baseAddr)};
    }

    static POINT OriginOf(const GrafPort& port)
    {
        const Rect bounds = port.portPixMap ? (*port.portPixMap)->bounds : Rect{};
        return {-bounds.left, -bounds.top};
    }

    static NativeRegion ClipOf(const GrafPort& port)
    {
        NativeRegion clip = port_clip(port);
        clip.Offset(OriginOf(port).x, OriginOf(port).y);
        return clip;
    }

    GrafPort& m_port;
};

// What a port writes with.
NativeFont port_font(const GrafPort& port);
