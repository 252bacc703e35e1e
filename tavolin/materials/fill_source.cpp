#include "tavolin/materials/fill_source.h"

#include "bristlon/store/clone.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>

namespace
{

constexpr int16_t no_clone_source = 52; // message

FillSource& chosen_source()
{
    static FillSource source = FillSource::Colour;
    return source;
}

// Who wants to pour a pattern, and clones from nothing, pours the one in use, else the first.
bool find_clone_source()
{
    if (!clone_points().clone_source && !is_script_playing() && ensure_pattern() && !clone_points().clone_source)
        clone_from_pattern();
    return clone_points().clone_source;
}

} // namespace

FillSource fill_source()
{
    return chosen_source();
}

void set_fill_source(FillSource source)
{
    chosen_source() = source;
    SetObjectsShortValue(objects::fill_with, int16_t(source), true);
    RedrawObjects(objects::fill_preview, false);
    RedrawObjects(objects::fill_selector, false);
}

void fill_with_chosen(FillSource source)
{
    if (!is_script_playing())
        set_fill_source(source);
}

void choose_fill_source(FillSource source)
{
    set_fill_source(source);
    if (source == FillSource::CloneSource)
        find_clone_source();
}

FillPaint::FillPaint(FillSource source, Point centre)
    : m_source(source), m_colour(current_colors().main.rgb & 0xFFFFFF), m_gradation(current_gradation(), centre)
{
}

std::optional<FillPaint> FillPaint::Prepare(FillSource source, Point centre)
{
    if (source == FillSource::CloneSource && !find_clone_source()) {
        show_alert_message(no_clone_source);
        return {};
    }
    if (source == FillSource::Weave && !weave_is_loaded())
        return {};
    return FillPaint(source, centre);
}

void FillPaint::Include(int row, int left, int right)
{
    m_gradation.Include(left, row);
    m_gradation.Include(right, row);
}

void FillPaint::Include(const Rect& area)
{
    m_gradation.IncludeCorners(area);
}

void FillPaint::GetRun(int row, int column, int count, uint32_t* pixels) const
{
    switch (m_source) {
    case FillSource::Gradation:
        m_gradation.GetRun(current_gradation_ramp(), row, column, count, pixels);
        break;
    case FillSource::CloneSource:
        clone_get(to_short(row), to_short(column), to_short(count), pixels);
        if (!clone_points().clone_source->is_canvas) // whose top bytes are a selection
            std::transform(pixels, pixels + count, pixels, pixel_over_white);
        break;
    case FillSource::Weave:
        weave_get_run(row, column, count, pixels);
        break;
    default:
        std::fill_n(pixels, count, m_colour);
        break;
    }
    std::for_each_n(pixels, count, [](uint32_t& pixel) { pixel &= 0xFFFFFF; });
}
