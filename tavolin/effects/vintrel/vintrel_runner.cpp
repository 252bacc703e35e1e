#include "tavolin/effects/vintrel/vintrel_runner.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/separation_tables.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/vintrel/vintrel_values.h"
#include "tavolin/engine/paper_grain.h"

#include <omp.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int one = 4096;

int16_t ratio(int part, int whole)
{
    return int16_t(FixRatio(int16_t(part), int16_t(whole)) >> 4);
}

// Of bytes; 255 is 1.
const std::array<int16_t, 256>& values_of_bytes()
{
    static const std::array<int16_t, 256> values = [] {
        std::array<int16_t, 256> table;
        for (int byte = 0; byte < 256; ++byte)
            table[size_t(byte)] = ratio(byte, 255);
        return table;
    }();
    return values;
}

int32_t scaled_byte(int16_t value)
{
    return (value * 255 + one / 2) >> 12;
}

uint32_t byte_of(int16_t value)
{
    return uint32_t(value < -8 ? 0 : value >= 4105 ? 255 : scaled_byte(value));
}

// The picture's own colours, then their complements, then hue, saturation and lightness.
struct Component {
    bool in_hls, complement;
    int shift;
};
constexpr Component component_of(VintrelCode code)
{
    switch (code) {
    case VintrelCode::Red:
        return {false, false, 16};
    case VintrelCode::Green:
        return {false, false, 8};
    case VintrelCode::Blue:
        return {false, false, 0};
    case VintrelCode::Clearness:
        return {false, false, 24};
    case VintrelCode::Cyan:
        return {false, true, 16};
    case VintrelCode::Magenta:
        return {false, true, 8};
    case VintrelCode::Yellow:
        return {false, true, 0};
    case VintrelCode::Hue:
        return {true, false, 24};
    case VintrelCode::Saturation:
        return {true, false, 16};
    default:
        return {true, false, 8};
    }
}

uint8_t read_component(const Component& component, uint32_t pixel)
{
    const uint32_t word = component.in_hls ? rgb_to_hls(pixel) : pixel;
    return uint8_t((word >> component.shift) ^ (component.complement ? 0xFF : 0));
}

uint32_t with_byte(uint32_t word, int shift, uint32_t byte)
{
    return (word & ~(0xFFu << shift)) | byte << shift;
}

// Of 0 to 1, without 1.
class Noise
{
public:
    explicit Noise(uint32_t seed)
    {
        seed = (seed ^ seed >> 16) * 0x7FEB352D;
        seed = (seed ^ seed >> 15) * 0x846CA68B;
        m_state = seed ^ seed >> 16;
    }
    int16_t Next()
    {
        m_state = m_state * 1664525 + 1013904223;
        return int16_t(m_state >> 20);
    }

private:
    uint32_t m_state;
};

// In the order in which programs number them.
constexpr VintrelCode colour_components[] = {
    VintrelCode::Red,     VintrelCode::Green,  VintrelCode::Blue, VintrelCode::Clearness,  VintrelCode::Cyan,
    VintrelCode::Magenta, VintrelCode::Yellow, VintrelCode::Hue,  VintrelCode::Saturation, VintrelCode::Lightness};

} // namespace

struct VintrelRunner::Scratch {
    std::vector<int16_t> values;
    std::vector<uint8_t> bytes;
};

struct VintrelRunner::Row {
    int v;
    std::span<uint32_t> first, second;
    Scratch& scratch;
    size_t width;

    Values Of(const VintrelOperand& operand) const { return &scratch.values[operand.row * width]; }
    std::span<uint32_t> PixelsOf(const VintrelOperand& operand) const
    {
        return operand.flags & VintrelOperand::of_first ? first : second;
    }
};

VintrelRunner::VintrelRunner(const VintrelProgram& program, const Rect& area, Point origin, uint32_t noise)
    : m_program(program),
      m_use(vintrel_use(program)),
      m_area(area),
      m_origin(origin),
      m_noise(noise),
      m_width(size_t(rect_width(area)))
{
    if (m_use.reads_inks) {
        m_inks = std::make_unique<SeparationTablesInUse>();
        m_ready = bool(*m_inks);
    }
    for (size_t i = 0; i < m_colours.size(); ++i) {
        const CurrentColors& colours = current_colors();
        const uint32_t colour = (i < 10 ? colours.main : colours.additional).rgb & 0xFFFFFF;
        m_colours[i] = int16_t(read_component(component_of(colour_components[i % 10]), colour) * 16);
    }
    for (size_t i = 0; i < m_width; ++i)
        m_across.push_back(ratio(int(i), int(m_width)));
    Noise columns(noise);
    m_random_columns.resize(m_width);
    std::ranges::generate(m_random_columns, [&] { return columns.Next(); });
    m_scratch.resize(size_t(omp_get_max_threads()));
    for (Scratch& scratch : m_scratch) {
        scratch.values.resize(size_t(m_use.rows) * m_width);
        scratch.bytes.resize(m_width);
    }
}

VintrelRunner::~VintrelRunner() = default;

void VintrelRunner::Run(int v, std::span<uint32_t> first, std::span<uint32_t> second) const
{
    const Row row = {v, first, second, m_scratch[size_t(omp_get_thread_num())], m_width};
    for (const VintrelInstruction& instruction : m_program)
        Do(row, instruction);
}

