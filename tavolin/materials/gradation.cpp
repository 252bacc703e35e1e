#include "tavolin/materials/gradation.h"

#include "bristlon/shared/pixels.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/colour/fine_hues.h"

#include <algorithm>

namespace
{

constexpr Fixed one = 0x10000;
constexpr size_t header_size = 32;
constexpr int16_t current_colours = -1; // in place of a count

// What stands in the record's first field.
enum Version : int16_t { kEvenColours = 1, kCapturedColours = 2, kPoints = 3 };

Fixed ordered(GradationOrder order, Fixed position)
{
    constexpr Fixed last = one - 1;
    const Fixed twice = 2 * position;
    const Fixed mirrored = twice < one ? twice : 2 * one - twice, repeated = twice < one ? twice : twice - one;
    const auto reversed = [](Fixed wanted) { return std::max(last - wanted, 0); };
    switch (order) {
    case GradationOrder::Mirror:
        return mirrored;
    case GradationOrder::Repeat:
        return repeated;
    case GradationOrder::Reverse:
        return reversed(position);
    case GradationOrder::ReverseMirror:
        return reversed(mirrored);
    case GradationOrder::ReverseRepeat:
        return reversed(repeated);
    case GradationOrder::Normal:
        break;
    }
    return position;
}

uint32_t blend_hues(uint32_t from, uint32_t to, Fixed fraction, bool increasing)
{
    const hls12_color a = rgb_to_hls12(from), b = rgb_to_hls12(to);
    constexpr int turn = 4096;
    int hue = b.hue;
    if (increasing && a.hue > b.hue)
        hue += turn;
    if (!increasing && a.hue < b.hue)
        hue -= turn;
    const auto between = [fraction](int start, int end) { return start + (FixMul((end - start) * 16, fraction) >> 4); };
    return hls12_to_rgb({uint16_t(between(a.hue, hue) & (turn - 1)), uint16_t(between(a.saturation, b.saturation)),
                         uint16_t(between(a.lightness, b.lightness))});
}

// From 0 to 1 with these slopes at the ends.
Fixed eased(Fixed at, Fixed start_slope, Fixed end_slope)
{
    const Fixed cubic = FixMul(start_slope + end_slope - 2 * one, at);
    return FixMul(at, start_slope + FixMul(at, cubic + 3 * one - 2 * start_slope - end_slope));
}

uint32_t colour_of_points(const Gradation& gradation, Fixed position)
{
    const std::vector<GradationPoint>& points = gradation.points;
    size_t i = 0;
    while (i + 1 < points.size() && position >= points[i + 1].position)
        ++i;
    const GradationPoint& from = points[i];
    if (position <= from.position || i + 1 == points.size())
        return from.colour;
    const GradationPoint& to = points[i + 1];
    const GradationSegment& segment = gradation.segments[i];
    Fixed fraction = FixDiv(position - from.position, to.position - from.position);
    if (!segment.linear)
        fraction = std::max(eased(fraction, from.slope, to.slope), 0);
    if (fraction >= one)
        return to.colour;
    if (segment.blend == GradationBlend::Rgb)
        return blend_pixels(from.colour, to.colour, uint16_t(fraction));
    return blend_hues(from.colour, to.colour, fraction, segment.blend == GradationBlend::HueIncreasing);
}

uint32_t colour_of_list(const std::vector<uint32_t>& colours, Fixed position)
{
    const int64_t place = int64_t(position) * int64_t(colours.size() - 1);
    const auto i = size_t(place >> 16);
    return i + 1 >= colours.size() ? colours.back() : blend_pixels(colours[i], colours[i + 1], uint16_t(place));
}

// Records that the toolbox has read have the machine's order already.
class Record
{
public:
    explicit Record(std::span<const uint8_t> bytes) : m_rest(bytes), m_high_first(bytes[0] == 0) {}

