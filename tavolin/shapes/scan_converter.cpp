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
    m_rule = rule;
    m_width = width;
    m_height = height;
    m_first_row = height;
    if (m_row_edges.size() < size_t(height))
        m_row_edges.resize(size_t(height), no_edge);
    m_changes.assign(size_t(width) + 1, 0);
    m_first_change = width;
    m_last_change = 0;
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
    if (edge.bottom_y < 0 || pixel_of(edge.top_y) >= m_height)
        return false;
    if (edge.top_y == edge.bottom_y || edge.bottom_y == 0)
        return true; // level edges follow from the others; what ends at the upper border covers nothing

    edge.slope = (double(edge.bottom_x) - edge.top_x) / (double(edge.bottom_y) - edge.top_y);
    const int row = std::max(pixel_of(edge.top_y), 0);
    edge.next = m_row_edges[size_t(row)];
    m_row_edges[size_t(row)] = int32_t(m_edges.size());
    m_edges.push_back(edge);
    m_first_row = std::min(m_first_row, row);
    m_end_row = std::max(m_end_row, std::min(m_height, pixel_of(edge.bottom_y - 1) + 1));
    return true;
}

bool CScanConverter::RenderSpans(const SpanProc& use)
{
    const bool any_area = m_edges.size() >= 2;
    for (int row = m_first_row; any_area && row < m_end_row; ++row) {
        for (int32_t edge = m_row_edges[size_t(row)]; edge != no_edge; edge = m_edges[size_t(edge)].next)
            m_active.push_back(edge);
        DivideRow(row);
        for (size_t i = 1; i < m_heights.size(); ++i)
            FillStrip(m_heights[i - 1], m_heights[i]);
        for (const int32_t active : m_active)
            AddAreaBeside(m_edges[size_t(active)]);
        HandOut(row, use);
        const int32_t bottom = (row + 1) * one;
        std::erase_if(m_active, [&](int32_t edge) { return m_edges[size_t(edge)].bottom_y <= bottom; });
    }
    EndScan();
    return any_area;
}

void CScanConverter::EndScan()
{
    if (m_first_row < m_end_row)
        std::fill(m_row_edges.begin() + m_first_row, m_row_edges.begin() + m_end_row, no_edge);
    m_first_row = m_end_row = 0;
    m_edges.clear();
    m_active.clear();
}

// Between two neighbouring heights no edge begins or ends.
void CScanConverter::DivideRow(int row)
{
    const int32_t top = row * one, bottom = top + one;
    m_heights.assign({top, bottom});
    for (const int32_t active : m_active) {
        const Edge& edge = m_edges[size_t(active)];
        for (const int32_t y : {edge.top_y, edge.bottom_y})
            if (y > top && y < bottom)
                m_heights.push_back(y);
    }
    if (m_heights.size() == 2)
        return;
    const size_t allowed = std::bit_floor(std::clamp(most_pieces / m_active.size(), least_heights, most_heights));
    if (m_heights.size() > allowed) {
        const int32_t step = one / int32_t(allowed);
        std::ranges::transform(m_heights, m_heights.begin(), [=](int32_t y) { return (y + step / 2) / step * step; });
    }
    std::ranges::sort(m_heights);
    m_heights.erase(std::ranges::unique(m_heights).begin(), m_heights.end());
}

// A height at which two of the pieces cross; that of the top: none do.
int32_t CScanConverter::CrossingIn(int32_t top, int32_t bottom) const
{
    for (size_t i = 1; i < m_pieces.size(); ++i) {
        const Piece &left = m_pieces[i - 1], &right = m_pieces[i];
        if (left.upper_x <= right.upper_x && left.lower_x <= right.lower_x)
            continue;
        const Edge &a = m_edges[size_t(left.edge)], &b = m_edges[size_t(right.edge)];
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
    m_pieces.clear();
    for (const int32_t active : m_active) {
        const Edge& edge = m_edges[size_t(active)];
        if (edge.top_y <= middle && edge.bottom_y > middle)
            m_pieces.push_back({edge.XAt(top), edge.XAt(bottom), active, edge.downward});
    }
    if (!std::ranges::is_sorted(m_pieces, {}, &Piece::Middle)) {
        std::ranges::sort(m_pieces, {}, &Piece::Middle);
        if (m_pieces.size() == m_active.size())
            std::ranges::transform(m_pieces, m_active.begin(), &Piece::edge);
    }
    constexpr size_t many = 256; // and so dense that nobody sees it
    if (const int32_t crossing = m_pieces.size() < many ? CrossingIn(top, bottom) : top; crossing != top) {
        FillStrip(top, crossing);
        FillStrip(crossing, bottom);
        return;
    }
    if (m_pieces.size() % 2 != 0)
        m_pieces.pop_back();

    int winding = 0;
    const Piece* left = nullptr;
    for (const Piece& piece : m_pieces) {
        if (!left)
            left = &piece;
        winding = m_rule == FillRule::EvenOdd ? !winding : winding + (piece.downward ? -1 : 1);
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
    Edge& edge = m_edges[size_t(piece.edge)];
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
    const int first = std::clamp(pixel_of(left), 0, m_width), last = std::clamp(pixel_of(right), 0, m_width);
    m_first_change = std::min(m_first_change, first);
    m_last_change = std::max(m_last_change, last);

    const auto add = [&](int column, int32_t part, int32_t from, int32_t to) {
        const int32_t beside = int32_t((int64_t(part) * (2 * one - from - to)) >> fraction_bits);
        m_changes[size_t(column)] += sign * beside;
        m_changes[size_t(column) + 1] += sign * (2 * part - beside);
    };
    if (pixel_of(left) == pixel_of(right)) {
        if (right < 0)
            m_changes[0] += sign * 2 * height;
        else if (first < m_width)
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
        m_changes[0] += sign * 2 * done;
    }
    for (int column = first; column <= last && column < m_width; ++column) {
        const int32_t from = std::max(left, column * one), to = std::min(right, (column + 1) * one);
        const int32_t reached = height_up_to(to);
        add(column, reached - done, from - column * one, to - column * one);
        done = reached;
    }
}

void CScanConverter::HandOut(int row, const SpanProc& use)
{
    if (m_first_change > m_last_change)
        return;
    const int end = std::min(m_last_change + 1, m_width);
    int32_t coverage = 0;
    for (int column = m_first_change; column < end; ++column)
        m_changes[size_t(column)] = coverage += m_changes[size_t(column)];

    int first = m_first_change, covered_end = end;
    while (covered_end > first && m_changes[size_t(covered_end) - 1] == 0)
        --covered_end;
    while (first < covered_end && m_changes[size_t(first)] == 0)
        ++first;
    if (first < covered_end)
        use(row, first, {&m_changes[size_t(first)], size_t(covered_end - first)});
    std::fill(m_changes.begin() + m_first_change, m_changes.begin() + end + (end < m_width), 0);
    m_changes[size_t(m_width)] = 0;
    m_first_change = m_width;
    m_last_change = 0;
}

CScanConverter& shared_scan_converter()
{
    static CScanConverter converter;
    return converter;
}
