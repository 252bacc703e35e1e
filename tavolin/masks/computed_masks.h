#pragma once

#include <cstdint>
#include <functional>
#include <span>

struct canvas;
struct picture;

// Masks whose values are computed from pixels: of the current layer, or else of the document.

// A run of pixels and the values that it gives. Its place is that in the document.
struct ComputedRun {
    int row, column;
    std::span<const uint32_t> pixels;
    std::span<uint8_t> values;
};
using ComputeValues = std::function<void(const ComputedRun& run)>;

// Each makes one undo step; that of a new channel is named so. False: nothing has changed, perhaps because the painter
// stopped it.
bool compute_selection(canvas& document, const picture& source, int16_t name_id, const ComputeValues& compute);

enum class ChannelTarget { CurrentOrNew, New };
bool compute_channel(canvas& document, const picture& source, int16_t name_id, ChannelTarget target,
                     const ComputeValues& compute);
