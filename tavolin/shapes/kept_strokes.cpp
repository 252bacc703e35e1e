#include "tavolin/shapes/kept_strokes.h"

#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/shape_stroke.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <mutex>

namespace
{

// All that a stroke's polygons hang on.
using Traits = std::vector<int32_t>;

Traits traits_of(const shape& object, double scale)
{
    Traits traits = {object.stroke_width, object.miter_limit, object.cap_and_join, int32_t(std::lround(scale * 65536))};
    for_each_outline(object, [&](const shape& outline) {
        traits.push_back(outline.IsOpen());
        traits.push_back(int32_t(outline.points.size()));
        for (const ShapePoint& point : outline.points)
            traits.insert(traits.end(),
                          {point.anchor.x, point.anchor.y, point.c1.x, point.c1.y, point.c2.x, point.c2.y});
    });
    return traits;
}

struct KeptStroke {
    explicit KeptStroke(Traits of) : traits(std::move(of)) {}

    const Traits traits;
    std::once_flag made;
    std::vector<OutlinePolygon> polygons;
};

class KeptStrokes
{
public:
    std::shared_ptr<KeptStroke> Of(Traits traits)
    {
        const std::lock_guard lock(m_mutex);
        const auto found =
            std::ranges::find_if(m_strokes, [&](const auto& stroke) { return stroke->traits == traits; });
        if (found != m_strokes.end()) {
            m_strokes.splice(m_strokes.begin(), m_strokes, found);
            return m_strokes.front();
        }
        const size_t size = traits.size();
        m_strokes.push_front(std::make_shared<KeptStroke>(std::move(traits)));
        m_size += size;
        while (m_size > most && m_strokes.size() > 1) {
            m_size -= m_strokes.back()->traits.size();
            m_strokes.pop_back();
        }
        return m_strokes.front();
    }

private:
    static constexpr size_t most = 0x100000; // numbers of traits; the polygons have some ten times as many

    std::mutex m_mutex;
    std::list<std::shared_ptr<KeptStroke>> m_strokes; // the last one used first
    size_t m_size = 0;
};

} // namespace

std::shared_ptr<const std::vector<OutlinePolygon>> kept_stroke_polygons(const shape& object, double scale)
{
    static KeptStrokes strokes;
    constexpr size_t few = 400; // numbers: such outlines are as soon made as found
    Traits traits = traits_of(object, scale);
    if (traits.size() < few)
        return std::make_shared<std::vector<OutlinePolygon>>(shape_stroke_polygons(object, scale));
    const std::shared_ptr<KeptStroke> stroke = strokes.Of(std::move(traits));
    std::call_once(stroke->made, [&] { stroke->polygons = shape_stroke_polygons(object, scale); });
    return {stroke, &stroke->polygons};
}
