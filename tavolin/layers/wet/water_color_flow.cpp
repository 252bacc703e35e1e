#include "tavolin/layers/wet/water_color_flow.h"

#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/random.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/vectors.h"
#include "riplib/picture_database.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/wet/packed_density.h"
#include "tavolin/layers/wet/row_blocks.h"
#include "tavolin/layers/wet/water_color_layer.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace
{

struct Neighbour {
    int direction; // one of 16
    int h, v;
};

// In the order in which they are asked; the first of equal ones gets the water.
constexpr Neighbour ring[] = {{0, 2, 0},   {1, 2, -1},  {2, 2, -2}, {3, 1, -2}, {4, 0, -2},  {5, -1, -2},
                              {6, -2, -2}, {7, -2, -1}, {8, -2, 0}, {9, -2, 1}, {10, -2, 2}, {11, -1, 2},
                              {12, 0, 2},  {13, 1, 2},  {14, 2, 2}, {15, 2, 1}};
constexpr Neighbour nearest[] = {{4, 0, -1},  {0, 1, 0},  {12, 0, 1}, {8, -1, 0},
                                 {6, -1, -1}, {2, 1, -1}, {14, 1, 1}, {10, -1, 1}};

// Numbers from 0 to 1 that repeat after a while: a flow asks for millions.
class Chances
{
public:
    static constexpr size_t period = 10000;

    // As many as there are directions, and more.
    const float* At(size_t place) const { return &m_numbers[place % period]; }

private:
    static std::vector<float> Make()
    {
        constexpr float unit = 1.0f / 2147483648.0f, greatest = 0.99999994f;
        std::vector<float> numbers(period);
        int32_t state = 1;
        for (float& number : numbers)
            number = std::min(float(random_state_next(state)) * unit, greatest);
        numbers.insert(numbers.end(), numbers.begin(), numbers.begin() + std::size(ring));
        return numbers;
    }

    const std::vector<float> m_numbers = Make();
};

// The wet part of a layer with all that the water looks at. Columns count from `left`.
struct FlowPlace {
    FlowPlace(const water_color_layer& flowing, const RowBlocks& water, std::span<const Neighbour> ways, int how_far)
        : layer(flowing),
          wet(water),
          near(Around(water.area(), how_far)),
          neighbours(ways),
          reach(how_far),
          left(near.area().left),
          count(rect_width(near.area()))
    {
        near.MarkAround(wet, reach);
    }

    static Rect Around(Rect area, int reach)
    {
        MacInsetRect(&area, int16_t(-reach), int16_t(-reach));
        return area;
    }

    void Read(const picture_database& database, int v, uint32_t* row) const
    {
        near.ForRuns(v, [&](int from, int to) { database->pb_get_extended(v, from, to - from, row + (from - left)); });
    }

    const water_color_layer& layer;
    const RowBlocks& wet;
    RowBlocks near;
    const std::span<const Neighbour> neighbours;
    const int reach, left, count;
};

// Rows around the one that is looked at, each read when it is asked for first.
template <class Row>
class RowRing
{
public:
    RowRing(const FlowPlace& place, int reach) : m_place(place), m_rows(size_t(2 * reach + 1), Row(place.count)) {}

    Row& At(int v)
    {
        Row& row = m_rows[size_t(v + 2 * int(m_rows.size())) % m_rows.size()];
        if (row.v != v) {
            row.Leave(m_place);
            row.v = v;
            row.Read(m_place);
        }
        return row;
    }

    void LeaveAll()
    {
        std::ranges::sort(m_rows, {}, &Row::v);
        for (Row& row : m_rows)
            row.Leave(m_place);
    }

private:
    const FlowPlace& m_place;
    std::vector<Row> m_rows;
};

constexpr int no_row = INT_MIN;

// Still water on the paper.
struct StillRow {
    explicit StillRow(int count) : water(size_t(count)), grain(size_t(count)) {}

    void Read(const FlowPlace& place)
    {
        std::ranges::fill(water, 0.0f); // beside the runs, too
        place.Read(place.layer.Water(), v, reinterpret_cast<uint32_t*>(water.data()));
        place.near.ForRuns(v, [&](int from, int to) {
            place.layer.ReadGrain(v, from, to - from, grain.data() + (from - place.left));
        });
    }
    void Leave(const FlowPlace&) {}
    bool IsWet(int column) const { return column >= 0 && column < int(water.size()) && water[size_t(column)] > 0; }

    int v = no_row;
    std::vector<float> water;
    std::vector<uint8_t> grain;
};

using Pulls = std::array<std::array<float, RowBlocks::length>, std::size(ring)>;
constexpr float barred = -1e30f;

// How much a neighbour draws the water of each pixel of a run.
[[FOR_WIDE_VECTORS]] void find_pulls(const StillRow& from, int column, const StillRow& to, int there, float capillary,
                                     int count, float* pulls)
{
    const float* const water = &from.water[size_t(column)];
    const float* const water_there = &to.water[size_t(there)];
    const uint8_t* const grain = &from.grain[size_t(column)];
    const uint8_t* const grain_there = &to.grain[size_t(there)];
    for (int i = 0; i < count; ++i)
        pulls[i] = water[i] - water_there[i] + float(grain_there[i] - grain[i]) * capillary;
}

// The way that the water of each wet pixel takes. It depends on chance, but not on the threads.
class FlowWays
{
public:
    static constexpr int16_t nowhere = -1;
    struct Way {
        int16_t column, neighbour;
        bool meets_dry_paper = false;
    };
    using Rows = std::vector<std::vector<Way>>;

    // `rows` may have served before.
    FlowWays(const FlowPlace& place, Rows rows)
        : m_place(place),
          m_capillary(place.layer.flow.capillary_factor),
          m_gust(40 * place.layer.flow.wind_force),
          m_wind(wind_weights(place.layer.flow)),
          m_rows(std::move(rows)),
          m_before(size_t(rect_height(place.wet.area())) + 1)
    {
        m_rows.resize(std::max(m_rows.size(), m_before.size()));
    }

    // First in all rows, then Choose.
    void FindWater(const RowBand& band)
    {
        OnRows(band, [this](RowRing<StillRow>& still, int v) { FindWater(still.At(v), Row(v)); });
        for (int v = band.top; v < band.bottom; ++v)
            m_before[Index(v) + 1] = m_before[Index(v)] + int64_t(Row(v).size());
    }
    void Choose(const RowBand& band)
    {
        OnRows(band, [this](RowRing<StillRow>& still, int v) { Choose(still, v, m_before[Index(v)]); });
    }
    size_t NextChances() const { return ChancesAfter(m_before.back()); } // the next step gets others

    std::vector<Way>& Row(int v) { return m_rows[Index(v)]; }
    Rows TakeRows() { return std::move(m_rows); }

private:
    // Of a pixel, with so many before it.
    size_t ChancesAfter(int64_t pixels) const
    {
        return (m_place.layer.wet.chances + size_t(pixels) * m_place.neighbours.size()) % Chances::period;
    }
    size_t Index(int v) const { return size_t(v - m_place.wet.area().top); }

    template <class Visit>
    void OnRows(const RowBand& band, const Visit& visit) const
    {
        constexpr int64_t pixels_worth_a_team = 20000;
        [[maybe_unused]] const bool on_threads =
            int64_t(m_place.count) * (band.bottom - band.top) >= pixels_worth_a_team;
        ThreadErrors errors;
#pragma omp parallel if (on_threads)
        {
            std::optional<RowRing<StillRow>> still;
            errors.Try([&] { still.emplace(m_place, m_place.reach + farthest_flow); });
#pragma omp for schedule(dynamic, 32)
            for (int v = band.top; v < band.bottom; ++v)
                errors.Try([&] { visit(*still, v); });
        }
        errors.Rethrow();
    }

    void FindWater(const StillRow& row, std::vector<Way>& ways) const
    {
        ways.clear();
        m_place.wet.ForRuns(row.v, [&](int from, int to) {
            for (int i = from - m_place.left; i < to - m_place.left; ++i)
                if (row.water[size_t(i)] > 0)
                    ways.push_back({int16_t(i), 0});
        });
    }

    void Choose(RowRing<StillRow>& still, int v, int64_t before)
    {
        static const Chances chances;
        std::vector<Way>& ways = Row(v);
        const size_t count = m_place.neighbours.size();
        Pulls pulls;
        for (size_t first = 0, end; first < ways.size(); first = end) {
            const int column = ways[first].column;
            for (end = first; end < ways.size() && ways[end].column < column + RowBlocks::length;)
                ++end;
            for (size_t k = 0; k < count; ++k) {
                const Neighbour& neighbour = m_place.neighbours[k];
                find_pulls(still.At(v), column, still.At(v + neighbour.v), column + neighbour.h, m_capillary,
                           ways[end - 1].column - column + 1, pulls[k].data());
            }
            for (size_t i = first; i < end; ++i) {
                const float* const chance = chances.At(ChancesAfter(before++));
                const size_t at = size_t(ways[i].column - column);
                ways[i].neighbour = Best(pulls, at, chance);
                if (m_place.layer.flow.stays)
                    StayOnTheStroke(still, v, ways[i], pulls, at, chance);
            }
        }
    }

    // Water that may not take its best way takes the next one, or its place would hoard pigment.
    void StayOnTheStroke(RowRing<StillRow>& still, int v, Way& way, Pulls& pulls, size_t at, const float* chance) const
    {
        while (LeavesTheStroke(still, v, way)) {
            way.meets_dry_paper |= IsOnLayer(v, way);
            pulls[size_t(way.neighbour)][at] = barred;
            way.neighbour = Best(pulls, at, chance);
            if (pulls[size_t(way.neighbour)][at] == barred) {
                way.neighbour = nowhere;
                return;
            }
        }
    }

    bool IsOnLayer(int v, const Way& way) const
    {
        const Neighbour& neighbour = m_place.neighbours[size_t(way.neighbour)];
        const int there_v = v + neighbour.v, there_h = m_place.left + way.column + neighbour.h;
        return there_v >= 0 && there_v < m_place.layer.height && there_h >= 0 && there_h < m_place.layer.width;
    }

    // A dry place counts as part of the stroke where most of what is around it is wet: so gaps between hairs close.
    // What the brush has wet in part, along the edge, keeps its share, or the edge would show its pixels.
    bool LeavesTheStroke(RowRing<StillRow>& still, int v, const Way& way) const
    {
        const Neighbour& neighbour = m_place.neighbours[size_t(way.neighbour)];
        const int there_v = v + neighbour.v, there_h = way.column + neighbour.h;
        if (still.At(there_v).IsWet(there_h))
            return IsPartOfEdge(still, there_v, there_h, still.At(v).water[size_t(way.column)]);
        constexpr int around = farthest_flow, most = 15; // of 24
        int wet = 0;
        for (int down = -around; down <= around; ++down) {
            const StillRow& row = still.At(there_v + down);
            for (int across = -around; across <= around; ++across)
                wet += row.IsWet(there_h + across);
        }
        return wet < most;
    }

    static bool IsPartOfEdge(RowRing<StillRow>& still, int v, int h, float water_inside)
    {
        constexpr float covered = 0.9f;
        const StillRow& row = still.At(v);
        if (row.water[size_t(h)] >= covered * water_inside)
            return false;
        return !row.IsWet(h - 1) || !row.IsWet(h + 1) || !still.At(v - 1).IsWet(h) || !still.At(v + 1).IsWet(h);
    }

    int16_t Best(const Pulls& pulls, size_t i, const float* chance) const
    {
        const auto score = [&](size_t k) {
            const float blown = chance[k] < m_wind[size_t(m_place.neighbours[k].direction)] ? m_gust : 0;
            return chance[k] + pulls[k][i] + blown;
        };
        size_t best = 0;
        float best_score = score(0);
        for (size_t k = 1; k < m_place.neighbours.size(); ++k) {
            const float next = score(k);
            best = next > best_score ? k : best;
            best_score = next > best_score ? next : best_score;
        }
        return int16_t(best);
    }

    const FlowPlace& m_place;
    const float m_capillary, m_gust;
    const WindWeights m_wind;
    Rows m_rows;
    std::vector<int64_t> m_before; // wet pixels above each row
};

// Water with its pigment, as it was, and as it becomes.
struct FlowingRow {
    explicit FlowingRow(int count)
        : pigment_before(size_t(count)), pigment(pigment_before), water_before(pigment_before), water(pigment_before)
    {
    }

    void Read(const FlowPlace& place)
    {
        place.Read(place.layer.Pigment(), v, pigment.data());
        place.Read(place.layer.Water(), v, water.data());
        place.near.ForRuns(v, [&](int from, int to) {
            std::copy_n(pigment.begin() + (from - place.left), to - from, pigment_before.begin() + (from - place.left));
            std::copy_n(water.begin() + (from - place.left), to - from, water_before.begin() + (from - place.left));
        });
    }

    // What flowed over the edge of the layer is lost.
    void Leave(const FlowPlace& place) const
    {
        if (v < 0 || v >= place.layer.height)
            return;
        place.near.ForRuns(v, [&](int from, int to) {
            from = std::max(from, 0);
            to = std::min<int>(to, place.layer.width);
            if (from >= to)
                return;
            place.layer.Pigment()->pb_put(v, from, to - from, pigment.data() + (from - place.left));
            place.layer.Water()->pb_put(v, from, to - from, water.data() + (from - place.left));
        });
    }

    int v = no_row;
    std::vector<uint32_t> pigment_before, pigment, water_before, water; // water: floats
};

void move_water(FlowingRow& from, int i, FlowingRow& to, int there, float amount, bool evenly)
{
    const float water = std::bit_cast<float>(from.water_before[size_t(i)]);
    // A dry gap between hairs draws from all around at once: no more than fills it.
    const std::vector<uint32_t>& filled = evenly ? to.water : to.water_before;
    // Several places pour into the same one. None fills it higher than it stood itself.
    const float room = water - std::bit_cast<float>(to.water[size_t(there)]);
    const float flow = std::min((water - std::bit_cast<float>(filled[size_t(there)])) * amount, room);
    if (!(flow > 0))
        return;
    if (const uint32_t pigment = from.pigment_before[size_t(i)]) {
        const uint32_t share = rounded(flow / water * 65536);
        const PackedDensity whole(pigment);
        const PackedDensity present(to.pigment[size_t(there)]);
        const DensityLot lot(from.water_before[size_t(i)]);
        const auto carry = [&](uint32_t part, uint32_t has) { // as much as there is room for
            return std::min(lot.Part(part, share), PackedDensity::greatest - has);
        };
        PackedDensity carried;
        carried.red = carry(whole.red, present.red);
        carried.green = carry(whole.green, present.green);
        carried.blue = carry(whole.blue, present.blue);
        from.pigment[size_t(i)] = (PackedDensity(from.pigment[size_t(i)]) - carried).Word();
        to.pigment[size_t(there)] = (present + carried).Word();
    }
    const auto add = [](uint32_t& word, float more) {
        word = std::bit_cast<uint32_t>(std::bit_cast<float>(word) + more);
    };
    add(from.water[size_t(i)], -flow);
    add(to.water[size_t(there)], flow);
}

// A wash dries sooner along its edge. What flows after it brings more pigment there.
void dry_edge(FlowingRow& row, int i)
{
    constexpr float lost_a_step = 0.009f;
    const float lost = lost_a_step * std::bit_cast<float>(row.water_before[size_t(i)]);
    uint32_t& water = row.water[size_t(i)];
    water = std::bit_cast<uint32_t>(std::max(std::bit_cast<float>(water) - lost, 0.0f));
}

void move_all(const FlowPlace& place, FlowWays& ways, const RowBand& band, RowRing<FlowingRow>& rows)
{
    for (int v = band.top; v < band.bottom; ++v)
        for (const FlowWays::Way& way : ways.Row(v)) {
            if (way.meets_dry_paper)
                dry_edge(rows.At(v), way.column);
            if (way.neighbour == FlowWays::nowhere)
                continue;
            const Neighbour& neighbour = place.neighbours[size_t(way.neighbour)];
            move_water(rows.At(v), way.column, rows.At(v + neighbour.v), way.column + neighbour.h,
                       place.layer.flow.diffusion_amount, place.layer.flow.stays);
        }
}

// Their memory, for the next one, unless the picture is very large.
FlowWays::Rows& rows_of_last_step()
{
    static FlowWays::Rows kept;
    return kept;
}

// Places that gave all of what they differ by would only exchange it, step by step.
constexpr float most_diffusion = 0.95f;

} // namespace

