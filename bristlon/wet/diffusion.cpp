#include "bristlon/wet/diffusion.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/densities.h"
#include "bristlon/store/selected_area.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/vectors.h"
#include "riplib/picture_database.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <memory>
#include <new>
#include <span>
#include <vector>

namespace bristlon
{

namespace
{

constexpr int reach = 2;  // pixels that paint moves in a pass
constexpr int block = 32; // cells of a row that are looked at together
constexpr uint32_t dry_paper = 0xFFFFFFFF;
constexpr uint32_t crept_top = 0x41000000;

struct Step {
    int down, across;
};

// The ways that paint may go; the first lets it stay. After the straight ones come, for each corner, the two cells
// beside it: paint goes where the paper is higher, or to the second.
constexpr Step ways[] = {{0, 0},  {-2, 0}, {0, 2}, {2, 0}, {0, -2}, {-1, -2}, {-2, -1},
                         {-2, 1}, {-1, 2}, {1, 2}, {2, 1}, {2, -1}, {1, -2}};
constexpr uint8_t stays = 0, first_straight = 1, first_beside_corner = 5;
constexpr Step corners[] = {{-2, -2}, {-2, 2}, {2, 2}, {2, -2}};

// The ways by which paint reaches a cell, in the order of the cells that it comes from.
constexpr auto arrivals = [] {
    std::array<uint8_t, std::size(ways)> order = {};
    for (uint8_t way = 0; way < order.size(); ++way)
        order[way] = way;
    std::ranges::sort(order, [](uint8_t a, uint8_t b) {
        return ways[a].down != ways[b].down ? ways[a].down > ways[b].down : ways[a].across > ways[b].across;
    });
    return order;
}();

// The rows around a block, from two above it to two below: what one array holds of them, from the block's first cell
// on.
template <class Value>
class RowsAround
{
public:
    RowsAround(const Value* values, const std::array<size_t, 2 * reach + 1>& places)
    {
        for (size_t i = 0; i < places.size(); ++i)
            m_rows[i] = values + places[i];
    }

    const Value* At(Step step) const { return m_rows[size_t(step.down + reach)] + step.across; }

private:
    std::array<const Value*, 2 * reach + 1> m_rows;
};

inline int channel_of(uint32_t cell, int shift)
{
    return int((cell ? cell : dry_paper) >> shift & 0xFF);
}

// How willingly paint goes from each cell of a block to another: to lighter paint and to higher paper.
inline void score(const RowsAround<uint32_t>& cells, const RowsAround<uint8_t>& grain, Step step, int* scores)
{
    const uint32_t* const here = cells.At(ways[stays]);
    const uint32_t* const there = cells.At(step);
    const uint8_t* const paper = grain.At(ways[stays]);
    const uint8_t* const paper_there = grain.At(step);
    for (int i = 0; i < block; ++i) {
        const int red = channel_of(there[i], 16) - channel_of(here[i], 16);
        const int green = channel_of(there[i], 8) - channel_of(here[i], 8);
        const int blue = channel_of(there[i], 0) - channel_of(here[i], 0);
        scores[i] = ((paper_there[i] - paper[i]) >> 1) + std::max(std::max(red, green), blue);
    }
}

// The way of each cell's paint.
[[FOR_WIDE_VECTORS]] void choose_ways(const RowsAround<uint32_t>& cells, const RowsAround<uint8_t>& grain, int* chosen)
{
    constexpr int worst = -256;
    int best_straight[block], best_corner[block], beside_corner[block], scores[block];
    for (int i = 0; i < block; ++i) {
        best_straight[i] = best_corner[i] = worst;
        chosen[i] = beside_corner[i] = stays;
    }
    for (int k = 0; k < 4; ++k) {
        const int way = first_straight + k;
        score(cells, grain, ways[way], scores);
        for (int i = 0; i < block; ++i) {
            chosen[i] = scores[i] > best_straight[i] ? way : chosen[i];
            best_straight[i] = std::max(scores[i], best_straight[i]);
        }
    }
    for (int k = 0; k < 4; ++k) {
        const int first = first_beside_corner + 2 * k, second = first + 1;
        const uint8_t* const first_paper = grain.At(ways[first]);
        const uint8_t* const second_paper = grain.At(ways[second]);
        score(cells, grain, corners[k], scores);
        for (int i = 0; i < block; ++i) {
            const int beside = second_paper[i] < first_paper[i] ? first : second;
            beside_corner[i] = scores[i] > best_corner[i] ? beside : beside_corner[i];
            best_corner[i] = std::max(scores[i], best_corner[i]);
        }
    }
    for (int i = 0; i < block; ++i)
        chosen[i] = 4 * best_corner[i] > 5 * best_straight[i] ? beside_corner[i] : chosen[i];
}

// What reaches or leaves each cell of a block: a bit for each of the arrivals.
struct Hits {
    uint8_t first[block], last[block]; // of the first eight, and of the others

