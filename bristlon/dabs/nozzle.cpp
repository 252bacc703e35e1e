#include "bristlon/dabs/nozzle.h"

#include "bristlon/dabs/turned_cell.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/touch.h"
#include "riplib/rip.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace bristlon
{

namespace
{

constexpr int16_t alert_cell_outside = 388;

int64_t rank_index(const StructuredCloneParams& hose, int rank, Fixed value, bool advance)
{
    const int count = std::max<int>(hose.rank_counts[rank], 1);
    if (value != next_in_rank)
        return std::clamp(value, 0, 0xFFFF) * int64_t(count) >> 16;
    int16_t* counter = hose.rank_counters[rank];
    if (!counter)
        return 0;
    if (advance)
        ++*counter;
    if (*counter < 0 || *counter >= count)
        *counter = 0;
    return *counter;
}

int64_t cell_index(const StructuredCloneParams& hose, const HoseChoice& choice, bool advance)
{
    int64_t index = 0;
    for (int rank = std::clamp<int>(hose.rank_dimensions, 1, 3) - 1; rank >= 0; --rank)
        index = index * std::max<int>(hose.rank_counts[rank], 1) + rank_index(hose, rank, choice.ranks[rank], advance);
    return index;
}

// False when the nozzle has no such cell.
bool find_cell(const StructuredCloneParams& hose, int64_t index, Rect* cell)
{
    const int64_t top = index / hose.columns * hose.height, left = index % hose.columns * hose.width;
    if (top + hose.height > hose.nozzle->height || left + hose.width > hose.nozzle->width)
        return false;
    *cell = {int16_t(top), int16_t(left), int16_t(top + hose.height), int16_t(left + hose.width)};
    return true;
}

// Work rows, kept from dab to dab.
struct HoseRows {
    std::vector<uint32_t> samples, target, selection;
};
HoseRows rows;

// Writes the row of samples into what the stroke paints on.
class NozzleWriter
{
public:
    explicit NozzleWriter(PictureRecord* target)
        : m_target(target),
          m_state(brush_state()),
          m_recolors(variant().grain_animator != ExpressionSource::None || m_state.grain.clamped < 0xFFFF),
          m_fades(variant().opacity_animator != ExpressionSource::None || m_state.opacity.clamped < 0xFFFF)
    {
        if (m_fades)
            engine_irip->SetFloatCombineOpacity(m_state.opacity.clamped);
        const channel_item* node = *context.paint_target_node;
        if (node && node->kind >= ChannelKind::DocumentChannel && node->channel)
            m_channel = database_ref_get(node->channel->database);
    }

    // False when no tile may be changed.
    bool Touch(const Rect& area) const
    {
        IPictureDatabase* database = m_channel ? m_channel : database_ref_get(m_target->pixels);
        if (!database)
            return false;
        const StrokeUndo undo = stroke_undo();
        const int tile_width = m_channel ? tile_mask_width : tile_size;
        bool ready = true;
        for (int row = area.top / tile_size; row <= (area.bottom - 1) / tile_size; ++row)
            for (int column = area.left / tile_width; column <= (area.right - 1) / tile_width; ++column)
                ready &= touch_tile(database, column, row, undo, &UndoTwins::pixels);
        return ready;
    }

    // The run lies in the target.
    void Write(int v, int h)
    {
        std::vector<uint32_t>& samples = rows.samples;
        if (m_channel)
            return WriteChannel(v, h, samples);
        if (m_recolors)
            for (uint32_t& sample : samples)
                sample = blend_pixels(m_state.background_color, sample, m_state.grain.clamped) | (sample & 0xFF000000);
        m_row.resize(samples.size());
        m_target->pixels->pb_get(v, h, int(samples.size()), m_row.data());
        ReadSelection(v, h);
        if (m_state.transparency_mode)
            MixOverWhite(samples);
        else if (m_state.sample_composite)
            MixColors(samples);
        else
            Combine(samples);
        m_target->pixels->pb_put(v, h, int(samples.size()), m_row.data());
    }

private:
    void ReadSelection(int v, int h)
    {
        m_selection = m_row;
        if (m_state.sample_composite)
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, int16_t(h), int16_t(v), int16_t(m_row.size()),
                                 m_selection.data());
    }

    uint32_t SelectedAt(size_t i) const
    {
        const uint32_t top = m_selection[i] >> 24;
        switch (m_state.selection_kind) {
        case SelectionKind::None:
            return 255;
        case SelectionKind::ByInverseMask:
            return 255 - top;
        default:
            return top;
        }
    }

    // A weight of 15 bits for one sample.
    int32_t WeightOf(uint32_t sample, size_t i) const
    {
        const uint32_t coverage = 255 - (sample >> 24), x257 = uint32_t(m_state.opacity.x257);
        if (m_state.selection_kind == SelectionKind::None)
            return int32_t(coverage * x257 >> 1);
        const uint32_t weight = coverage * SelectedAt(i) * x257;
        return weight > 255 ? int32_t((weight + 256) >> 9) : 0;
    }

    static int32_t Mixed(int32_t from, int32_t to, int32_t weight) { return from + ((to - from) * weight >> 15); }

    void MixOverWhite(const std::vector<uint32_t>& samples)
    {
        for (size_t i = 0; i < samples.size(); ++i) {
            const int32_t weight = WeightOf(samples[i], i);
            if (weight >> 7 == 0)
                continue;
            const OverWhite seen = split_pixel_over_white(m_row[i]);
            m_row[i] = encode_over_white(
                {transparency_under_paint(seen.transparency, weight >> 7), Mixed(seen.red, red_of(samples[i]), weight),
                 Mixed(seen.green, green_of(samples[i]), weight), Mixed(seen.blue, blue_of(samples[i]), weight)});
        }
    }

    void MixColors(const std::vector<uint32_t>& samples)
    {
        for (size_t i = 0; i < samples.size(); ++i) {
            const int32_t weight = WeightOf(samples[i], i);
            m_row[i] = (m_row[i] & 0xFF000000) |
                       change_colors(m_row[i], samples[i], [=](int32_t a, int32_t b) { return Mixed(a, b, weight); });
        }
    }

    void Combine(const std::vector<uint32_t>& samples)
    {
        const bool masked = m_target->path_mode, inverse = m_target->path_mode_alt;
        const RowCombineProc full = !masked   ? host.RIP_fc_max_mask_flat
                                    : inverse ? host.RIP_fc_max_mask_inv
                                              : host.RIP_fc_max_mask_norm;
        const RowCombineProc faded = !masked   ? host.RIP_fc_opacity_mask_flat
                                     : inverse ? host.RIP_fc_opacity_mask_inv
                                               : host.RIP_fc_opacity_mask_norm;
        (m_fades ? faded : full)(m_row.data(), samples.data(), int16_t(samples.size()));
    }

    // A channel takes the brightness of the cell.
    void WriteChannel(int v, int h, const std::vector<uint32_t>& samples)
    {
        constexpr int top_byte = 3;
        const int32_t background = luminance(m_state.background_color);
        const int32_t opacity = m_fades ? m_state.opacity.clamped : 0xFFFF;
        m_row.resize(samples.size());
        m_channel->pb_get_mask(v, h, int(samples.size()), m_row.data(), top_byte, false);
        ReadSelection(v, h);
        for (size_t i = 0; i < samples.size(); ++i) {
            int32_t light = luminance(samples[i]);
            if (m_recolors)
                light = background + (((m_state.grain.clamped / 2) * (light - background) + 0x4000) >> 15);
            const uint32_t coverage = (255 - (samples[i] >> 24)) * SelectedAt(i) / 255;
            const int32_t weight = int32_t(coverage * 257 * uint64_t(opacity) >> 17);
            const int32_t old = int32_t(m_row[i] >> 24);
            const int32_t mixed =
                weight == 0x7FFF || weight == 0x7FFE ? light : old + (((light - old) * weight + 0x4000) >> 15);
            m_row[i] = uint32_t(mixed) << 24;
        }
        m_channel->pb_put_mask(v, h, int(samples.size()), m_row.data(), top_byte, false);
    }

    PictureRecord* const m_target;
    const BrushStateRec& m_state;
    const bool m_recolors, m_fades;
    IPictureDatabase* m_channel = nullptr;
    std::vector<uint32_t>& m_row = rows.target;
    std::vector<uint32_t>& m_selection = rows.selection;
};

// The target's pixels among those of a rectangle; false for none.
bool clip_to(const PictureRecord& target, Rect* area)
{
    const Rect whole = target.Whole(), all = *area;
    return SectRect(&all, &whole, area);
}

bool lay_upright(PictureRecord* target, const StructuredCloneParams& hose, const Rect& cell, Rect* area)
{
    const int down = cell.top - area->top, across = cell.left - area->left;
    if (!clip_to(*target, area))
        return false;
    NozzleWriter writer(target);
    if (!writer.Touch(*area))
        return false;
    std::vector<uint32_t>& samples = rows.samples;
    for (int v = area->top; v < area->bottom; ++v) {
        samples.resize(size_t(area->right - area->left));
        hose.nozzle->pixels->pb_get(v + down, area->left + across, int(samples.size()), samples.data());
        writer.Write(v, area->left);
    }
    return true;
}

// Reads a cell for images that are turned or scaled.
class CellSampler
{
public:
    CellSampler(const StructuredCloneParams& hose, const Rect& cell, int64_t index, double scale)
        : m_nozzle(hose.nozzle),
          m_copies(hose.nozzle->attachment && hose.nozzle->attachment->HasLevels() ? hose.nozzle->attachment : nullptr),
          m_index(int32_t(index)),
          m_cell(m_copies ? Rect{0, 0, hose.height, hose.width} : cell), // reduced copies are asked for a place in it
          m_scale(scale),
          m_level(to_fixed(std::log2(1 / scale)))
    {
    }

    const Rect& Cell() const { return m_cell; }

    uint32_t At(TurnedCell::SourcePoint place) const
    {
        return m_copies ? m_copies->Sample(place.x - 0x8000, place.y - 0x8000, m_level, m_index)
                        : host.sample_picture_bicubic_clear(m_nozzle, place.x, place.y);
    }

    // A pixel on the edge gets as much of the cell as lies on it.
    uint32_t AtSoftEdge(TurnedCell::SourcePoint place) const
    {
        const Fixed left = m_cell.left << 16, top = m_cell.top << 16, right = m_cell.right << 16,
                    bottom = m_cell.bottom << 16;
        const Fixed inside = std::min({place.x - left, right - place.x, place.y - top, bottom - place.y});
        const double covered = std::clamp(inside / 65536.0 * m_scale + 0.5, 0.0, 1.0);
        const uint32_t sample = At(
            {std::clamp(place.x, left + 0x8000, right - 0x8000), std::clamp(place.y, top + 0x8000, bottom - 0x8000)});
        const auto opacity = uint32_t((255 - (sample >> 24)) * covered + 0.5);
        return (255 - opacity) << 24 | (sample & 0xFFFFFF);
    }

private:
    PictureRecord* const m_nozzle;
    const IMip* const m_copies;
    const int32_t m_index;
    const Rect m_cell;
    const double m_scale;
    const Fixed m_level;
};

bool lay_turned(PictureRecord* target, const StructuredCloneParams& hose, const Rect& cell, int64_t index,
                const Fixed* position, const HoseChoice& choice, Rect* area)
{
    const CellSampler sampler(hose, cell, index, TurnedCell::Scale(choice.scale));
    const Rect& source = sampler.Cell();
    const Fixed centre[2] = {(source.left + source.right) * 0x8000, (source.top + source.bottom) * 0x8000};
    const bool has_soft_edge = !hose.align_to_grid; // cells of a grid would show seams
    const TurnedCell turned(source, centre, position, choice.scale, choice.angle, has_soft_edge ? 0.5 : 0);
    *area = turned.Bounds();
    if (!clip_to(*target, area))
        return false;
    NozzleWriter writer(target);
    if (!writer.Touch(*area))
        return false;

    const TurnedCell::SourcePoint step = turned.Step();
    std::vector<uint32_t>& samples = rows.samples;
    for (int v = area->top; v < area->bottom; ++v) {
        const auto [covered_first, covered_last] = turned.ColumnsOf(v);
        const int first = std::max<int>(covered_first, area->left), last = std::min<int>(covered_last, area->right);
        if (first >= last)
            continue;
        TurnedCell::SourcePoint from = turned.SourceOf(first, v);
        samples.clear();
        for (int h = first; h < last; ++h) {
            samples.push_back(has_soft_edge ? sampler.AtSoftEdge(from) : sampler.At(from));
            from.x += step.x;
            from.y += step.y;
        }
        writer.Write(v, first);
    }
    return true;
}

// The grid begins in the document's corner, `origin` tells where the painted pixels do.
int snapped(int value, int size, int origin)
{
    return size * ((size / 2 + value + origin) / size) - origin;
}

double snapped(double value, double size, int origin)
{
    return size < 1 ? value : std::floor((value + origin + size / 2) / size) * size - origin;
}

} // namespace

