#include "tavolin/effects/strength_map.h"

#include "bristlon/store/clone.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/paper_grain.h"

#include "riplib/picture_database.h"

#include <algorithm>

namespace
{

constexpr int16_t line_in_menu = 5;

const channel_item* channel_of(const canvas& document, int16_t source)
{
    return get_channel_by_index(document, source - line_in_menu, false);
}

bool exists_in(const canvas* document, int16_t source)
{
    if (source == int16_t(StrengthSource::CloneLuminance))
        return clone_points().clone_source != nullptr;
    return source < line_in_menu ? source > 0 : document && channel_of(*document, source);
}

enum class Threads { One, All }; // not all sources can be read by several

// Rows of the area, or pieces of them, which `fill` gets with their places in the document.
template <class Fill>
void fill_rows(std::vector<uint8_t>& values, const Rect& area, const EffectSurface& surface, Threads threads,
               const Fill& fill)
{
    const size_t width = size_t(rect_width(area));
    const Point origin = surface.Origin();
    ThreadErrors errors;
#pragma omp parallel for schedule(static) if (threads == Threads::All)
    for (int v = area.top; v < area.bottom; ++v)
        errors.Try([&] {
            const std::span row(&values[size_t(v - area.top) * width], width);
            for_each_repeated_run(surface, v, area.left, int(width), [&](int line, int h, int before, int count) {
                fill(line + origin.v, h + origin.h, row.subspan(size_t(before), size_t(count)));
            });
        });
    errors.Rethrow();
}

void read_channel(const canvas& document, const channel_item& item, int v, int h, std::span<uint8_t> values)
{
    if (item.kind != ChannelKind::LayerTransparency) {
        const MaskValues mask(document, &item);
        if (mask.Exist())
            mask.Read(v, h, int(values.size()), values.data());
        return;
    }
    const auto* const layer = dynamic_cast<const picture*>(item.layer);
    if (!layer)
        return;
    std::vector<uint32_t> pixels(values.size());
    read_layer_row(layer, v - layer->origin_v, h - layer->origin_h, int(pixels.size()), pixels.data());
    std::ranges::transform(pixels, values.begin(), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
}

} // namespace

int16_t strength_source_of_choice(int16_t choice, int16_t first_channel)
{
    return to_short(std::max<int>(choice, 0) + int(StrengthSource::FirstChannel) - first_channel);
}

bool strength_source_exists(int16_t source)
{
    return exists_in(current_document(), source);
}

int16_t strength_source_at_hand(int16_t source, StrengthSource instead)
{
    const bool gone = source == int16_t(StrengthSource::CloneLuminance) && !strength_source_exists(source);
    return gone ? int16_t(instead) : source;
}

StrengthMap::StrengthMap(const EffectSurface& surface, int16_t source) : StrengthMap(surface, source, surface.Area()) {}

StrengthMap::StrengthMap(const EffectSurface& surface, int16_t source, const Rect& area) : m_area(area)
{
    if (source == int16_t(StrengthSource::Uniform) || !exists_in(surface.Document(), source))
        return;
    m_values.resize(size_t(rect_width(m_area)) * size_t(rect_height(m_area)));
    const Point origin = surface.Origin();
    switch (StrengthSource(source)) {
    case StrengthSource::Paper:
        fill_rows(m_values, m_area, surface, Threads::All, [](int v, int h, std::span<uint8_t> values) {
            get_document_grain_run(v, h, int(values.size()), values.data());
        });
        break;
    case StrengthSource::Luminance:
        fill_rows(m_values, m_area, surface, Threads::All, [&](int v, int h, std::span<uint8_t> values) {
            std::vector<uint32_t> pixels(values.size());
            surface.Read(v - origin.v, h - origin.h, pixels);
            std::ranges::transform(pixels, values.begin(), luminance_of);
        });
        break;
    case StrengthSource::CloneLuminance:
        fill_rows(m_values, m_area, surface, Threads::One, [](int v, int h, std::span<uint8_t> values) {
            std::vector<uint32_t> pixels(values.size());
            clone_get_lum(to_short(v), to_short(h), to_short(int(pixels.size())), pixels.data());
            std::ranges::transform(pixels, values.begin(), luminance_of);
        });
        break;
    default:
        fill_rows(m_values, m_area, surface, Threads::One,
                  [&document = *surface.Document(), &item = *channel_of(*surface.Document(), source)](
                      int v, int h, std::span<uint8_t> values) { read_channel(document, item, v, h, values); });
    }
}

std::span<const uint8_t> StrengthMap::Row(int v) const
{
    const size_t width = size_t(rect_width(m_area));
    return m_values.empty() ? std::span<const uint8_t>() : std::span(&m_values[size_t(v - m_area.top) * width], width);
}
