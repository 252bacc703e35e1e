#include "tavolin/painting/water_color_flow.h"

#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/random.h"
#include "riplib/picture_database.h"
#include "tavolin/document/rects.h"
#include "tavolin/painting/packed_density.h"
#include "tavolin/painting/water_color_layer.h"

#include <bit>
#include <cmath>
#include <numbers>
#include <span>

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
    // The next few, at most as many as there are directions.
    const float* Next(size_t count)
    {
        const float* const first = &numbers_[next_];
        next_ = (next_ + count) % period;
        return first;
    }

private:
    static constexpr size_t period = 10000;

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

    const std::vector<float> numbers_ = Make();
    size_t next_ = 0;
};

// The rows around the one that flows: as they were, and as they become.
class FlowWindow
{
public:
    struct Row {
        int v = 0;
        std::vector<uint32_t> pigment_before, pigment;
        std::vector<float> water_before, water;
        std::vector<uint8_t> grain;
    };

    FlowWindow(water_color_layer& layer, const Rect& area, int reach)
        : layer_(layer),
          left_(area.left - reach),
          count_(rect_width(area) + 2 * reach),
          reach_(reach),
          rows_(size_t(2 * reach + 1))
    {
        for (int v = area.top - reach; v < area.top + reach; ++v)
            Read(v);
    }
    ~FlowWindow()
    {
        for (const Row& row : rows_)
            Write(row);
    }
    FlowWindow(const FlowWindow&) = delete;
    FlowWindow& operator=(const FlowWindow&) = delete;

    // To be called for one row after the other.
    void MoveTo(int v)
    {
        Write(At(v + reach_));
        Read(v + reach_);
    }
    Row& At(int v) { return rows_[size_t(v + 2 * int(rows_.size())) % rows_.size()]; }

private:
    void Read(int v)
    {
        Row& row = At(v);
        row.v = v;
        row.pigment.resize(count_);
        row.water.resize(count_);
        words_.resize(count_);
        layer_.Pigment()->pb_get_extended(v, left_, count_, row.pigment.data());
        layer_.Water()->pb_get_extended(v, left_, count_, words_.data());
        std::ranges::transform(words_, row.water.begin(), [](uint32_t word) { return std::bit_cast<float>(word); });
        row.pigment_before = row.pigment;
        row.water_before = row.water;
        row.grain = layer_.GrainRow(v, left_, count_);
    }

    // What flowed over the edge of the layer is lost.
    void Write(const Row& row)
    {
        const bool has_changed = row.water != row.water_before || row.pigment != row.pigment_before;
        if (!has_changed || row.v < 0 || row.v >= layer_.height)
            return;
        const int from = std::max(0, -left_), to = std::min(count_, layer_.width - left_);
        words_.resize(count_);
        std::ranges::transform(row.water, words_.begin(), [](float water) { return std::bit_cast<uint32_t>(water); });
        layer_.Pigment()->pb_put(row.v, left_ + from, to - from, row.pigment.data() + from);
        layer_.Water()->pb_put(row.v, left_ + from, to - from, words_.data() + from);
    }

    water_color_layer& layer_;
    const int left_, count_, reach_;
    std::vector<Row> rows_;
    std::vector<uint32_t> words_;
};

class Flow
{
public:
    explicit Flow(const WaterFlow& way)
        : amount_(way.diffusion_amount),
          capillary_(way.capillary_factor),
          gust_(40 * way.wind_force),
          wind_(wind_weights(way))
    {
    }