void VintrelRunner::Do(const Row& row, const VintrelInstruction& instruction) const
{
    std::array<const int16_t*, 4> operands = {};
    std::ranges::transform(instruction.Operands(), operands.begin(),
                           [&](const VintrelOperand& operand) { return Fetch(row, operand); });
    const VintrelOperand& destination = instruction.destination;
    if (instruction.operation == VintrelOperator::Swap) {
        Store(row, instruction.operands[1], operands[0]);
        Store(row, instruction.operands[0], operands[1]);
    } else if (instruction.operation != VintrelOperator::Assign) {
        vintrel_compute(instruction.operation, operands.data(), row.Of(destination), m_width);
    } else if (destination.code == VintrelCode::Variable) {
        std::copy_n(operands[0], m_width, row.Of(destination));
    } else {
        Store(row, destination, operands[0]);
    }
}

const int16_t* VintrelRunner::Fetch(const Row& row, const VintrelOperand& operand) const
{
    const Values to = row.Of(operand);
    if (operand.flags) {
        FetchChannel(row, operand, to);
        return to;
    }
    if (operand.code >= VintrelCode::MainColour && operand.code < VintrelCode::Grain) {
        std::fill_n(to, m_width, m_colours[size_t(operand.code) - size_t(VintrelCode::MainColour)]);
        return to;
    }
    switch (operand.code) {
    case VintrelCode::Constant:
        std::fill_n(to, m_width, operand.value);
        return to;
    case VintrelCode::Across:
        return m_across.data();
    case VintrelCode::Down:
        std::fill_n(to, m_width, ratio(row.v - m_area.top, rect_height(m_area)));
        return to;
    case VintrelCode::RandomColumns:
        return m_random_columns.data();
    case VintrelCode::RandomPixels:
    case VintrelCode::RandomRows: {
        // Each mention of them in a program is another one.
        Noise noise(m_noise + uint32_t(row.v - m_area.top + 1) * 257 + operand.row);
        if (operand.code == VintrelCode::RandomRows)
            std::fill_n(to, m_width, noise.Next());
        else
            std::generate_n(to, m_width, [&] { return noise.Next(); });
        return to;
    }
    case VintrelCode::Grain:
    case VintrelCode::Distance:
    case VintrelCode::Direction:
        FetchPlace(row, operand.code, to);
        return to;
    default:
        return to;
    }
}

void VintrelRunner::FetchChannel(const Row& row, const VintrelOperand& operand, Values to) const
{
    const std::span<const uint32_t> pixels = row.PixelsOf(operand);
    const std::array<int16_t, 256>& values = values_of_bytes();
    if (operand.code >= VintrelCode::CyanInk && operand.code <= VintrelCode::BlackInk) {
        rgb_to_separation_plate(pixels, row.scratch.bytes.data(), int(operand.code) - int(VintrelCode::CyanInk));
        std::ranges::transform(row.scratch.bytes, to, [&](uint8_t byte) { return values[byte]; });
        return;
    }
    const Component component = component_of(operand.code);
    if (component.in_hls) {
        std::ranges::transform(pixels, to, [&](uint32_t pixel) { return values[read_component(component, pixel)]; });
        return;
    }
    const int shift = component.shift;
    const uint32_t flip = component.complement ? 0xFF : 0;
    std::ranges::transform(pixels, to, [&](uint32_t pixel) { return values[(pixel >> shift & 0xFF) ^ flip]; });
}

void VintrelRunner::FetchPlace(const Row& row, VintrelCode code, Values to) const
{
    if (code == VintrelCode::Grain) {
        std::vector<uint8_t>& grain = row.scratch.bytes;
        std::ranges::fill(grain, uint8_t(0));
        get_document_grain_run(row.v + m_origin.v, m_area.left + m_origin.h, int(m_width), grain.data());
        std::ranges::transform(grain, to, [](uint8_t byte) { return values_of_bytes()[byte]; });
        return;
    }
    const int radius = std::max(rect_width(m_area), rect_height(m_area)) / 2;
    const int down = row.v - (m_area.top + m_area.bottom) / 2;
    int right = m_area.left - (m_area.left + m_area.right) / 2;
    for (size_t i = 0; i < m_width; ++i, ++right) {
        if (code == VintrelCode::Distance) {
            const Fixed length = fixed_hypot(int16_t(down), int16_t(right));
            to[i] = radius == 0 ? int16_t(0) : int16_t(std::min((length + radius / 2) / radius >> 4, INT16_MAX));
        } else {
            const double turns = std::atan2(double(down), double(right)) / (2 * std::numbers::pi);
            to[i] = int16_t(int(std::floor(turns * one)) & (one - 1));
        }
    }
}

void VintrelRunner::Store(const Row& row, const VintrelOperand& channel, const int16_t* values) const
{
    const std::span<uint32_t> pixels = row.PixelsOf(channel);
    const bool is_channel = channel.code >= VintrelCode::Red && channel.code <= VintrelCode::Lightness;
    if (!channel.flags || !is_channel)
        return;
    const Component component = component_of(channel.code);
    const int shift = component.shift;
    if (!component.in_hls) {
        const uint32_t flip = component.complement ? 0xFF : 0;
        for (size_t i = 0; i < m_width; ++i)
            pixels[i] = with_byte(pixels[i], shift, byte_of(values[i]) ^ flip);
        return;
    }
    const bool wraps = channel.code == VintrelCode::Hue;
    for (size_t i = 0; i < m_width; ++i)
        pixels[i] = hls_to_rgb(with_byte(rgb_to_hls(pixels[i]), shift,
                                         wraps ? uint32_t(scaled_byte(values[i])) & 0xFF : byte_of(values[i])));
}