WaterFlow::WaterFlow(const BrushVariant& brush)
    : pickup(std::clamp(brush.pickup, 0.0f, 1.0f)),
      dry_rate(std::clamp(brush.dry_rate, 0.0f, 1.0f)),
      evaporation_threshold(std::max(brush.evaporation_threshold, 0.0f)),
      grain_soak_in(brush.grain_soak_in),
      diffusion_amount(std::clamp(brush.diffusion_amount, 0.0f, most_diffusion)),
      capillary_factor(brush.capillary_factor),
      wind_direction(brush.diffuse_direction),
      wind_force(brush.diffuse_direction_amount),
      accurate(brush.diffuse_accurate),
      stays(brush.use_feature_map && brush.capillary_factor == 0 && brush.diffuse_direction_amount == 0)
{
}

PartedWork flow_over_paper(water_color_layer& layer, const RowBlocks& wet, int64_t pixels_at_once, RowBlocks& changed)
{
    const std::span<const Neighbour> neighbours =
        layer.flow.accurate ? std::span<const Neighbour>(nearest) : std::span<const Neighbour>(ring);
    const int reach = layer.flow.accurate ? 1 : farthest_flow;
    const FlowPlace place(layer, wet, neighbours, reach);
    layer.KeepFlowForUndo(place.near);
    FlowWays ways(place, std::exchange(rows_of_last_step(), {}));
    for (RowBand band(wet.area(), pixels_at_once); band.Next();) {
        ways.FindWater(band);
        co_yield PartDone();
    }
    for (RowBand band(wet.area(), pixels_at_once); band.Next();) {
        ways.Choose(band);
        co_yield PartDone();
    }
    layer.wet.chances = ways.NextChances();
    // Places fill up, so the order counts: this part is for one thread.
    RowRing<FlowingRow> rows(place, reach);
    for (RowBand band(wet.area(), pixels_at_once); band.Next();) {
        move_all(place, ways, band, rows);
        co_yield PartDone();
    }
    rows.LeaveAll();
    constexpr int64_t most_pixels = 50'000'000;
    if (int64_t(place.count) * rect_height(wet.area()) <= most_pixels)
        rows_of_last_step() = ways.TakeRows();
    layer.wet.area = common_rect(place.near.area(), layer.Whole());
    changed = place.near;
}

WindWeights wind_weights(const WaterFlow& way)
{
    constexpr double full_turn = 2 * std::numbers::pi;
    constexpr int across[] = {2, 2, 2, 1, 0, -1, -2, -2, -2, -2, -2, -1, 0, 1, 2, 2};
    const auto angle_of = [&](int direction) {
        const double angle = std::atan2(across[(direction + 12) % 16], across[direction]);
        return angle < 0 ? angle + full_turn : angle;
    };
    WindWeights weights = {};
    double wind = std::fmod(double(way.wind_direction), full_turn);
    if (!(wind >= 0))
        wind = wind < 0 ? wind + full_turn : 0;
    const int step = way.accurate ? 2 : 1;
    int before = 0;
    while (before + step < 16 && angle_of(before + step) <= wind)
        before += step;
    const int behind = (before + step) % 16;
    const double from = angle_of(before), to = behind ? angle_of(behind) : full_turn;
    weights[size_t(before)] = float(1 - (wind - from) / (to - from));
    weights[size_t(behind)] = 1 - weights[size_t(before)];
    return weights;
}