    template <class Value>
    Value Get()
    {
        uint32_t value = 0;
        for (size_t i = 0; i < sizeof(Value); ++i)
            value = value << 8 | m_rest[m_high_first ? i : sizeof(Value) - 1 - i];
        m_rest = m_rest.subspan(sizeof(Value));
        return Value(value);
    }
    void Skip(size_t bytes) { m_rest = m_rest.subspan(bytes); }
    bool Holds(size_t bytes) const { return m_rest.size() >= bytes; }

private:
    std::span<const uint8_t> m_rest;
    const bool m_high_first;
};

constexpr size_t point_size = 16, segment_size = 8;

bool read_points(Record& record, size_t count, Gradation& gradation)
{
    if (count < 2 || count > Gradation::most_points || !record.Holds(count * point_size + (count - 1) * segment_size))
        return false;
    Fixed before = 0;
    for (size_t i = 0; i < count; ++i) {
        record.Skip(4); // whether an editor had it selected
        GradationPoint point;
        point.position = std::clamp(record.Get<Fixed>(), before, one);
        point.colour = record.Get<uint32_t>() & 0xFFFFFF;
        point.slope = std::clamp(record.Get<Fixed>(), 0, 3 * one);
        before = point.position;
        gradation.points.push_back(point);
    }
    gradation.points.front().position = 0;
    gradation.points.back().position = one;
    for (size_t i = 0; i + 1 < count; ++i) {
        GradationSegment segment;
        segment.linear = record.Get<uint16_t>() & 2;
        const auto blend = record.Get<uint16_t>();
        segment.blend = blend >= 1 && blend <= 3 ? GradationBlend(blend) : GradationBlend::Rgb;
        segment.midpoint = std::clamp(record.Get<Fixed>(), 0, one);
        gradation.segments.push_back(segment);
    }
    return true;
}

bool read_colours(Record& record, int16_t count, Gradation& gradation)
{
    gradation.of_current_colours = count == current_colours;
    const auto colours = size_t(gradation.of_current_colours ? 2 : count);
    if (colours < 1 || !record.Holds(4 * colours))
        return false;
    for (size_t i = 0; i < colours; ++i)
        gradation.colours.push_back(record.Get<uint32_t>() & 0xFFFFFF);
    return true;
}

} // namespace

uint32_t Gradation::PlainColourAt(Fixed position) const
{
    if (!points.empty())
        return colour_of_points(*this, position);
    return colours.empty() ? 0 : colour_of_list(colours, position);
}

uint32_t Gradation::ColourAt(Fixed position) const
{
    return PlainColourAt(ordered(order, position));
}

void Gradation::TakeLayout(const Gradation& other)
{
    type = other.type;
    order = other.order;
    angle = other.angle;
    spirality = other.spirality;
}

std::optional<Gradation> read_gradation(std::span<const uint8_t> bytes)
{
    if (bytes.size() < header_size)
        return {};
    Record record(bytes);
    Gradation gradation;
    const auto version = record.Get<int16_t>(), type = record.Get<int16_t>(), count = record.Get<int16_t>(),
               order = record.Get<int16_t>();
    gradation.type = GradationType(type >= 0 && type <= 3 ? type : 0);
    gradation.order = GradationOrder(order >= 0 && order <= 5 ? order : 0);
    gradation.angle = std::clamp(record.Get<Fixed>(), 0, Gradation::full_turn);
    const auto spirality = record.Get<Fixed>();
    gradation.spirality = spirality ? spirality : one;
    record.Skip(16);
    if (count == 0 || count < current_colours || version < kEvenColours || version > kPoints)
        return {};
    const bool sound = version == kPoints ? count > 0 && read_points(record, size_t(count), gradation)
                                          : read_colours(record, count, gradation);
    return sound ? std::optional(gradation) : std::nullopt;
}

std::vector<uint8_t> write_gradation(const Gradation& gradation)
{
    BigEndianWriter record;
    const bool has_points = !gradation.points.empty();
    const size_t count = has_points ? gradation.points.size() : gradation.colours.size();
    record.Add(int16_t(has_points ? kPoints : gradation.of_current_colours ? kEvenColours : kCapturedColours));
    record.Add(int16_t(gradation.type));
    record.Add(gradation.of_current_colours ? current_colours : int16_t(count));
    record.Add(int16_t(gradation.order));
    record.Add(gradation.angle);
    record.Add(gradation.spirality);
    for (int i = 0; i < 4; ++i)
        record.Add(int32_t(0));
    for (const GradationPoint& point : gradation.points) {
        record.Add(int32_t(0));
        record.Add(point.position);
        record.Add(point.colour);
        record.Add(point.slope);
    }
    for (const GradationSegment& segment : gradation.segments) {
        record.Add(uint16_t(segment.linear ? 2 : 0));
        record.Add(uint16_t(segment.blend));
        record.Add(segment.midpoint);
    }
    for (const uint32_t colour : gradation.colours)
        record.Add(colour);
    return record.bytes();
}
