#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/brush_feedback.h"

#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/io/movies/layers_above_movie.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_dialogs.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_manager.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_transport.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

MovieGrain& chosen_grain()
{
    static MovieGrain grain;
    return grain;
}

// Where the paper lies in each frame; the first begins with it in the corner.
class MovingPaper
{
public:
    MovingPaper() { Place(0, 0); }
    MovingPaper(const MovingPaper&) = delete;
    ~MovingPaper() { get_current_paper().frame_h = get_current_paper().frame_v = 0; }

    void Move()
    {
        const MovieGrain& grain = chosen_grain();
        const PaperRecord& paper = get_current_paper();
        if (grain.mode == MovieGrain::Random) {
            const int v = Chance(paper.height), h = Chance(paper.width); // in this order with every compiler
            Place(h, v);
        }
        if (grain.mode == MovieGrain::Linear)
            Place(paper.frame_h + grain.step_h, paper.frame_v + grain.step_v);
    }

private:
    // Recordings that are played in between begin with random numbers of their own, the same in each frame.
    int Chance(int side) { return (random_state_next(m_random) >> 15) * side >> 16; }

    static void Place(int h, int v)
    {
        PaperRecord& paper = get_current_paper();
        paper.offset_h = paper.frame_h = int16_t(h);
        paper.offset_v = paper.frame_v = int16_t(v);
    }

    int32_t m_random = 1 + random_u16();
};

} // namespace

void change_movie_frames(movie& shown, bool needs_clone_source, const std::function<bool(int frame)>& change,
                         LayersInFrames kept)
{
    const int before = shown.current_frame, count = shown.FrameCount();
    canvas& document = *shown.document;
    MovingPaper paper;
    bool has_source = true;
    movie_keep_own_layers(shown);
    invalidate_brush_ghost(); // frames are drawn over it
    keep_clone_distance(shown);
    const LayerLooks looks = shown.looks.Of(document);
    const auto show = [&](int frame) {
        if (frame == shown.current_frame && !list_is_empty(&document.members))
            return true; // read again it would have the layers above it twice
        if (!movie_go_to_frame(&shown, frame))
            return false;
        shown.as_read.looks = looks; // the same strokes on a layer change nothing in the second frame, and belong there
        return true;
    };
    for (int frame = 0; frame < count && show(frame); ++frame) {
        has_source = clone_source_follow(shown, has_source); // told once
        if (!has_source && needs_clone_source)
            break;
        const LayersAboveMovie layers(shown);
        const UndoMarker unchanged = undo_marker(document);
        DocumentChange in_frame(document);
        const bool goes_on = change(frame);
        in_frame.Finish(); // also what a broken off change has done so far
        update_all_windows();
        const bool is_stored = movie_store_current_frame(&shown);
        if (is_stored && kept == LayersInFrames::AsTheyWere)
            layers.LeaveAllInFrame(shown, unchanged);
        else if (is_stored)
            layers.LeaveOthersInFrame(shown);
        if (!is_stored || !goes_on)
            break;
        paper.Move();
    }
    movie_go_to_frame(&shown, before);
    clone_source_follow(shown, false);
    update_last_effect_items();
}

namespace
{

bool play_silently(const StoredScript& script)
{
    const ProgressSilence silence;
    return play_script_now(open_script(script), PlaybackMode::MovieFrames);
}

} // namespace

void apply_script_to_movie()
{
    constexpr int16_t play_title = 158, progress_title = 309;
    movie* const shown = current_movie();
    const std::optional<StoredScript> script = shown ? script_manager_dialog(play_title) : std::nullopt;
    if (!script || !movie_store_current_frame(shown))
        return;
    const ModalMenuBar menus;
    canvas* const document = shown->document;
    bool is_rectangle = false;
    const bool on_rectangle = picture_has_selection(document, &is_rectangle) && is_rectangle;
    const Rect selected = document->op_rect;
    const bool stepped = std::exchange(playback_options().step_movie, false);
    const auto select = [&](const Rect& area) {
        const ScriptRecordingPause pause;
        if (on_rectangle)
            make_rectangle_selection(document, area, SelectionMode::Replace);
    };
    {
        const DocumentProgress progress(progress_title, shown->FrameCount());
        change_movie_frames(*shown, true, [&](int frame) {
            select(document->Whole());
            return play_silently(*script) && !progress_update(float(frame + 1) / float(shown->FrameCount()), true);
        });
    }
    select(selected);
    playback_options().step_movie = stepped;
    tell_missing_parts();
}

StrokePart stroke_part_of_frame(size_t points, int frame_count, int frame)
{
    constexpr double overlap = 0.25;
    const double all = double(points);
    const double shared = all * overlap / (overlap + (2 - overlap) * frame_count);
    const double step = (all - shared) / frame_count, start = step * frame;
    const auto first = size_t(std::max(0.0, start - 1));
    if (frame == frame_count - 1)
        return {first, points};
    return {first, std::min(points, size_t(start + shared + step))};
}

void apply_stroke_to_movie()
{
    movie* const shown = current_movie();
    RecordedStroke& recorded = recorded_stroke();
    if (!shown || !recorded.IsReady() || !movie_store_current_frame(shown))
        return;
    const ToolVariantInUse variant;
    movie_keep_own_layers(*shown);
    const LayersAboveMovie layers(*shown); // some brushes make one of their own
    if (!check_stroke_preconditions(StrokeCaller::Pen))
        return;
    const ModalMenuBar menus;
    const BusyCursor busy;
    set_pen_type();
    const StrokePointList whole = recorded.list;
    const BrushSavePnt centre = {.x = whole.CentreH(), .y = whole.CentreV()};
    const auto paint_part = [&](int frame) {
        const StrokePart part = stroke_part_of_frame(whole.Points().size(), shown->FrameCount(), frame);
        recorded.list.Clear();
        for (size_t i = part.first; i < part.end; ++i)
            recorded.list.Append(whole.Points()[i]);
        return paint_at_point(centre, true, {.check_abort = true});
    };
    change_movie_frames(*shown, false, paint_part, LayersInFrames::AsTheyWere);
    layers.LeaveOthersInFrame(*shown);
    recorded.list = whole;
}

void set_movie_grain_position()
{
    run_grain_position_dialog(chosen_grain());
}