    uint32_t Of(int cell) const { return first[cell] | uint32_t(last[cell]) << 8; }
};

inline void add_hits(const RowsAround<uint8_t>& chosen, uint8_t way, uint8_t bit, uint8_t* hits)
{
    const uint8_t* const from = chosen.At({-ways[way].down, -ways[way].across});
    for (int i = 0; i < block; ++i) {
        const bool is_hit = way == stays ? from[i] != stays : from[i] == way;
        hits[i] = uint8_t(hits[i] | (is_hit ? bit : 0));
    }
}

// False: nothing.
[[FOR_WIDE_VECTORS]] bool find_hits(const RowsAround<uint8_t>& chosen, Hits& found)
{
    Hits hits = {};
#pragma GCC unroll 13
    for (size_t k = 0; k < arrivals.size(); ++k)
        add_hits(chosen, arrivals[k], uint8_t(1 << k % 8), k < 8 ? hits.first : hits.last);
    uint8_t any = 0;
    for (int i = 0; i < block; ++i)
        any |= hits.first[i] | hits.last[i];
    found = hits;
    return any != 0;
}

// What a cell gives to another, as densities; blue first.
using Amounts = std::array<int16_t, 3>;

// One mark for each block of each row.
class BlockMarks
{
public:
    BlockMarks(int rows, int blocks) : m_width(size_t(blocks) + 2), m_marks(m_width * size_t(rows + 2 * reach)) {}

    uint8_t* Row(int row) { return &m_marks[size_t(row + reach) * m_width + 1]; }

    // Marks the blocks to which paint may come from those that `from` marks.
    void Surround(int row, BlockMarks& from)
    {
        uint8_t* const __restrict marks = Row(row);
        for (int v = row - reach; v <= row + reach; ++v) {
            const uint8_t* const source = from.Row(v);
            for (size_t i = 0; i < m_width - 2; ++i)
                marks[i] |= uint8_t(source[i - 1] | source[i] | source[i + 1]);
        }
    }

private:
    const size_t m_width;
    std::vector<uint8_t> m_marks;
};

// The wet cells of an area, with those around it that take part. In each pass all paint first chooses its way, by what
// was there before; then every cell gathers what comes to it and leaves it, in the order of the cells.
//
// Only blocks that paint can reach are stored. Those of a row that lie side by side do so in memory, too.
class Diffusion
{
public:
    Diffusion(PictureRecord& owner, const PictureRecord& document, const Rect& area, int passes)
        : m_owner(owner),
          m_origin_h(&owner == &document ? 0 : owner.origin_h),
          m_origin_v(&owner == &document ? 0 : owner.origin_v),
          m_top(area.top - reach),
          m_left(area.left - reach),
          m_rows(area.bottom - area.top + 1 + 2 * reach), // the row below the area gives paint, too
          m_columns(area.right - area.left + 2 * reach),
          m_blocks((m_columns + block - 1) / block),
          m_densities(brush_state()),
          m_painted(m_rows, m_blocks),
          m_reached(m_rows, m_blocks),
          m_changed(m_rows, m_blocks),
          m_places(size_t(m_rows + 2 * reach) * size_t(m_blocks), no_block)
    {
        OnRows(0, m_rows, [this](int row) { FindPaint(row); });
        const size_t size = PlaceBlocks(passes);
        m_cells.resize(size);
        m_amounts = std::make_unique_for_overwrite<Amounts[]>(size);
        m_grain.resize(size);
        m_ways.resize(size);
        OnRows(0, m_rows, [this](int row) { Read(row); });
        if (document.path_mode)
            m_selected = read_selection(document, {m_left, m_top, m_left + m_columns, m_top + m_rows}, m_origin_h,
                                        m_origin_v, selection_of(document));
    }

