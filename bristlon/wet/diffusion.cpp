#include "bristlon/wet/diffusion.h"

#include "bristlon/engine/state.h"
#include "bristlon/store/densities.h"
#include "riplib/picture_database.h"

#include <array>
#include <new>
#include <vector>

namespace bristlon
{

namespace
{

constexpr int reach = 2; // pixels that paint moves in a pass
constexpr int window_rows = 2 * reach + 1;
constexpr uint32_t dry_paper = 0xFFFFFFFF;
constexpr uint32_t crept_top = 0x41000000;

struct Step {
    int8_t down, across;
};

constexpr Step straight[] = {{-2, 0}, {0, 2}, {2, 0}, {0, -2}};

// A corner stands for the two cells beside it; paint goes where the paper is higher, or to the second.
struct Corner {
    Step corner, first, second;
};
constexpr Corner corners[] = {
    {{-2, -2}, {-1, -2}, {-2, -1}},
    {{-2, 2}, {-2, 1}, {-1, 2}},
    {{2, 2}, {1, 2}, {2, 1}},
    {{2, -2}, {2, -1}, {1, -2}},
};

// The paper and the wet rows around one row of the picture. What a pass decides by stays as it was before the pass;
// what it changes gathers beside it.
class DiffusionWindow
{
public:
    DiffusionWindow(picture_record& owner, const Rect& area)
        : owner_(owner), area_(area), width_(area.right - area.left + 2 * reach), densities_(brush_state())
    {
        for (Row& row : rows_) {
            row.before.resize(size_t(width_));
            row.after.resize(size_t(width_));
            row.grain.resize(size_t(width_));
        }
    }

    void Run()
    {
        for (int v = area_.top - reach; v < area_.top + reach; ++v)
            Read(v);
        for (int v = area_.top; v <= area_.bottom; ++v) {
            Read(v + reach);
            for (int column = reach; column < width_ - reach; ++column)
                Diffuse(v, column);
            Write(v - reach);
        }
    }

private:
    struct Row {
        std::vector<uint32_t> before, after;
        std::vector<uint8_t> grain;
    };

    Row& At(int v) { return rows_[size_t(v - area_.top + reach) % window_rows]; }
    uint32_t Before(int v, int column) { return At(v).before[size_t(column)]; }
    int Grain(int v, int column) { return At(v).grain[size_t(column)]; }

    void Read(int v)
    {
        Row& row = At(v);
        const int first = area_.left - reach;
        const int from = std::max(first, 0), to = std::min<int>(first + width_, owner_.width);
        owner_.digital_wet_plane->pb_get(std::clamp(v, 0, owner_.height - 1), from, to - from,
                                         &row.after[size_t(from - first)]);
        std::fill(row.after.begin(), row.after.begin() + (from - first), row.after[size_t(from - first)]);
        std::fill(row.after.begin() + (to - first), row.after.end(), row.after[size_t(to - first - 1)]);
        std::replace_copy(row.after.begin(), row.after.end(), row.before.begin(), 0u, dry_paper);
        ReadGrain(v, row.grain);
    }

    void ReadGrain(int v, std::vector<uint8_t>& grain) const
    {
        constexpr uint8_t smooth_paper = 255;
        const int height = *context.paper_height, width = *context.paper_width;
        if (height <= 0 || width <= 0 || !*context.paper_grain)
            return std::fill(grain.begin(), grain.end(), smooth_paper);
        const auto wrapped = [](int value, int size) { return (value % size + size) % size; };
        const uint8_t* paper =
            *context.paper_grain + ptrdiff_t(wrapped(v + *context.paper_offset_v, height)) * *context.paper_row_bytes;
        int column = wrapped(area_.left - reach + *context.paper_offset_h, width);
        for (uint8_t& value : grain) {
            value = paper[column];
            column = column + 1 == width ? 0 : column + 1;
        }
    }

    void Write(int v)
    {
        const int first = area_.left - reach;
        const int from = std::max(first, 0), to = std::min<int>(first + width_, owner_.width);
        if (v >= 0 && v < owner_.height)
            owner_.digital_wet_plane->pb_put(v, from, to - from, &At(v).after[size_t(from - first)]);
    }

    // How willingly paint goes from a cell to another: to lighter paint and to higher paper.
    int Score(int v, int column, Step step)
    {
        const uint32_t here = Before(v, column), there = Before(v + step.down, column + step.across);
        const int paper = (Grain(v + step.down, column + step.across) - Grain(v, column)) >> 1;
        return paper + std::max({red_of(there) - red_of(here), green_of(there) - green_of(here),
                                 blue_of(there) - blue_of(here)});
    }

    void Diffuse(int v, int column)
    {
        const uint32_t here = Before(v, column);
        if (here == dry_paper || here & diffused_mark)
            return;
        constexpr int worst = -256;
        int best_straight = worst, best_corner = worst;
        Step target = {0, 0};
        for (const Step& step : straight)
            if (const int score = Score(v, column, step); score > best_straight) {
                best_straight = score;
                target = step;
            }
        const Corner* corner = nullptr;
        for (const Corner& candidate : corners)
            if (const int score = Score(v, column, candidate.corner); score > best_corner) {
                best_corner = score;
                corner = &candidate;
            }
        if (4 * best_corner > 5 * best_straight) {
            if (!corner)
                return;
            const int first = Grain(v + corner->first.down, column + corner->first.across);
            const int second = Grain(v + corner->second.down, column + corner->second.across);
            target = second < first ? corner->first : corner->second;
        }
        if (target.down || target.across)
            Transfer(v, column, v + target.down, column + target.across);
    }

    // Three eighths of the difference in density.
    void Transfer(int v, int column, int to_v, int to_column)
    {
        const uint32_t from_before = Before(v, column), to_before = Before(to_v, to_column);
        uint32_t& from = At(v).after[size_t(column)];
        uint32_t& to = At(to_v).after[size_t(to_column)];
        uint32_t new_from = 0, new_to = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const auto density = [=, this](uint32_t cell) { return densities_.Of(int32_t(cell >> shift & 0xFF)); };
            const int32_t amount = 6 * std::max(density(from_before) - density(to_before), 0) >> 4;
            new_from |= uint32_t(densities_.Channel(density(from ? from : dry_paper) - amount)) << shift;
            new_to |= uint32_t(densities_.Channel(density(to ? to : dry_paper) + amount)) << shift;
        }
        from = new_from | crept_top;
        to = new_to | crept_top;
    }

    picture_record& owner_;
    const Rect area_;
    const int width_;
    const Densities densities_;
    std::array<Row, window_rows> rows_;
};

} // namespace

bool diffuse_wet_paint(picture_record& owner, const Rect& area, int passes)
{
    try {
        DiffusionWindow window(owner, area);
        for (int i = 0; i < passes; ++i)
            window.Run();
        return true;
    } catch (const std::bad_alloc&) {
        return false;
    }
}

} // namespace bristlon
