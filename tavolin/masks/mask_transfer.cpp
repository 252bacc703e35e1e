#include "tavolin/masks/mask_transfer.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <vector>

namespace
{

// How much is selected, 0 to 255, whatever way round a value is stored.
int combined(int before, int added, SelectionMode operation)
{
    switch (operation) {
    case SelectionMode::Replace:
        return added;
    case SelectionMode::Add:
        return std::min(before + added, 255);
    case SelectionMode::Subtract:
        return std::max(before - added, 0);
    case SelectionMode::Intersect:
        return (before * added + 127) / 255;
    }
    return before;
}

// Channels that store the selected amount itself keep the larger one when a selection is added.
int combined_in_channel(int before, int added, SelectionMode operation, bool view_masked)
{
    return operation == SelectionMode::Add && !view_masked ? std::max(before, added)
                                                           : combined(before, added, operation);
}

// From a stored value to the selected amount, and back.
int amount(int value, bool view_masked)
{
    return view_masked ? 255 - value : value;
}

bool has_pixels(const picture& document, const mask_channel& channel)
{
    return database_ref_is_valid(document.pixels) && database_ref_is_valid(channel.database);
}

// `read` tells how much of each pixel of a row is to be selected.
template <class Read>
void combine_selection(picture& document, SelectionMode operation, const Read& read)
{
    const int count = document.width;
    std::vector<uint32_t> selection(static_cast<size_t>(count));
    std::vector<uint8_t> selected(selection.size());
    for (int v = 0; v < document.height; ++v) {
        document.pixels->pb_get(v, 0, count, selection.data());
        read(v, selected);
        for (size_t i = 0; i < selected.size(); ++i)
            selection[i] = uint32_t(255 - combined(255 - int(selection[i] >> 24), selected[i], operation)) << 24;
        document.pixels->pb_put_alpha(v, 0, count, selection.data());
    }
}

} // namespace

bool mask_to_channel(const picture& document, mask_channel& channel, const Rect& rect, SelectionMode operation)
{
    const Rect area = common_rect(rect, document.Whole());
    if (!has_pixels(document, channel))
        return false;
    if (is_empty_rect(area))
        return true;
    const int count = rect_width(area);
    std::vector<uint32_t> selection(count);
    std::vector<uint8_t> values(count);
    for (int v = area.top; v < area.bottom; ++v) {
        document.pixels->pb_get(v, area.left, count, selection.data());
        channel.database->pb_get_mask_packed(v, area.left, count, values.data(), false);
        for (int i = 0; i < count; ++i) {
            const int before = amount(values[i], channel.view_masked);
            const int selected = 255 - int(selection[i] >> 24);
            values[i] = uint8_t(
                amount(combined_in_channel(before, selected, operation, channel.view_masked), channel.view_masked));
        }
        channel.database->pb_put_mask_packed(v, area.left, count, values.data());
    }
    return true;
}

bool channel_to_mask(picture& document, const mask_channel& channel, SelectionMode operation)
{
    if (!has_pixels(document, channel))
        return false;
    combine_selection(document, operation, [&](int v, std::vector<uint8_t>& selected) {
        channel.database->pb_get_mask_packed(v, 0, int(selected.size()), selected.data(), false);
        if (channel.view_masked)
            std::ranges::transform(selected, selected.begin(), [](uint8_t value) { return uint8_t(255 - value); });
    });
    return true;
}

void copy_layer_mask_to_selection(canvas& document, const layer_mask_channel& mask, SelectionMode operation)
{
    combine_selection(document, operation, [&](int v, std::vector<uint8_t>& selected) {
        read_layer_mask_block(mask, {int16_t(v), 0, int16_t(v + 1), document.width}, selected.data());
    });
}

void selection_to_layer_mask(const canvas& document, layer_mask_channel& mask, SelectionMode operation)
{
    const Rect covered = mask_channel_get_bounds(mask);
    const Rect area = common_rect(covered, document.Whole());
    if (is_empty_rect(area))
        return;
    const int count = rect_width(area), left = area.left - covered.left;
    std::vector<uint32_t> selection(static_cast<size_t>(count));
    std::vector<uint8_t> values(selection.size());
    for (int v = area.top; v < area.bottom; ++v) {
        document.pixels->pb_get(v, area.left, count, selection.data());
        mask.database->pb_get_mask_packed(v - covered.top, left, count, values.data(), false);
        for (size_t i = 0; i < values.size(); ++i)
            values[i] = uint8_t(combined(values[i], 255 - int(selection[i] >> 24), operation));
        mask.database->pb_put_mask_packed(v - covered.top, left, count, values.data());
    }
}

void layer_to_selection(canvas& document, const picture& covering, SelectionMode operation)
{
    std::vector<uint32_t> pixels(size_t(document.width));
    combine_selection(document, operation, [&](int v, std::vector<uint8_t>& selected) {
        std::ranges::fill(selected, uint8_t(0));
        const DocumentRun run = {v, 0, document.width};
        const DocumentRun::Part part = run.Inside(covering.bounds);
        if (part.count == 0)
            return;
        read_painted_run(covering, run.From(part), pixels.data());
        for (int i = 0; i < part.count; ++i)
            selected[size_t(part.start + i)] = uint8_t(255 - (pixels[size_t(i)] >> 24));
    });
}

uint32_t sample_channel_bilinear(const PictureRecord* owner, const mask_channel* channel, Fixed x, Fixed y)
{
    const auto inside = [](Fixed position, int size) {
        const int64_t last = size * int64_t(65536) - 65537;
        return int(std::clamp<int64_t>(position - 0x8000, 0, std::max<int64_t>(last, 0)));
    };
    x = inside(x, owner->width);
    y = inside(y, owner->height);
    const auto value = [&](int h, int v) {
        return int(sample_channel_nearest(owner, channel, (x >> 16) + h, (y >> 16) + v) >> 24);
    };
    const auto mixed = [](int a, int b, int fraction) { return a + ((b - a) * (fraction & 0xFFFE) >> 16); };
    const int left = mixed(value(0, 0), value(0, 1), y & 0xFFFF);
    const int right = mixed(value(1, 0), value(1, 1), y & 0xFFFF);
    return uint32_t(mixed(left, right, x & 0xFFFF)) << 24;
}

uint32_t sample_channel_nearest(const PictureRecord* owner, const mask_channel* channel, int x, int y)
{
    wrap_or_clamp_pixel_position(x, y, *owner);
    return channel->database->GetMaskPixel(y, x);
}

void flip_channel_horizontal(const canvas& document, mask_channel* channel)
{
    std::vector<uint8_t> row(size_t(document.width));
    for (int v = 0; v < document.height; ++v) {
        channel_get_mask_packed(channel, v, 0, document.width, row.data());
        std::ranges::reverse(row);
        channel->database->pb_put_mask_packed(v, 0, document.width, row.data());
    }
}

void flip_channel_vertical(const canvas& document, mask_channel* channel)
{
    std::vector<uint8_t> upper(size_t(document.width)), lower(upper);
    for (int top = 0, bottom = document.height - 1; top < bottom; ++top, --bottom) {
        channel_get_mask_packed(channel, top, 0, document.width, upper.data());
        channel_get_mask_packed(channel, bottom, 0, document.width, lower.data());
        channel->database->pb_put_mask_packed(top, 0, document.width, lower.data());
        channel->database->pb_put_mask_packed(bottom, 0, document.width, upper.data());
    }
}