    void Pass()
    {
        RepeatEdges();
        OnRows(0, m_rows, [this](int row) {
            m_reached.Surround(row, m_painted);
            if (row >= reach && row < m_rows - reach)
                ChooseWays(row);
        });
        OnRows(FirstKept(), EndOfKept(), [this](int row) { Gather(row); });
    }

    void Store()
    {
        OnRows(FirstKept(), EndOfKept(), [this](int row) {
            for (int i = 0; i < m_blocks; ++i)
                if (m_changed.Row(row)[i])
                    WriteBlock(row, i);
        });
    }

private:
    static constexpr size_t no_block = reach; // a place that stays dry

    template <class Visit>
    void OnRows(int first, int end, const Visit& visit) const
    {
        constexpr size_t cells_worth_a_team = 60000;
        [[maybe_unused]] const bool is_for_team = m_cells.size() >= cells_worth_a_team;
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16) if (is_for_team)
        for (int row = first; row < end; ++row)
            errors.Try([&] { visit(row); });
        errors.Rethrow();
    }

    size_t& PlaceOf(int row, int index)
    {
        return m_places[size_t(row + reach) * size_t(m_blocks) + size_t(index)];
    }
    bool IsStored(int row, int index)
    {
        return PlaceOf(row, index) != no_block;
    }
    std::array<size_t, 2 * reach + 1> PlacesAround(int row, int index)
    {
        return {PlaceOf(row - 2, index), PlaceOf(row - 1, index), PlaceOf(row, index), PlaceOf(row + 1, index),
                PlaceOf(row + 2, index)};
    }

    // The part of the picture that the paint may reach. The last rows only look on.
    int FirstKept() const
    {
        return std::max(-m_top, 0);
    }
    int EndOfKept() const
    {
        return m_rows - 2 * reach;
    }
    int FirstColumn() const
    {
        return std::max(-m_left, 0);
    }
    int EndOfColumns() const
    {
        return std::min(m_columns, m_owner.width - m_left);
    }
    int FirstColumn(int index) const
    {
        return std::max(index * block, FirstColumn());
    }
    int EndOfColumns(int index) const
    {
        return std::min((index + 1) * block, EndOfColumns());
    }

    int RowOfPicture(int row) const
    {
        return std::clamp(m_top + row, 0, m_owner.height - 1);
    }

    void FindPaint(int row)
    {
        const IPictureDatabase& wet = *database_ref_get(m_owner.digital_wet_plane);
        const int v = RowOfPicture(row);
        std::array<uint32_t, tile_size> cells;
        for (int column = FirstColumn(), end; column < EndOfColumns(); column = end) {
            const int h = m_left + column;
            end = std::min(EndOfColumns(), (h / tile_size + 1) * tile_size - m_left);
            const ITileControl& tile = *wet.GetTileControl(v / tile_size * wet.GetXTiles() + h / tile_size);
            if (tile.IsConstant() && tile.GetConstValue() == 0)
                continue;
            wet.pb_get(v, h, end - column, cells.data());
            for (int i = 0; i < end - column; ++i)
                if (MayMove(cells[size_t(i)]))
                    m_painted.Row(row)[(column + i) / block] = 1;
        }
    }

    static bool MayMove(uint32_t cell)
    {
        return cell != 0 && !(cell & diffused_mark);
    }

