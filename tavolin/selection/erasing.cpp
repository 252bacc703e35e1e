#include "tavolin/selection/erasing.h"

#include "platform/renderer/density_tables.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/water_color_layer.h"

#include <bit>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

namespace
{

// What stays of each pixel, from 0 to 255: what selections protect.
using KeptRow = std::vector<uint8_t>;

uint32_t kept_colour(uint32_t pixel, uint32_t colour, uint8_t kept)
{
    return (pixel & 0xFF000000) | blend_pixels(colour, pixel, uint16_t(kept * 257));
}

uint32_t kept_layer_pixel(uint32_t pixel, uint32_t colour, uint8_t kept)
{
    const int transparency = int(pixel >> 24), cleared = int(colour >> 24);
    if (kept == 0 || (kept < 255 && transparency == 255))
        return colour;
    if (kept == 255)
        return pixel;
    const int left = cleared + ((kept * (transparency - cleared) + 128) >> 8);
    return (pixel & 0xFFFFFF) | uint32_t(left) << 24;
}

uint32_t kept_density(uint32_t word, uint8_t kept)
{
    PackedDensity density(word);
    density.red = density.red * kept / 255;
    density.green = density.green * kept / 255;
    density.blue = density.blue * kept / 255;
    return density.Word();
}

uint32_t kept_water(uint32_t word, uint8_t kept)
{
    return std::bit_cast<uint32_t>(std::bit_cast<float>(word) * float(kept) / 255);
}

uint32_t kept_ink(uint32_t word, uint8_t kept)
{
    constexpr float none = -0.5f;
    return std::bit_cast<uint32_t>(none + (std::bit_cast<float>(word) - none) * float(kept) / 255);
}

// Wet paint on other pictures: colours that thin out as densities.
uint32_t kept_wet_paint(uint32_t word, uint8_t kept)
{
    if (kept == 0 || word == 0)
        return 0;
    const int16_t* const density = getAbsorptionTable();
    const uint8_t* const channel = getDensityTable();
    uint32_t thinned = word & 0xFF000000;
    for (const int shift : {0, 8, 16})
        thinned |= uint32_t(channel[kept * density[word >> shift & 0xFF] / 255]) << shift;
    return thinned;
}

uint32_t kept_depth(uint32_t word, uint8_t kept, uint32_t flat)
{
    const int from = int(flat & 0xFFFF), height = int(word & 0xFFFF);
    return (word & 0xFFFF0000) | uint32_t(from + (height - from) * kept / 255);
}

class Eraser
{
public:
    Eraser(canvas& document, picture& target, const Rect& area, ErasedPart part)
        : m_document(document),
          m_target(target),
          m_area(area),
          m_part(part),
          m_row(rect_width(area)),
          m_kept(m_row.size())
    {
    }

    template <class Keep, class Differ = std::not_equal_to<uint32_t>>
    void Thin(const picture_database& database, const Keep& keep, const Differ& differ = {})
    {
        if (!database_ref_is_valid(database))
            return;
        for (int v = m_area.top; v < m_area.bottom; ++v) {
            ReadKept(v);
            database->pb_get(v, m_area.left, int(m_row.size()), m_row.data());
            for (size_t i = 0; i < m_row.size(); ++i)
                if (m_kept[i] < 255) {
                    const uint32_t before = std::exchange(m_row[i], keep(m_row[i], m_kept[i]));
                    m_has_changed = m_has_changed || differ(m_row[i], before);
                }
            database->pb_put(v, m_area.left, int(m_row.size()), m_row.data());
        }
    }

    void Flatten()
    {
        if (!database_ref_is_valid(m_target.depth_plane))
            return;
        const uint32_t flat = m_target.depth_plane->GetConstValue();
        Thin(m_target.depth_plane, [flat](uint32_t word, uint8_t kept) { return kept_depth(word, kept, flat); });
    }

    bool HasChanged() const { return m_has_changed; }

private:
    void ReadKept(int v)
    {
        if (m_part == ErasedPart::WholeRectangle)
            return;
        m_row.resize(m_kept.size());
        m_document.pixels->pb_get_extended(v + m_target.origin_v, m_area.left + m_target.origin_h, int(m_row.size()),
                                           m_row.data());
        for (size_t i = 0; i < m_row.size(); ++i)
            m_kept[i] = uint8_t(m_row[i] >> 24);
        if (m_part == ErasedPart::NotSelected)
            KeepSelected(v);
    }

    // Nothing is selected beyond the document.
    void KeepSelected(int v)
    {
        const DocumentRun run = {v + m_target.origin_v, m_area.left + m_target.origin_h, int(m_kept.size())};
        const DocumentRun::Part inside = run.Inside(m_document.Whole());
        for (int i = 0; i < run.count; ++i)
            m_kept[i] = i >= inside.start && i < inside.start + inside.count ? uint8_t(255 - m_kept[i]) : 0;
    }

    canvas& m_document;
    picture& m_target;
    const Rect m_area;
    const ErasedPart m_part;
    std::vector<uint32_t> m_row;
    KeptRow m_kept;
    bool m_has_changed = false;
};

} // namespace

bool erase_selected_area(canvas& document, picture& target, const Rect& erased, uint32_t colour, ErasedPart part)
{
    const Rect area = common_rect(erased, target.Whole());
    if (is_empty_rect(area))
        return false;
    const BusyCursor busy;
    Eraser eraser(document, target, area, part);
    if (target.type == CruiserType::WaterColor) {
        eraser.Thin(target.wet_plane, kept_water);
        eraser.Thin(target.depth_plane, kept_density);
        eraser.Thin(target.digital_wet_plane, kept_density);
        static_cast<water_color_layer&>(target).RenderDensity(&area, true);
        return eraser.HasChanged();
    }
    if (target.type == CruiserType::LiquidInk) {
        eraser.Thin(target.depth_plane, kept_ink);
        static_cast<liquid_ink_layer&>(target).RenderRect(&area);
        return eraser.HasChanged();
    }
    if (&target == &document)
        eraser.Thin(target.pixels, [colour](uint32_t pixel, uint8_t kept) { return kept_colour(pixel, colour, kept); });
    else
        eraser.Thin(
            target.pixels, [colour](uint32_t pixel, uint8_t kept) { return kept_layer_pixel(pixel, colour, kept); },
            [shows_clear = !static_cast<layer&>(target).masking_on](uint32_t a, uint32_t b) {
                return a != b && (shows_clear || (a & b) >> 24 != 0xFF);
            });
    eraser.Flatten();
    eraser.Thin(target.digital_wet_plane, kept_wet_paint);
    return eraser.HasChanged();
}

void flatten_selected_relief(canvas& document, picture& target, const Rect& flattened)
{
    Eraser(document, target, common_rect(flattened, target.Whole()), ErasedPart::Selected).Flatten();
}
