#include "tavolin/shapes/scan_converter.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace
{

constexpr int fraction_bits = 15;
constexpr int32_t one = 1 << fraction_bits;

// Edges may begin and end at as many heights of a row as this allows for all of its edges together; where there are
// more, they are moved to the nearest of even ones.
constexpr size_t most_pieces = 0x40000;
constexpr size_t least_heights = 4, most_heights = 1024;

int pixel_of(int32_t coordinate)
{
    return coordinate >> fraction_bits;
}

int32_t fraction_of(int32_t coordinate)
{
    return coordinate & (one - 1);
}

} // namespace

int32_t CScanConverter::Edge::XAt(int32_t y) const
{
    if (y >= bottom_y)
        return bottom_x;
    return y <= top_y ? top_x : int32_t(std::floor(top_x + slope * (double(y) - top_y)));
}

bool CScanConverter::BeginScan(FillRule rule, int width, int height)
{
    EndScan();
    if (width < 1 || height < 1)
        return false;
    rule_ = rule;
    width_ = width;
    height_ = height;
    first_row_ = height;
    if (row_edges_.size() < size_t(height))
        row_edges_.resize(size_t(height), no_edge);
    changes_.assign(size_t(width) + 1, 0);
    first_change_ = width;
    last_change_ = 0;
    return true;
}

bool CScanConverter::AddEdge(float x0, float y0, float x1, float y1)
{
    return AddFixedEdge(nearest_fixed(x0), nearest_fixed(y0), nearest_fixed(x1), nearest_fixed(y1));
}

bool CScanConverter::AddFixedEdge(Fixed x0, Fixed y0, Fixed x1, Fixed y1)
{
    Edge edge = {x0 >> 1, y0 >> 1, x1 >> 1, y1 >> 1, 0, no_edge, true, {}};
    if (edge.bottom_y < edge.top_y) {
        std::swap(edge.top_x, edge.bottom_x);
        std::swap(edge.top_y, edge.bottom_y);
        edge.downward = false;
    }
    if (edge.bottom_y < 0 || pixel_of(edge.top_y) >= height_)
        return false;
    if (edge.top_y == edge.bottom_y || edge.bottom_y == 0)
        return true; // level edges follow from the others; what ends at the upper border covers nothing

    edge.slope = (double(edge.bottom_x) - edge.top_x) / (double(edge.bottom_y) - edge.top_y);
    const int row = std::max(pixel_of(edge.top_y), 0);
    edge.next = row_edges_[size_t(row)];
    row_edges_[size_t(row)] = int32_t(edges_.size());
    edges_.push_back(edge);
    first_row_ = std::min(first_row_, row);
    end_row_ = std::max(end_row_, std::min(height_, pixel_of(edge.bottom_y - 1) + 1));
    return true;
}

bool CScanConverter::RenderSpans(const SpanProc& use)
{
    const bool any_area = edges_.size() >= 2;
    for (int row = first_row_; any_area && row < end_row_; ++row) {
        for (int32_t edge = row_edges_[size_t(row)]; edge != no_edge; edge = edges_[size_t(edge)].next)
            active_.push_back(edge);
        DivideRow(row);
        for (size_t i = 1; i < heights_.size(); ++i)
            FillStrip(heights_[i - 1], heights_[i]);
        for (const int32_t active : active_)
            AddAreaBeside(edges_[size_t(active)]);
        HandOut(row, use);
        const int32_t bottom = (row + 1) * one;
        std::erase_if(active_, [&](int32_t edge) { return edges_[size_t(edge)].bottom_y <= bottom; });
    }
    EndScan();
    return any_area;
}

void CScanConverter::EndScan()
{
    if (first_row_ < end_row_)
        std::fill(row_edges_.begin() + first_row_, row_edges_.begin() + end_row_, no_edge);
    first_row_ = end_row_ = 0;
    edges_.clear();
    active_.clear();
}

// Between two neighbouring heights no edge begins or ends.
void CScanConverter::DivideRow(int row)
{
    const int32_t top = row * one, bottom = top + one;
    heights_.assign({top, bottom});
    for (const int32_t active : active_) {
        const Edge& edge = edges_[size_t(active)];
        for (const int32_t y : {edge.top_y, edge.bottom_y})
            if (y > top && y < bottom)
                heights_.push_back(y);
    }
    if (heights_.size() == 2)
        return;
    const size_t allowed = std::bit_floor(std::clamp(most_pieces / active_.size(), least_heights, most_heights));
    if (heights_.size() > allowed) {
        const int32_t step = one / int32_t(allowed);
        std::ranges::transform(heights_, heights_.begin(), [=](int32_t y) { return (y + step / 2) / step * step; });
    }
    std::ranges::sort(heights_);
    heights_.erase(std::ranges::unique(heights_).begin(), heights_.end());
}

// A height at which two of the pieces cross; that of the top: none do.
int32_t CScanConverter::CrossingIn(int32_t top, int32_t bottom) const
{
    for (size_t i = 1; i < pieces_.size(); ++i) {
        const Piece &left = pieces_[i - 1], &right = pieces_[i];
        if (left.upper_x <= right.upper_x && left.lower_x <= right.lower_x)
            continue;
        const Edge &a = edges_[size_t(left.edge)], &b = edges_[size_t(right.edge)];
        const double apart = (b.top_x - b.slope * b.top_y) - (a.top_x - a.slope * a.top_y);
        const double y = std::floor(apart / (a.slope - b.slope));
        if (y > top && y < bottom)
            return int32_t(y);
    }
    return top;
}