    // The number of cells to store. In all passes together paint comes so far, and looks a little farther.
    size_t PlaceBlocks(int passes)
    {
        const int down = reach * (passes + 2), across = (reach * (passes + 1) + block - 1) / block;
        std::vector<int> last_painted(size_t(m_blocks), -down - 1), next_painted(size_t(m_blocks), m_rows + down);
        std::vector<std::vector<uint8_t>> stored(size_t(m_rows + 2 * reach), std::vector<uint8_t>(size_t(m_blocks)));
        const auto mark = [&](int row, std::vector<int>& painted) {
            for (int i = 0; i < m_blocks; ++i) {
                if (row >= 0 && row < m_rows && m_painted.Row(row)[i])
                    painted[size_t(i)] = row;
                if (std::abs(row - painted[size_t(i)]) <= down)
                    stored[size_t(row + reach)][size_t(i)] = 1;
            }
        };
        for (int row = -reach; row < m_rows + reach; ++row)
            mark(row, last_painted);
        for (int row = m_rows + reach - 1; row >= -reach; --row)
            mark(row, next_painted);

        size_t size = no_block + block + reach;
        for (int row = -reach; row < m_rows + reach; ++row) {
            const std::vector<uint8_t>& marks = stored[size_t(row + reach)];
            for (int i = 0, end = 0; i < m_blocks; ++i) { // `end`: of the blocks beside the last marked one
                for (int k = i; k <= std::min(i + across, m_blocks - 1) && end <= i; ++k)
                    if (marks[size_t(k)])
                        end = i + 1;
                if (marks[size_t(i)])
                    end = i + across + 1;
                if (i >= end)
                    continue;
                const bool goes_on = i > 0 && IsStored(row, i - 1);
                PlaceOf(row, i) = size + (goes_on ? 0 : reach);
                size = PlaceOf(row, i) + block;
            }
            size += reach;
        }
        return size + reach;
    }

    void Read(int row)
    {
        for (int i = 0; i < m_blocks; ++i)
            if (IsStored(row, i)) {
                const int from = FirstColumn(i), to = EndOfColumns(i);
                m_owner.digital_wet_plane->pb_get(RowOfPicture(row), m_left + from, to - from,
                                                  &m_cells[PlaceOf(row, i) + size_t(from - i * block)]);
                ReadGrain(row, i * block, &m_grain[PlaceOf(row, i)]);
            }
    }

    void ReadGrain(int row, int column, uint8_t* grain) const
    {
        constexpr uint8_t smooth_paper = 255;
        const int height = *context.paper_height, width = *context.paper_width;
        if (height <= 0 || width <= 0 || !*context.paper_grain) {
            std::fill_n(grain, block, smooth_paper);
            return;
        }
        const int v = wrapped(m_top + row + m_origin_v + *context.paper_offset_v, height);
        const uint8_t* const paper = *context.paper_grain + ptrdiff_t(v) * *context.paper_row_bytes;
        int h = wrapped(m_left + column + m_origin_h + *context.paper_offset_h, width);
        for (int i = 0; i < block; ++i) {
            grain[i] = paper[h];
            h = h + 1 == width ? 0 : h + 1;
        }
    }

    uint32_t& Cell(int row, int column)
    {
        return m_cells[PlaceOf(row, column / block) + size_t(column % block)];
    }

    // Beyond the picture lies what is at its edge. Above it changes from pass to pass; the rows below stay as they are.
    void RepeatEdges()
    {
        const auto repeat = [this](int row, int column, int from_row, int from_column) {
            if (IsStored(row, column / block) && IsStored(from_row, from_column / block))
                Cell(row, column) = Cell(from_row, from_column);
        };
        for (int row = 0; row < m_rows; ++row) {
            for (int column = 0; column < FirstColumn(); ++column)
                repeat(row, column, row, FirstColumn());
            for (int column = EndOfColumns(); column < m_columns; ++column)
                repeat(row, column, row, EndOfColumns() - 1);
        }
        for (int row = 0; row < FirstKept(); ++row)
            for (int column = 0; column < m_columns; ++column)
                repeat(row, column, FirstKept(), column);
    }

    void ChooseWays(int row)
    {
        for (int i = 0; i < m_blocks; ++i) {
            if (!m_painted.Row(row)[i])
                continue;
            const RowsAround<uint32_t> cells(m_cells.data(), PlacesAround(row, i));
            int chosen[block];
            choose_ways(cells, RowsAround<uint8_t>(m_grain.data(), PlacesAround(row, i)), chosen);
            const int from = std::max(reach - i * block, 0), to = std::min(m_columns - reach - i * block, block);
            for (int k = from; m_selected && k < to; ++k)
                if (const Step& step = ways[chosen[k]]; !IsSelected(row + step.down, i * block + k + step.across))
                    chosen[k] = stays;
            const size_t place = PlaceOf(row, i);
            Give(cells, {chosen, size_t(block)}, from, to, &m_ways[place], &m_amounts[place]);
        }
    }