    void Row(FlowWindow& window, int v, int reach, std::span<const Neighbour> neighbours)
    {
        static Chances chances;
        Direction directions[std::size(ring)];
        for (size_t k = 0; k < neighbours.size(); ++k) {
            const Neighbour& neighbour = neighbours[k];
            FlowWindow::Row& to = window.At(v + neighbour.v);
            directions[k] = {to.water_before.data() + neighbour.h, to.grain.data() + neighbour.h,
                             wind_[size_t(neighbour.direction)], &to, neighbour.h};
        }
        FlowWindow::Row& from = window.At(v);
        for (int i = reach; i < int(from.water_before.size()) - reach; ++i) {
            if (!(from.water_before[i] > 0))
                continue;
            const Direction& best =
                Best({directions, neighbours.size()}, from.water_before[i], from.grain[i], i, chances);
            Move(from, i, *best.to, i + best.h);
        }
    }

private:
    // Where a pixel of the row may send its water: its neighbour is at the same index.
    struct Direction {
        const float* water;
        const uint8_t* grain;
        float wind;
        FlowWindow::Row* to;
        int h;
    };

    const Direction& Best(std::span<const Direction> directions, float water, int grain, int i, Chances& chances) const
    {
        const float* const chance = chances.Next(directions.size());
        size_t best = 0;
        float best_score = 0;
        for (size_t k = 0; k < directions.size(); ++k) {
            const Direction& to = directions[k];
            const float pull = water - to.water[i] + float(to.grain[i] - grain) * capillary_;
            const float score = chance[k] + pull + (chance[k] < to.wind ? gust_ : 0);
            if (k > 0 && score <= best_score)
                continue;
            best = k;
            best_score = score;
        }
        return directions[best];
    }

    void Move(FlowWindow::Row& from, int i, FlowWindow::Row& to, int there) const
    {
        const float water = from.water_before[i];
        const float flow = (water - to.water_before[there]) * amount_;
        if (!(flow > 0))
            return;
        if (from.pigment_before[i]) {
            const auto share = uint32_t(std::lround(flow / water * 65536));
            const PackedDensity whole(from.pigment_before[i]);
            const PackedDensity present(to.pigment[there]);
            const auto carry = [share](uint32_t pigment, uint32_t there) { // as much as there is room for
                return std::min(pigment * share >> 16, PackedDensity::greatest - there);
            };
            PackedDensity carried;
            carried.red = carry(whole.red, present.red);
            carried.green = carry(whole.green, present.green);
            carried.blue = carry(whole.blue, present.blue);
            from.pigment[i] = (PackedDensity(from.pigment[i]) - carried).Word();
            to.pigment[there] = (present + carried).Word();
        }
        from.water[i] -= flow;
        to.water[there] += flow;
    }

    const float amount_, capillary_, gust_;
    const WindWeights wind_;
};

} // namespace

WaterFlow::WaterFlow(const BrushVariant& brush)
    : pickup(std::clamp(brush.pickup, 0.0f, 1.0f)),
      dry_rate(std::clamp(brush.dry_rate, 0.0f, 1.0f)),
      evaporation_threshold(std::max(brush.evaporation_threshold, 0.0f)),
      grain_soak_in(brush.grain_soak_in),
      diffusion_amount(std::clamp(brush.diffusion_amount, 0.0f, 1.0f)),
      capillary_factor(brush.capillary_factor),
      wind_direction(brush.diffuse_direction),
      wind_force(brush.diffuse_direction_amount),
      accurate(brush.diffuse_accurate)
{
}

void flow_over_paper(water_color_layer& layer)
{
    if (layer.wet.is_dry)
        return;
    const std::span<const Neighbour> neighbours =
        layer.flow.accurate ? std::span<const Neighbour>(nearest) : std::span<const Neighbour>(ring);
    const int reach = layer.flow.accurate ? 1 : 2;
    Rect area = layer.wet.area;
    MacInsetRect(&area, int16_t(-reach), int16_t(-reach));
    area = common_rect(area, layer.Whole());
    if (is_empty_rect(area))
        return;
    layer.KeepFlowForUndo(area);
    Flow flow(layer.flow);
    FlowWindow window(layer, area, reach);
    for (int v = area.top; v < area.bottom; ++v) {
        window.MoveTo(v);
        flow.Row(window, v, reach, neighbours);
    }
    layer.wet.area = area;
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
