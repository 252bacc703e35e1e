#include "tavolin/base/toolbox/volumes.h"

#include "nxcore/files/volume.h"
#include "platform/toolbox/files.h"

uint64_t volume_capacity(int16_t volume)
{
    uint8_t name[256] = {};
    TNxVolume capacity;
    const bool known = PBHGetVInfoSync(volume, name) == 0 && capacity.SetFromPath(name) == 0;
    return known ? capacity.totalBytes : 0;
}
