#include "tavolin/effects/surface/woodcut.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/float_field.h"
#include "tavolin/effects/multi_scale_filter.h"
#include "tavolin/effects/surroundings.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>

namespace
{

std::vector<uint32_t> colours_of_set()
{
    std::vector<uint32_t> colours;
    for (const ColourSquare& square : color_set().squares)
        if (colours.size() < most_woodcut_colours)
            colours.push_back(square.rgb & 0xFFFFFF);
    return colours;
}

uint32_t seen_on_white(uint32_t pixel)
{
    const OverWhite seen = split_pixel_over_white(pixel);
    return pack_pixel(0, seen.red, seen.green, seen.blue);
}

std::vector<uint32_t> colours_of_picture(const EffectTarget& target, size_t most)
{
    const Rect& area = target.Area();
    ColourHistogram histogram;
    std::vector<uint32_t> row(size_t(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        target.Read(v, area.left, row);
        std::ranges::transform(row, row.begin(), seen_on_white);
        histogram.Add(row);
    }
    std::vector<uint32_t> colours = histogram.Palette(most);
    for (uint32_t& colour : colours)
        colour &= 0xFFFFFF;
    return colours;
}

// Neighbours often have the same colour, and shapes come back in the next rows.
class PrintedColours
{
public:
    explicit PrintedColours(const Woodcut& woodcut) : m_woodcut(woodcut) { m_known.fill({no_colour, 0}); }

    uint32_t Of(uint32_t colour)
    {
        colour &= 0xFFFFFF;
        auto& [known, printed] = m_known[(colour ^ colour >> 7 ^ colour >> 14) % m_known.size()];
        if (known != colour) {
            known = colour;
            printed = m_woodcut.printed[nearest_colour(m_woodcut.matched, colour)];
        }
        return printed;
    }

private:
    static constexpr uint32_t no_colour = 0xFFFFFFFF;

    const Woodcut& m_woodcut;
    std::array<std::pair<uint32_t, uint32_t>, 512> m_known;
};

// Plain parts of a picture lie right between black and white. This much lets them stay white.
constexpr float for_white = 1e-4f;
constexpr float threshold = 0.5f - for_white;

// What lies above the threshold stays white. Nothing: the painter stopped it.
std::optional<FloatField> cut_dark_shapes(EffectSurface& surface, const Woodcut& woodcut)
{
    constexpr int most_passes = 20, around = 128;
    const int passes = std::clamp<int>(woodcut.erosion_time, 0, most_passes);
    const float low = 0.2f * woodcut.heaviness + 0.275f - for_white, high = low + 0.25f;
    FloatField field(surface, grey_on_white, around);
    field.RaiseLocalContrast(woodcut.black_edge, 1);
    for (int pass = 0; pass < passes; ++pass) {
        if (!surface.Progress(float(pass + 1) / float(passes + 2)))
            return {};
        field.Blur(woodcut.erosion_edge);
        field.Stretch(low, high);
    }
    return field;
}

uint32_t grey(uint8_t value)
{
    return value * 0x010101u;
}

uint32_t printed_over(uint32_t colour, uint8_t black)
{
    return change_colors(colour, grey(black), [](int32_t below, int32_t above) { return below * above >> 8; });
}

bool print_black(EffectSurface& surface, const FloatField& shapes)
{
    return make_rows(surface, [&shapes](const EffectRow& row) {
        std::vector<uint8_t> white(row.pixels.size());
        shapes.ReadCoverage(row.v, row.h, threshold, white);
        std::ranges::transform(white, row.pixels.begin(), grey);
    });
}

// `shapes` may be missing: then there are colours alone, and a layer stays as transparent as it is.
bool print_colours(EffectSurface& surface, const Woodcut& woodcut, const std::optional<FloatField>& shapes)
{
    CMultiScaleFilter smooth(surface, woodcut.colour_edge);
    if (!smooth.Blur(surface))
        return false;
    return make_rows(surface, [&](const EffectRow& row) {
        PrintedColours colours(woodcut);
        const std::span<const uint32_t> from = smooth.Row(row.v);
        std::vector<uint8_t> white(shapes ? row.pixels.size() : 0);
        if (shapes)
            shapes->ReadCoverage(row.v, row.h, threshold, white);
        for (size_t i = 0; i < row.pixels.size(); ++i) {
            const uint32_t colour = colours.Of(seen_on_white(from[i]));
            row.pixels[i] = shapes ? printed_over(colour, white[i]) : (from[i] & 0xFF000000) | colour;
        }
    });
}

} // namespace

bool find_woodcut_colours(Woodcut& woodcut, const EffectTarget& target)
{
    if (woodcut.colour_source == int16_t(WoodcutColours::AsTheyAre) && !woodcut.matched.empty())
        return true;
    const bool from_set = woodcut.colour_source == int16_t(WoodcutColours::ColourSet);
    const auto most = size_t(std::clamp<int>(woodcut.colour_count, 1, most_woodcut_colours));
    const std::vector<uint32_t> colours = from_set ? colours_of_set() : colours_of_picture(target, most);
    if (colours.empty())
        return false;
    woodcut.matched = woodcut.printed = colours;
    return true;
}

size_t nearest_colour(std::span<const uint32_t> colours, uint32_t colour)
{
    size_t nearest = 0;
    int32_t least = std::numeric_limits<int32_t>::max();
    for (size_t i = 0; i < colours.size(); ++i) {
        const int32_t red = red_of(colours[i]) - red_of(colour), green = green_of(colours[i]) - green_of(colour),
                      blue = blue_of(colours[i]) - blue_of(colour);
        const int32_t distance = red * red + green * green + blue * blue;
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

EffectWork print_woodcut(const Woodcut& woodcut)
{
    return with_surroundings([&woodcut](EffectSurface& surface) {
        const bool prints_colours = woodcut.prints_colours && !woodcut.matched.empty();
        const std::optional<FloatField> shapes =
            woodcut.prints_black ? cut_dark_shapes(surface, woodcut) : std::optional<FloatField>();
        if (woodcut.prints_black && !shapes)
            return false;
        if (prints_colours)
            return print_colours(surface, woodcut, shapes);
        return !shapes || print_black(surface, *shapes);
    });
}
