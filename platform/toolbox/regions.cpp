#include "platform/toolbox/regions.h"
#include "platform/drawing/path_shape.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace
{
void set_region(RgnHandle region, NativeRegion pixels)
{
    *(*region)->pixels = std::move(pixels);
    (*region)->bounds = toolbox_rect((*region)->pixels->Bounds());
}

const NativeRegion& pixels_of(RgnHandle region)
{
    return *(*region)->pixels;
}

template <class Operation>
void combine(RgnHandle a, RgnHandle b, RgnHandle to, Operation operation)
{
    NativeRegion result = pixels_of(a);
    (result.*operation)(pixels_of(b));
    set_region(to, std::move(result));
}
} // namespace

RgnHandle NewRgn()
{
    const auto region = reinterpret_cast<RgnHandle>(NewHandleClear(sizeof(Region)));
    if (region)
        (*region)->pixels = new NativeRegion;
    return region;
}

void DisposeRgn(RgnHandle region)
{
    if (!region)
        return;
    delete (*region)->pixels;
    DisposeHandle(plain_handle(region));
}

RgnHandle GetGrayRgn()
{
    static const RgnHandle desktop = NewRgn();
    NativeRegion all;
    for (const MonitorInfo& monitor : screen_monitors())
        all.Unite(NativeRegion(monitor.bounds));
    set_region(desktop, std::move(all));
    return desktop;
}

void SetEmptyRgn(RgnHandle region)
{
    set_region(region, {});
}

void RectRgn(RgnHandle region, const Rect* rect)
{
    set_region(region, NativeRegion(native_rect(*rect)));
}

void SetRectRgn(RgnHandle region, int16_t left, int16_t top, int16_t right, int16_t bottom)
{
    set_region(region, NativeRegion({left, top, right, bottom}));
}

void CopyRgn(RgnHandle from, RgnHandle to)
{
    if (from != to)
        set_region(to, pixels_of(from));
}

void OffsetRgn(RgnHandle region, int16_t dh, int16_t dv)
{
    NativeRegion moved = pixels_of(region);
    moved.Offset(dh, dv);
    set_region(region, std::move(moved));
}

// Shrinks by keeping the pixels whose neighbours on both sides belong to the region, grows by the opposite.
void InsetRgn(RgnHandle region, int16_t dh, int16_t dv)
{
    const auto pulled = [](const NativeRegion& from, int32_t h, int32_t v) {
        std::vector<RECT> grown;
        for (const RECT& rect : from.Rects())
            grown.push_back({rect.left - h, rect.top - v, rect.right + h, rect.bottom + v});
        return region_from_runs(grown);
    };
    const auto inset = [&](const NativeRegion& from, int32_t h, int32_t v) {
        if (h <= 0 && v <= 0)
            return pulled(from, -h, -v);
        const RECT box = from.Bounds();
        NativeRegion outside(
            {box.left - 2 * h - 1, box.top - 2 * v - 1, box.right + 2 * h + 1, box.bottom + 2 * v + 1});
        outside.Subtract(from);
        NativeRegion inside = from;
        inside.Subtract(pulled(outside, h, v));
        return inside;
    };
    set_region(region, inset(inset(pixels_of(region), dh, 0), 0, dv));
}

void SectRgn(RgnHandle a, RgnHandle b, RgnHandle to)
{
    combine(a, b, to, &NativeRegion::Intersect);
}

void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle to)
{
    combine(a, b, to, &NativeRegion::Unite);
}

void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle to)
{
    combine(a, b, to, &NativeRegion::Subtract);
}

bool EmptyRgn(RgnHandle region)
{
    return pixels_of(region).Empty();
}

bool EqualRgn(RgnHandle a, RgnHandle b)
{
    return pixels_of(a) == pixels_of(b);
}

bool PtInRgn(Point point, RgnHandle region)
{
    return pixels_of(region).Contains({point.h, point.v});
}

bool RectInRgn(const Rect* rect, RgnHandle region)
{
    return pixels_of(region).Touches(native_rect(*rect));
}

NativeRegion inside_of_edges(std::span<const PortEdge> edges, const RECT& limits)
{
    if (edges.empty())
        return {};
    int32_t top = INT32_MAX, bottom = INT32_MIN;
    for (const PortEdge& edge : edges) {
        top = std::min({top, int32_t(edge.from.v), int32_t(edge.to.v)});
        bottom = std::max({bottom, int32_t(edge.from.v), int32_t(edge.to.v)});
    }
    std::vector<RECT> runs;
    std::vector<int32_t> crossings;
    for (int32_t v = std::max(top, limits.top); v < std::min(bottom, limits.bottom); ++v) {
        crossings.clear();
        for (const PortEdge& edge : edges)
            if ((edge.from.v <= v) != (edge.to.v <= v)) {
                const double share = (v + 0.5 - edge.from.v) / (edge.to.v - edge.from.v);
                const auto h = int32_t(std::ceil(edge.from.h + share * (edge.to.h - edge.from.h) - 0.5));
                crossings.push_back(std::clamp(h, limits.left, limits.right));
            }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            if (crossings[i] < crossings[i + 1])
                runs.push_back({crossings[i], v, crossings[i + 1], v + 1});
    }
    return region_from_runs(runs);
}

// Recording

namespace
{
// Collects the lines between OpenRgn and CloseRgn. Closed shapes count as their inside at once.
class RegionRecorder final : public PortRecorder
{
public:
    void RecordLine(GrafPort&, Point from, Point to) override { m_edges.push_back({from, to}); }

    void RecordShape(GrafPort&, Verb verb, const Shape& shape, const Pattern*) override
    {
        if (verb == Verb::Frame)
            m_shapes.ExclusiveOr(shape_region(shape));
    }

    void RecordText(GrafPort&, std::span<const uint8_t>) override {}
    void RecordBits(GrafPort&, const PixMap&, const Rect&, const Rect&, int16_t, RgnHandle) override {}

    NativeRegion Inside() const
    {
        NativeRegion inside = inside_of_edges(m_edges);
        inside.ExclusiveOr(m_shapes);
        return inside;
    }

private:
    std::vector<PortEdge> m_edges;
    NativeRegion m_shapes;
};
} // namespace

void OpenRgn()
{
    GrafPort& port = current_port();
    if (!port.recorder)
        port.recorder = new RegionRecorder;
}

void CloseRgn(RgnHandle region)
{
    GrafPort& port = current_port();
    const std::unique_ptr<RegionRecorder> recorder(dynamic_cast<RegionRecorder*>(port.recorder));
    if (!recorder)
        return;
    port.recorder = nullptr;
    set_region(region, recorder->Inside());
}