// Where edges cross, the order of what lies inside changes. Else it is that in the strip's middle.
void CScanConverter::FillStrip(int32_t top, int32_t bottom)
{
    const int32_t middle = top + (bottom - top) / 2;
    pieces_.clear();
    for (const int32_t active : active_) {
        const Edge& edge = edges_[size_t(active)];
        if (edge.top_y <= middle && edge.bottom_y > middle)
            pieces_.push_back({edge.XAt(top), edge.XAt(bottom), active, edge.downward});
    }
    if (!std::ranges::is_sorted(pieces_, {}, &Piece::Middle)) {
        std::ranges::sort(pieces_, {}, &Piece::Middle);
        if (pieces_.size() == active_.size())
            std::ranges::transform(pieces_, active_.begin(), &Piece::edge);
    }
    constexpr size_t many = 256; // and so dense that nobody sees it
    if (const int32_t crossing = pieces_.size() < many ? CrossingIn(top, bottom) : top; crossing != top) {
        FillStrip(top, crossing);
        FillStrip(crossing, bottom);
        return;
    }
    if (pieces_.size() % 2 != 0)
        pieces_.pop_back();

    int winding = 0;
    const Piece* left = nullptr;
    for (const Piece& piece : pieces_) {
        if (!left)
            left = &piece;
        winding = rule_ == FillRule::EvenOdd ? !winding : winding + (piece.downward ? -1 : 1);
        if (winding != 0)
            continue;
        LengthenBorder(*left, {top, bottom, 1});
        LengthenBorder(piece, {top, bottom, -1});
        left = nullptr;
    }
}

// A row has more strips when there are more edges in it, however far away. Borders are rounded as a whole, so that
// these change nothing.
void CScanConverter::LengthenBorder(const Piece& piece, const Border& by)
{
    Edge& edge = edges_[size_t(piece.edge)];
    if (edge.border.sign == by.sign && edge.border.bottom == by.top) {
        edge.border.bottom = by.bottom;
        return;
    }
    AddAreaBeside(edge);
    edge.border = by;
}

// Everything to the right of an edge's border. In each column it takes a part of the height with it: the pixel there
// gets what lies beside that part, the pixels behind get all of it.
void CScanConverter::AddAreaBeside(Edge& edge)
{
    const auto [top, bottom, sign] = std::exchange(edge.border, {});
    if (sign == 0)
        return;
    const int32_t height = bottom - top, upper_x = edge.XAt(top), lower_x = edge.XAt(bottom);
    const int32_t left = std::min(upper_x, lower_x), right = std::max(upper_x, lower_x);
    const int first = std::clamp(pixel_of(left), 0, width_), last = std::clamp(pixel_of(right), 0, width_);
    first_change_ = std::min(first_change_, first);
    last_change_ = std::max(last_change_, last);

    const auto add = [&](int column, int32_t part, int32_t from, int32_t to) {
        const int32_t beside = int32_t((int64_t(part) * (2 * one - from - to)) >> fraction_bits);
        changes_[size_t(column)] += sign * beside;
        changes_[size_t(column) + 1] += sign * (2 * part - beside);
    };
    if (pixel_of(left) == pixel_of(right)) {
        if (right < 0)
            changes_[0] += sign * 2 * height;
        else if (first < width_)
            add(first, height, fraction_of(left), fraction_of(right));
        return;
    }

    const double height_per_run = double(height) / (double(right) - left);
    const auto height_up_to = [&](int32_t x) {
        return x >= right ? height : x <= left ? 0 : int32_t(height_per_run * (double(x) - left));
    };
    int32_t done = 0;
    if (left < 0) {
        done = height_up_to(0);
        changes_[0] += sign * 2 * done;
    }
    for (int column = first; column <= last && column < width_; ++column) {
        const int32_t from = std::max(left, column * one), to = std::min(right, (column + 1) * one);
        const int32_t reached = height_up_to(to);
        add(column, reached - done, from - column * one, to - column * one);
        done = reached;
    }
}

void CScanConverter::HandOut(int row, const SpanProc& use)
{
    if (first_change_ > last_change_)
        return;
    const int end = std::min(last_change_ + 1, width_);
    int32_t coverage = 0;
    for (int column = first_change_; column < end; ++column)
        changes_[size_t(column)] = coverage += changes_[size_t(column)];

    int first = first_change_, covered_end = end;
    while (covered_end > first && changes_[size_t(covered_end) - 1] == 0)
        --covered_end;
    while (first < covered_end && changes_[size_t(first)] == 0)
        ++first;
    if (first < covered_end)
        use(row, first, {&changes_[size_t(first)], size_t(covered_end - first)});
    std::fill(changes_.begin() + first_change_, changes_.begin() + end + (end < width_), 0);
    changes_[size_t(width_)] = 0;
    first_change_ = width_;
    last_change_ = 0;
}

CScanConverter& shared_scan_converter()
{
    static CScanConverter converter;
    return converter;
}
