#include "bristlon/store/densities.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"

namespace bristlon
{

namespace
{

uint8_t painted_value(const BrushStateRec& state)
{
    return uint8_t(state.current_color);
}

// Moves the bytes of a run toward a value by weights of 15 bits.
void mix_channel(const StoreRowRec& run, const BrushStateRec& state, const uint16_t* weights, int32_t value)
{
    uint8_t* byte = run.channel;
    for (int i = 0; i < run.count; ++i, byte += state.dest_stride)
        *byte = uint8_t(*byte + (((value - *byte) * int16_t(weights[i]) + 0x4000) >> 15));
}

void add_channel_densities(const StoreRowRec& run, const BrushStateRec& state, const int32_t* amounts)
{
    const Densities densities(state);
    const int64_t paint = densities.Of(int32_t(painted_value(state)));
    uint8_t* byte = run.channel;
    for (int i = 0; i < run.count; ++i, byte += state.dest_stride)
        if (amounts[i] != untouched_density)
            *byte = uint8_t(densities.Channel(densities.Of(int32_t(*byte)) + int32_t(amounts[i] * paint >> 16)));
}

} // namespace

void channel_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[longest_run];
    if (opacity_weights(run, state, weights))
        mix_channel(run, state, weights, painted_value(state));
}

void channel_flat_overwrite(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[longest_run];
    if (flat_weights(run, state, weights))
        mix_channel(run, state, weights, painted_value(state));
}

void channel_grain_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[longest_run];
    if (grain_weights(run, state, weights))
        mix_channel(run, state, weights, painted_value(state));
}

void channel_grain_bandpass_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[longest_run];
    if (grain_band_weights(run, state, weights))
        mix_channel(run, state, weights, painted_value(state));
}

void channel_grain_threshold_overwrite(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t reached[longest_run];
    if (!grain_threshold(run, state, reached))
        return;
    for (int i = 0; i < run.count; ++i)
        if (reached[i])
            run.channel[i * state.dest_stride] = painted_value(state);
}

// Cuts deeper, never back up.
void channel_linoleum(const StoreRowRec& run, const BrushStateRec& state)
{
    uint8_t cut[longest_run];
    const uint32_t opacity = uint32_t(state.opacity.value), x257 = uint32_t(state.opacity.x257);
    const bool any = weigh_run<uint8_t>(
        run, cut, 0, [&](int i) { return std::min(run.mask[i] * opacity >> 16, 255u); },
        [&](int i, uint32_t m) { return std::min(m * run.mask[i] * x257 >> 16, 255u); });
    for (int i = 0; any && i < run.count; ++i) {
        uint8_t& byte = run.channel[i * state.dest_stride];
        byte = std::max(byte, cut[i]);
    }
}

void channel_erase(const StoreRowRec& run, const BrushStateRec& state)
{
    constexpr int32_t clear = 255;
    uint16_t weights[longest_run];
    if (opacity_weights(run, state, weights))
        mix_channel(run, state, weights, clear);
}

void channel_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[longest_run];
    if (density_amounts(run, state, amounts))
        add_channel_densities(run, state, amounts);
}

void channel_grain_pen_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[longest_run];
    if (grain_density_amounts(run, state, amounts))
        add_channel_densities(run, state, amounts);
}

void channel_grain_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[longest_run];
    if (grain_band_amounts(run, state, amounts))
        add_channel_densities(run, state, amounts);
}

void channel_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[longest_run];
    if (band_amounts(run, state, amounts))
        add_channel_densities(run, state, amounts);
}

// Within a selection the paper weighs the paint as well.
void channel_grain_threshold_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t reached[longest_run];
    if (!grain_threshold(run, state, reached))
        return;
    const Densities densities(state);
    const int32_t paint = int32_t(int64_t(densities.Of(int32_t(painted_value(state)))) * state.opacity.clamped >> 16);
    const bool weighed = run.selection != SelectionKind::None;
    for (int i = 0; i < run.count; ++i) {
        uint8_t& byte = run.channel[i * state.dest_stride];
        if (reached[i])
            byte = uint8_t(
                densities.Channel(densities.Of(int32_t(byte)) + (weighed ? run.grain[i] * paint >> 16 : paint)));
    }
}

} // namespace bristlon
