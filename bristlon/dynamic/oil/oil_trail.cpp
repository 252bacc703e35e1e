#include "bristlon/dynamic/oil/oil_trail.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/oil/oil_quad.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/channel.h"
#include "bristlon/store/touch.h"
#include "riplib/picture_database.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace bristlon
{

// What all fills of one sweep share.
struct OilTrail::Sweep {
    const CBrush& brush;
    const OilRib& rib;
    const OilValues& values;
    OilPart part;
    int number;
};

namespace
{

constexpr float growth = 0.1f; // how much of a longer brush comes through in one step

float cross(const OilPoint& a, const OilPoint& b)
{
    return a.x * b.y - a.y * b.x;
}

std::optional<OilPoint> crossing_of(const OilRibLine& one, const OilRibLine& other)
{
    const OilPoint a = one.right - one.left, b = other.right - other.left, between = other.left - one.left;
    const float common = cross(a, b);
    if (common == 0)
        return std::nullopt;
    const float on_one = cross(between, b) / common, on_other = cross(between, a) / common;
    if (!(on_one >= 0 && on_one <= 1 && on_other >= 0 && on_other <= 1))
        return std::nullopt;
    return other.left + on_other * b;
}

// The rows under a quadrilateral, read before and written after they are painted.
class OilRows
{
public:
    OilRows(const CBrush& brush, const OilValues& values, const TNxRect& area)
        : m_brush(brush),
          m_left(area.left),
          m_count(area.GetWidth()),
          m_mask(brush.node && brush.node->kind >= ChannelKind::DocumentChannel && brush.node->channel
                     ? database_ref_get(brush.node->channel->database)
                     : nullptr),
          m_pixels(database_ref_get(brush.target->pixels)),
          m_depths(stroke.paints_depth ? database_ref_get(brush.target->depth_plane) : nullptr),
          m_by_selection(brush_state().selection_kind),
          m_own_selection(brush.target == brush.source || m_by_selection == SelectionKind::None),
          m_has_grain(values.grain_inverse > 0 && values.grain_inverse < 1),
          colors(size_t(m_count)),
          depth(m_depths ? size_t(m_count) : 0),
          m_selection(m_own_selection ? 0 : size_t(m_count)),
          m_grain(m_has_grain ? size_t(m_count) : 0)
    {
    }

    // Keeps what is there for undo. False: it must stay as it is.
    bool Touch(const TNxRect& area) const
    {
        const StrokeUndo undo = stroke_undo();
        const int width = m_mask ? tile_mask_width : tile_size;
        for (int row = area.top / tile_size; row <= (area.bottom - 1) / tile_size; ++row) {
            for (int column = area.left / width; column <= (area.right - 1) / width; ++column)
                if (!touch_tile(m_mask ? m_mask : m_pixels, column, row, undo, &UndoTwins::pixels))
                    return false;
            for (int column = area.left / tile_size; m_depths && column <= (area.right - 1) / tile_size; ++column)
                if (!touch_tile(m_depths, column, row, undo, &UndoTwins::depth))
                    return false;
        }
        return true;
    }

    void Read(int row)
    {
        if (m_pixels)
            m_pixels->pb_get(row, m_left, m_count, colors.data());
        else // only the mask of something that has none
            std::ranges::fill(colors, 0);
        if (m_mask)
            m_mask->pb_get_mask(row, m_left, m_count, colors.data(), mask_byte, false);
        if (m_depths)
            m_depths->pb_get(row, m_left, m_count, depth.data());
        if (!m_own_selection)
            host.get_picture_row(m_brush.target, kDocumentPixels, int16_t(m_left), int16_t(row), int16_t(m_count),
                                 m_selection.data());
        if (m_has_grain)
            host.get_grain_run(int16_t(row), int16_t(m_left), int16_t(m_count), m_grain.data());
    }

    void Write(int row)
    {
        if (m_mask)
            m_mask->pb_put_mask(row, m_left, m_count, colors.data(), mask_byte, false);
        else if (stroke.paints_color)
            m_pixels->pb_put(row, m_left, m_count, colors.data());
        if (m_depths)
            m_depths->pb_put(row, m_left, m_count, depth.data());
    }

    OilPixel PixelAt(int column, int row)
    {
        const size_t i = size_t(column - m_left);
        OilPixel pixel;
        pixel.color = &colors[i];
        pixel.depth = m_depths ? &depth[i] : nullptr;
        const int top = int((m_own_selection ? colors[i] : m_selection[i]) >> 24);
        pixel.selection = m_by_selection == SelectionKind::ByMask ? 255 - top : top;
        pixel.grain = m_has_grain ? m_grain[i] : 0;
        pixel.column = column;
        pixel.row = row;
        return pixel;
    }

private:
    static constexpr int mask_byte = 2; // where red lies

    const CBrush& m_brush;
    const int m_left, m_count;
    IPictureDatabase *const m_mask, *const m_pixels, *const m_depths;
    const SelectionKind m_by_selection;
    const bool m_own_selection; // the pixels carry it
    const bool m_has_grain;

public:
    std::vector<uint32_t> colors, depth;

private:
    std::vector<uint32_t> m_selection;
    std::vector<uint8_t> m_grain;
};

} // namespace

bool OilTrail::Painted::Covers(int column, int row) const
{
    const int i = row - first_row;
    return i > 0 && i < int(spans.size()) && column >= spans[size_t(i)].first && column <= spans[size_t(i)].last;
}

bool OilTrail::IsPainted(int column, int row) const
{
    return leaves_painted &&
           std::ranges::any_of(m_history, [=](const Painted& painted) { return painted.Covers(column, row); });
}

void OilTrail::Fill(const Sweep& sweep, const OilRibLine& from, const OilRibLine& to)
{
    const OilQuad quad(from, to);
    const TNxRect area = quad.Bounds(sweep.brush.target->width, sweep.brush.target->height);
    m_current.spans.clear();
    if (area.Empty())
        return;
    OilRows rows(sweep.brush, sweep.values, area);
    if (!rows.Touch(area))
        return;
    m_current.first_row = area.top;
    m_current.spans.resize(size_t(area.GetHeight()));
    const OilDeposit deposit(sweep.brush, sweep.rib, sweep.values, sweep.part, from.Length(), sweep.number);

    for (int row = area.top; row < area.bottom; ++row) {
        OilQuad::Row cut;
        if (!quad.CutRow(row, area, cut))
            continue;
        rows.Read(row);
        const auto paint = [&](int column, float coverage, bool on_side) {
            OilPixel pixel = rows.PixelAt(column, row);
            pixel.along = std::clamp(cut.along + (float(column) - cut.start) * cut.along_step, 0.0f, 1.0f);
            pixel.across = std::clamp(cut.across + (float(column) - cut.start) * cut.across_step, 0.0f, 1.0f);
            pixel.coverage = coverage;
            pixel.on_side = on_side;
            return deposit.Paint(pixel);
        };
        for (int column = cut.first; column < cut.inner_first; ++column)
            if (const float in = float(column) - cut.left_origin; in > 0)
                paint(column, std::min(in * cut.left_slope, 1.0f), true);
        Painted::Span& span = m_current.spans[size_t(row - area.top)];
        span = {cut.inner_first, cut.inner_end - 1};
        bool any_well = false;
        for (int column = cut.inner_first; column < cut.inner_end; ++column) {
            if (IsPainted(column, row))
                continue;
            if (paint(column, 1, false))
                any_well = true;
            else if (any_well)
                --span.last;
            else
                ++span.first;
        }
        for (int column = cut.inner_end; column < cut.end; ++column)
            if (const float in = cut.right_origin - float(column); in > 0)
                paint(column, std::min(in * cut.right_slope, 1.0f), true);
        rows.Write(row);
    }
}

// The brush turned about one of its ends: paints around that end and leaves the rest for the next step.
void OilTrail::Fan(const Sweep& sweep, OilPoint crossing, OilRibLine& line)
{
    constexpr float hardly = 0.0001f;
    const float widest = 1.7f * variant().radius;
    const auto share_of = [&](float length) {
        const float whole = line.Length(), share = whole == 0 ? 1 : length / whole;
        return share + (1 - share) * growth;
    };
    const OilPoint left = m_line.left, right = m_line.right;
    if (cross(right - line.right, crossing - line.right) >= 0) {
        const OilPoint middle = 0.5f * (line.right + right);
        if (distance(middle, left) < widest) {
            Fill(sweep, m_line, {left + hardly * (line.right - right), line.right});
            line.left = line.right + share_of(distance(left, line.right)) * (line.left - line.right);
        } else {
            Fill(sweep, m_line, {left + hardly * (middle - right), middle});
            line = {left, middle};
        }
        return;
    }
    const OilPoint middle = 0.5f * (left + line.left);
    if (distance(right, middle) < widest) {
        Fill(sweep, m_line, {line.left, right + hardly * (line.left - left)});
        line.right = line.left + share_of(distance(right, line.left)) * (line.right - line.left);
    } else {
        Fill(sweep, m_line, {middle, right + hardly * (middle - left)});
        line = {middle, right};
    }
}

// A brush that grows does so step by step, from the end that continues the old one best.
void OilTrail::LimitGrowth(OilRibLine& line) const
{
    const float length = line.Length(), old_share = length == 0 ? 1 : m_line.Length() / length;
    const float share = old_share + (1 - old_share) * growth;
    if (!(share <= 0.99f))
        return;
    const OilPoint way = line.left - line.right;
    const OilRibLine candidates[] = {{line.right + share * way, line.right},
                                     {line.right - share * way, line.right},
                                     {line.left, line.left + share * way},
                                     {line.left, line.left - share * way}};
    const auto score = [this](const OilRibLine& candidate) {
        return std::min(distance(candidate.left, m_line.left) + distance(candidate.right, m_line.right),
                        distance(candidate.left, m_line.right) + distance(candidate.right, m_line.left));
    };
    line = *std::ranges::min_element(candidates, {}, score);
}

void OilTrail::Remember(const OilPoint& direction)
{
    constexpr size_t longest = 16, always_kept = 4;
    m_current.line = m_line;
    m_current.direction = direction;
    m_history.push_front(std::move(m_current));
    m_current = {};
    if (m_history.size() > longest)
        m_history.pop_back();
    for (size_t i = always_kept; i < m_history.size(); ++i)
        if (turns_back(direction, m_history[i].direction))
            m_history.resize(i); // the stroke may cross its own beginning
}

void OilTrail::SweepTo(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, int number,
                       const OilRibLine& target, const OilPoint& direction, TNxRect& dirty)
{
    const Sweep sweep = {brush, rib, values, part, number};
    OilRibLine line = target;
    const std::optional<OilPoint> crossing =
        m_history.empty() ? std::nullopt : crossing_of(line, m_history.front().line);
    if (crossing) {
        Fan(sweep, *crossing, line);
    } else {
        LimitGrowth(line);
        Fill(sweep, m_line, line);
    }

    const TNxRect painted = OilQuad(m_line, line).Bounds(brush.target->width, brush.target->height);
    if (!painted.Empty()) {
        const int relief = stroke.paints_depth ? 5 : 0; // its light reaches to the left and down
        dirty.Union({painted.left - 1 - relief, painted.top - 1, painted.right + 1, painted.bottom + 1 + relief});
    }
    m_line = line;
    Remember(direction);
}

} // namespace bristlon
