#pragma once

#include <memory>
#include <vector>

#include "riplib/rip.h"

struct DisposePicture {
    void operator()(IPictureDatabase* picture) const { picture->dispose_database(); }
};
using Picture = std::unique_ptr<IPictureDatabase, DisposePicture>;

inline Picture make_picture(int width, int height, uint32_t constant = 0xFF000000)
{
    return Picture(RIP_instance().CreatePictureDatabase(width, height, constant));
}

inline std::vector<uint32_t> row_of(const IPictureDatabase& picture, int v, int h, int count)
{
    std::vector<uint32_t> pixels(size_t(count), 0xDEADBEEF);
    picture.pb_get(v, h, count, pixels.data());
    return pixels;
}

// Gives tiles a small budget, so that they have to go to disk, and the machine's own one afterwards.
class SmallBudget
{
public:
    explicit SmallBudget(int percent_of_72_tiles)
    {
        RIP_instance().GetTileManager().SetPhysicalMemory(0x1000000);
        RIP_instance().SetPhysicalMemoryUsage(percent_of_72_tiles);
    }
    ~SmallBudget()
    {
        RIP_instance().GetTileManager().SetPhysicalMemory(uint64_t(4) << 30);
        RIP_instance().SetPhysicalMemoryUsage(75);
    }
};
