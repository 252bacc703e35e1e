#include "tavolin/io/movies/movies_from_scripts.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_steps.h"

#include <algorithm>

namespace
{

constexpr int16_t needs_document = 173;
constexpr int16_t stroke_name = 1;

bool plays_onto_movie(const ScriptPlaybackNode& node)
{
    return playback_options().step_movie && node.mode == PlaybackMode::Script && current_movie();
}

void next_frame(const ScriptPlaybackNode& node)
{
    if (node.stroke_open)
        finish_undo_step();
    movie_next_frame(false);
    if (node.stroke_open)
        prepare_stroke_undo(stroke_name);
}

bool go_on_in_next_frame(ScriptPlaybackNode& node)
{
    next_frame(node);
    if (node.mapping.active) {
        const ScriptRecordingPause pause;
        canvas* const document = current_document();
        make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
    }
    node.last_frame_ticks = TickCount();
    node.painted_ticks = 0;
    return current_movie() != nullptr;
}

} // namespace

bool begin_played_movie(ScriptPlaybackNode& node)
{
    if (!playback_options().step_movie || node.mode != PlaybackMode::Script || running_playbacks() > 1)
        return true;
    canvas* const document = current_document();
    if (!document) {
        show_alert_message(needs_document);
        return false;
    }
    bool is_rectangle = false;
    node.mapping.active = picture_has_selection(document, &is_rectangle) && is_rectangle;
    node.last_frame_ticks = TickCount();
    return current_movie() || new_movie_from_document(1);
}

bool step_played_movie(ScriptPlaybackNode& node)
{
    return !plays_onto_movie(node) || TickCount() - node.last_frame_ticks < uint32_t(playback_options().frame_ticks) ||
           go_on_in_next_frame(node);
}

bool paint_played_movie(ScriptPlaybackNode& node, int32_t point_ticks)
{
    if (!plays_onto_movie(node))
        return true;
    const int64_t interval = playback_options().frame_ticks, last = node.last_point_ticks.value_or(point_ticks);
    node.painted_ticks += std::clamp<int64_t>(point_ticks - last, 0, interval); // a rest is one frame
    node.last_point_ticks = point_ticks;
    node.last_frame_ticks = TickCount();
    return node.painted_ticks < interval || go_on_in_next_frame(node);
}

void finish_played_movie(const ScriptPlaybackNode& node)
{
    if (plays_onto_movie(node))
        next_frame(node);
}
