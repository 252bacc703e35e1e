#pragma once

#include "platform/toolbox/regions.h"

#include <vector>

// A port with pixels of its own that is current while it lives.
class OffscreenPort
{
public:
    explicit OffscreenPort(int16_t width = 40, int16_t height = 30, int16_t depth = 32)
    {
        const Rect bounds = {0, 0, height, width};
        NewGWorld(&m_world, depth, &bounds, nullptr, nullptr, 0);
        MacSetPort(m_world);
    }
    ~OffscreenPort()
    {
        MacSetPort(nullptr);
        DisposeGWorld(m_world);
    }

    GrafPort& Port() { return *m_world; }
    PixMap& Map() { return **m_world->portPixMap; }
    uint32_t& Pixel(int h, int v)
    {
        return reinterpret_cast<uint32_t*>(Map().baseAddr +
                                           (v - Map().bounds.top) * Map().rowBytes)[h - Map().bounds.left];
    }

    std::vector<uint8_t> Copy()
    {
        const int height = Map().bounds.bottom - Map().bounds.top;
        return {Map().baseAddr, Map().baseAddr + ptrdiff_t(height) * Map().rowBytes};
    }

private:
    GWorldPtr m_world = nullptr;
};
