#include "tavolin/effects/tonal/tone_histogram.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_target.h"

#include <vector>

namespace
{

void count_row(std::span<const uint32_t> pixels, ToneHistogram& tones)
{
    constexpr uint32_t clear = 0xFF000000;
    for (const uint32_t pixel : pixels) {
        if (pixel >= clear)
            continue;
        ++tones.red[pixel >> 16 & 0xFF];
        ++tones.green[pixel >> 8 & 0xFF];
        ++tones.blue[pixel & 0xFF];
        ++tones.luminance[size_t(luminance(pixel))];
    }
}

} // namespace

std::optional<ToneHistogram> measure_tones(const EffectTarget& target)
{
    constexpr int16_t messages = 1, progress_title = 167;
    const BusyCursor busy;
    const ProgressScope progress(indexed_text(messages, progress_title));
    const Rect area = target.Area();
    ToneHistogram tones;
    std::vector<uint32_t> row(size_t(rect_width(area)));
    bool stopped = false;
    for (int v = area.top; v < area.bottom && !stopped; ++v) {
        target.Read(v, area.left, row);
        count_row(row, tones);
        stopped = progress_update(float(v - area.top) / float(rect_height(area)), true);
    }
    return stopped ? std::nullopt : std::optional(tones);
}