bool nozzle_dab(PictureRecord* target, const Fixed* position, const HoseChoice& choice,
                const StructuredCloneParams& hose, bool advance, Rect* covered)
{
    const bool has_cells = hose.nozzle && hose.columns > 0 && hose.width > 0 && hose.height > 0;
    if (!has_cells || !database_ref_is_valid(hose.nozzle->pixels))
        return false;
    const int64_t index = cell_index(hose, choice, advance);
    Rect cell;
    if (!find_cell(hose, index, &cell)) {
        host.show_alert_message(alert_cell_outside);
        return false;
    }
    const Point origin = painted_origin();
    bool drawn;
    if (choice.angle == 0 && choice.scale == fixed_one) {
        int top = fixed_round(position[1]) - hose.height / 2, left = fixed_round(position[0]) - hose.width / 2;
        if (hose.align_to_grid) {
            top = snapped(top, hose.height, origin.v);
            left = snapped(left, hose.width, origin.h);
        }
        *covered = {int16_t(top), int16_t(left), int16_t(top + hose.height), int16_t(left + hose.width)};
        drawn = lay_upright(target, hose, cell, covered);
    } else {
        Fixed place[2] = {position[0], position[1]};
        if (hose.align_to_grid) {
            const double scale = choice.scale / 65536.0;
            place[0] = to_fixed(snapped(place[0] / 65536.0, scale * hose.width, origin.h));
            place[1] = to_fixed(snapped(place[1] / 65536.0, scale * hose.height, origin.v));
        }
        drawn = lay_turned(target, hose, cell, index, place, choice, covered);
    }
    if (drawn)
        host.mark_target_modified();
    return drawn;
}

} // namespace bristlon
