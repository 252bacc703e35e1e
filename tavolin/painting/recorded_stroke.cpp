#include "tavolin/painting/recorded_stroke.h"

#include "bristlon/engine/pen_stroke.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/clone.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/painting/stroke_places.h"
#include "tavolin/scripts/script_playback.h"

namespace
{

constexpr uint16_t stroke_opcode = 1;

// Chooses how many points to skip so that a painting keeps to its time.
class Pace
{
public:
    Pace(const ListPainting& how, int point_count)
        : m_step(std::max(how.step, 1)),
          m_duration(how.duration),
          m_count(point_count),
          m_start(TickCount()),
          m_stride(m_step)
    {
    }

    // False: the painting cannot keep up, and gives up.
    bool Next(int& i)
    {
        if (m_duration > 0) {
            const int elapsed = int(TickCount() - m_start);
            const double done = double(i + m_stride) / m_count;
            if (elapsed / m_duration > done)
                m_stride += (elapsed - int(done * m_duration)) * m_step;
            else if (m_stride > m_step)
                --m_stride;
            if (3 * m_stride > m_count) {
                const bool nearly_done = 10 * i >= m_count;
                i = m_count;
                return nearly_done;
            }
        }
        i += m_stride;
        return true;
    }

private:
    const int m_step;
    const int32_t m_duration;
    const int m_count;
    const uint32_t m_start;
    int m_stride;
};

bool paint_points(const std::vector<BrushSavePnt>& points, const ListPainting& how)
{
    const StrokeState& stroke = stroke_state();
    engine_first_point(points.front());
    Pace pace(how, int(points.size()));
    for (int i = 1; i < int(points.size()) - 1;) {
        engine_next_point(points[size_t(i)], how.check_abort);
        if (stroke.abort_requested || !pace.Next(i))
            return false;
    }
    engine_next_point(points.back(), how.check_abort);
    return true;
}

// The colours of the copies of a Multi stroke.
class CopyColours
{
public:
    CopyColours()
    {
        const StrokeState& stroke = stroke_state();
        m_in_hls = Ask(BrushCMPMessage::WorksInHLS);
        m_varies = Ask(BrushCMPMessage::IsActive);
        if (m_cloned)
            m_base = m_in_hls ? stroke.clone_colour_hls : stroke.clone_colour;
        else
            m_base = m_in_hls ? current_colors().main.hls : current_colors().main.chosen;
        m_colour = m_cloned ? stroke.clone_colour : engine_state().brush_state.current_color;
    }

    uint32_t Next()
    {
        uint32_t varied = m_base;
        if (m_varies && engine_state().color_variability_proc(BrushCMPMessage::Vary, nullptr, &varied)) {
            m_colour = (m_in_hls ? hls_to_rgb(varied) : varied) & 0xFFFFFF;
            if (!m_cloned)
                cmyk_preview_color(&m_colour);
        }
        return m_colour;
    }

private:
    static bool Ask(BrushCMPMessage question)
    {
        const ColorVariabilityProc vary = engine_state().color_variability_proc;
        return vary && vary(question, nullptr, nullptr);
    }

    const bool m_cloned = current_variant().clone_sample;
    bool m_in_hls = false;
    bool m_varies = false;
    uint32_t m_base = 0;
    uint32_t m_colour = 0;
};

Fixed random_fraction()
{
    return random_u16();
}

// The engine moves the points to where the list is painted, whatever the brush does at the next click.
class AsInPlaybackMode
{
public:
    AsInPlaybackMode() : m_before(std::exchange(recorded_stroke().playback_mode, true)) {}
    ~AsInPlaybackMode() { recorded_stroke().playback_mode = m_before; }
    AsInPlaybackMode(const AsInPlaybackMode&) = delete;

private:
    const bool m_before;
};

} // namespace

RecordedStroke& recorded_stroke()
{
    static RecordedStroke stroke;
    return stroke;
}