    bool IsSelected(int row, int column) const
    {
        constexpr uint8_t half = 128;
        return m_selected[size_t(row) * size_t(m_columns) + size_t(column)] >= half;
    }

    void Give(const RowsAround<uint32_t>& cells, std::span<const int> chosen, int from, int to,
              uint8_t* __restrict taken, Amounts* __restrict given) const
    {
        const Densities densities = m_densities;
        const uint32_t* const here = cells.At(ways[stays]);
        for (int k = from; k < to; ++k) {
            const int way = MayMove(here[k]) ? chosen[size_t(k)] : stays;
            taken[k] = uint8_t(way);
            if (way != stays)
                given[k] = AmountsBetween(densities, here[k], cells.At(ways[way])[k]);
        }
    }

    // Three eighths of the difference in density.
    static Amounts AmountsBetween(const Densities& densities, uint32_t from, uint32_t to)
    {
        const auto amount = [&](int shift) {
            const int32_t more = densities.Of(channel_of(from, shift)) - densities.Of(channel_of(to, shift));
            return int16_t(6 * std::max(more, 0) >> 4);
        };
        return {amount(0), amount(8), amount(16)};
    }

    void Gather(int row)
    {
        Hits hits;
        for (int i = 0; i < m_blocks; ++i) {
            if (!m_reached.Row(row)[i])
                continue;
            const auto places = PlacesAround(row, i);
            const RowsAround<uint8_t> chosen(m_ways.data(), places);
            if (!find_hits(chosen, hits))
                continue;
            m_changed.Row(row)[i] = m_painted.Row(row)[i] = 1;
            const int from = FirstColumn(i) - i * block, to = EndOfColumns(i) - i * block;
            Gather(hits, RowsAround<Amounts>(m_amounts.get(), places), from, to, &m_cells[PlaceOf(row, i)]);
        }
    }

    void Gather(const Hits& hits, const RowsAround<Amounts>& amounts, int from, int to, uint32_t* cells) const
    {
        const Densities densities = m_densities;
        for (int i = from; i < to; ++i) {
            uint32_t cell = cells[i];
            for (uint32_t left = hits.Of(i); left; left &= left - 1) {
                const uint8_t way = arrivals[size_t(std::countr_zero(left))];
                const Amounts& moved = amounts.At({-ways[way].down, -ways[way].across})[i];
                cell = Changed(densities, cell, moved, way == stays ? -1 : 1);
            }
            cells[i] = cell;
        }
    }

    static uint32_t Changed(const Densities& densities, uint32_t cell, const Amounts& amounts, int sign)
    {
        const auto changed = [&](int shift, int amount) {
            return uint32_t(densities.Channel(densities.Of(channel_of(cell, shift)) + sign * amount)) << shift;
        };
        return crept_top | changed(16, amounts[2]) | changed(8, amounts[1]) | changed(0, amounts[0]);
    }

    void WriteBlock(int row, int index)
    {
        const int from = FirstColumn(index), to = EndOfColumns(index);
        m_owner.digital_wet_plane->pb_put(m_top + row, m_left + from, to - from,
                                          &m_cells[PlaceOf(row, index) + size_t(from - index * block)]);
    }

    PictureRecord& m_owner;
    const int m_origin_h, m_origin_v; // of a layer, in its document
    const int m_top, m_left, m_rows, m_columns, m_blocks;
    const Densities m_densities;
    BlockMarks m_painted, m_reached, m_changed;
    std::vector<size_t> m_places; // of the blocks' first cells
    std::vector<uint32_t> m_cells;
    std::unique_ptr<Amounts[]> m_amounts; // of paint that moves
    std::vector<uint8_t> m_grain, m_ways;
    std::shared_ptr<const uint8_t[]> m_selected; // by row and column; null: all
};

} // namespace

bool diffuse_wet_paint(PictureRecord& owner, const PictureRecord& document, const Rect& area, int passes)
{
    try {
        Diffusion diffusion(owner, document, area, passes);
        for (int i = 0; i < passes; ++i)
            diffusion.Pass();
        diffusion.Store();
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

} // namespace bristlon
