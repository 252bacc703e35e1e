#include "tavolin/document/compositing/relief_weight.h"

#include "platform/renderer/depth.h"
#include "tavolin/document/layer.h"

ReliefWeight::ReliefWeight(const layer& object)
    : opacity(object.opacity), by_coverage(object.depth_method == replacing_depth)
{
}

void ReliefWeight::Apply(const uint8_t* mask, uint32_t* heights, uint32_t* pixels, int count) const
{
    if (!mask && opacity == 0xFFFF)
        return;
    for (int i = 0; i < count; ++i) {
        const int64_t weight = mask ? int64_t(opacity) * mask[i] / 255 : opacity;
        if (!by_coverage) {
            const int64_t height = int64_t(heights[i] & 0xFFFF) - flat_depth;
            heights[i] = uint32_t(flat_depth + height * weight / 0xFFFF);
        } else if (pixels) {
            const int64_t coverage = (255 - (pixels[i] >> 24)) * weight / 0xFFFF;
            pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(255 - coverage) << 24;
        }
    }
}