bool paint_point_list(const StrokePointList& list, const ListPainting& how)
{
    StrokeState& stroke = stroke_state();
    // The copies of a Multi stroke bring their colour.
    const bool clones_colour = current_variant().clone_sample && painted_stroke(current_variant()) != StrokeType::Multi;
    if (list.IsEmpty() || (clones_colour && !clone_points().clone_source))
        return false;
    stroke.offset_x = how.offset_h;
    stroke.offset_y = how.offset_v;
    stroke.displace_x = how.displace_h;
    stroke.displace_y = how.displace_v;
    stroke.stroke_colour = how.colour;
    BrushSavePnt start = list.Points().front();
    start.x += how.offset_h;
    start.y += how.offset_v;
    load_paint(start, how.colour, clones_colour);

    stroke.replaying_list = true;
    const bool painted = paint_points(list.Points(), how);
    stroke.replaying_list = false;
    if (stroke.abort_requested)
        return false;
    if (recorded_stroke().playback_mode && stroke.flush_enabled) {
        Bristlon_brush_draw_end();
        stroke_flush_display();
    }
    return painted;
}

void paint_multi_stroke(const StrokePointList& list, Fixed h, Fixed v, bool wait_cursor)
{
    if (wait_cursor)
        set_cursor(cursor_busy);
    if (!stroke_state().along_selection) // which has a step already
        stroke_prepare_undo_callback();
    constexpr double full_turn = 6.283185307179586;
    const BrushVariant& variant = current_variant();
    CopyColours colours;
    begin_stroke_display(); // once: each copy is only a part of what is shown
    stroke_state().flush_enabled = false;
    for (int copy = 0; copy < variant.njitter; ++copy) {
        const Fixed angle = Fixed(random_fraction() * full_turn);
        const Fixed radius = FixMul(random_fraction(), to_fixed(variant.jitter));
        paint_point_list(list, {.offset_h = h,
                                .offset_v = v,
                                .displace_h = FracMul(FracCos(angle), radius),
                                .displace_v = FracMul(FracSin(angle), radius),
                                .colour = colours.Next(),
                                .check_abort = true});
        if (stroke_state().abort_requested)
            break;
    }
    Bristlon_brush_draw_end();
    stroke_state().flush_enabled = true; // also for what diffuses in the end
    stroke_flush_display();
    if (wait_cursor)
        set_cursor(cursor_arrow);
}

bool paint_at_point(BrushSavePnt point, bool centred, const ListPainting& how)
{
    RecordedStroke& recorded = recorded_stroke();
    if (recorded.list.IsEmpty())
        return false;
    if (!prepare_paint_target()) {
        show_alert_message(message_no_paint_target);
        return false;
    }
    const Point place = {int16_t(point.y >> 16), int16_t(point.x >> 16)};
    const picture* const target = stroke_state().paint_picture;
    ListPainting painting = how;
    painting.offset_h = point.x - paint_target_origin_h(target) * 65536;
    painting.offset_v = point.y - paint_target_origin_v(target) * 65536;
    painting.colour = current_colors().main.rgb;

    const AsInPlaybackMode mode;
    if (!centred)
        recorded.list.BeginAtOrigin();
    bool painted = true;
    if (painted_stroke(current_variant()) == StrokeType::Multi) {
        if (current_variant().clone_sample && clone_points().clone_source)
            sample_stroke_clone_color(place);
        painted = !current_variant().clone_sample || clone_points().clone_source;
        if (painted)
            paint_multi_stroke(recorded.list, painting.offset_h, painting.offset_v, how.check_abort);
    } else {
        stroke_state().flush_enabled = true;
        painted = paint_point_list(recorded.list, painting);
    }
    if (!centred)
        recorded.list.BeginAtCenter();
    return painted;
}

BrushSavePnt with_stroke_data(const BrushSavePnt& point, bool first)
{
    RecordedStroke& recorded = recorded_stroke();
    if (!recorded.use_stroke_data || !recorded.IsReady() || is_script_playing())
        return point;
    const std::vector<BrushSavePnt>& points = recorded.list.Points();
    if (first)
        recorded.replay_index = 0;
    const bool past_end = recorded.replay_index >= points.size();
    BrushSavePnt sample = past_end ? points.back() : points[recorded.replay_index++];
    sample.x = point.x;
    sample.y = point.y;
    sample.time = point.time;
    if (past_end)
        sample.pressure = 0;
    return sample;
}
