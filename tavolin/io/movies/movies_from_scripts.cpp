#include "tavolin/io/movies/movies_from_scripts.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/movies/layers_above_movie.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/undo/undo_suspension.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace
{

constexpr int16_t needs_document = 173;
constexpr int16_t stroke_name = 1;

bool plays_onto_movie(const ScriptPlaybackNode& node)
{
    return playback_options().step_movie && node.mode == PlaybackMode::Script && current_movie();
}

void select_rectangle(canvas& document, const Rect& area)
{
    const ScriptRecordingPause pause;
    const UndoSuspension no_step(document);
    make_rectangle_selection(&document, area, SelectionMode::Replace);
}

bool go_on_in_new_frame(movie& shown)
{
    keep_clone_distance(shown);
    if (!movie_go_on_in_new_frame(shown))
        return false;
    clone_source_follow(shown);
    return true;
}

// One that is there already is another picture.
bool go_on_in_other_frame(canvas& document, const ScriptPlaybackNode& node)
{
    if (node.stroke_open)
        finish_undo_step();
    const bool is_shown = movie_next_frame(false);
    if (is_shown && node.mapping.active)
        select_rectangle(document, document.Whole());
    if (node.stroke_open)
        prepare_stroke_undo(stroke_name);
    return is_shown;
}

bool go_on_in_next_frame(ScriptPlaybackNode& node)
{
    movie& shown = *current_movie();
    const bool is_new = shown.current_frame + 1 >= shown.FrameCount();
    node.last_frame_ticks = TickCount();
    node.painted_ticks = 0;
    return is_new ? go_on_in_new_frame(shown) : go_on_in_other_frame(*shown.document, node);
}

// Scripts are fitted to the rectangle that is selected.
bool make_movie(canvas& painting, const std::optional<Rect>& selected)
{
    if (!new_movie_of_look(painting))
        return false;
    if (selected)
        select_rectangle(*current_document(), *selected);
    return true;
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
    if (!current_movie() &&
        !make_movie(*document, node.mapping.active ? std::optional(document->op_rect) : std::nullopt))
        return false;
    node.document = current_document();
    movie_keep_own_layers(*current_movie());
    node.layers_before = std::make_shared<LayersAboveMovie>(*current_movie());
    node.last_frame_ticks = TickCount();
    return true;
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
    if (!plays_onto_movie(node))
        return;
    movie* const shown = current_movie();
    if (node.layers_before && movie_store_current_frame(shown))
        node.layers_before->LeaveOthersInFrame(*shown);
    movie_next_frame(false);
}

int frame_of_movie(const canvas& document)
{
    return document.frame_of ? document.frame_of->current_frame : 0;
}

bool return_to_frame(canvas& document, int frame)
{
    const movie* const shown = document.frame_of;
    const int last = shown ? shown->FrameCount() : 0; // others may be gone
    return !shown || shown->current_frame == frame || movie_go_to_frame_and_follow(std::min(frame, last));
}
