#include "tavolin/io/movies/movie_navigation.h"

#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/item_numbers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr int16_t clone_source_ends = 265; // message
constexpr uint16_t set_clone_source_opcode = 76;

// How far the frames of a clone source are ahead of the current movie's.
struct CloneDistance {
    int chosen_at = 0; // the source's frame when it was chosen
    int frames = 0;
    bool pending = false; // counts from the next step on
};

CloneDistance& clone_distance()
{
    static CloneDistance distance;
    return distance;
}

// The movie that is the clone source of this one, or null.
movie* followed_movie(const movie& shown)
{
    picture* const source = clone_points().clone_source;
    if (!clone_source_is_movie() || !source || !source->is_canvas || source == shown.document)
        return nullptr;
    return static_cast<canvas*>(source)->frame_of;
}

class GoToFrameDialog : public CDialogHandler
{
public:
    explicit GoToFrameDialog(const movie& shown) : CDialogHandler({.dialog = 168}), m_count(shown.CountWithNewFrame())
    {
        m_fields.AddIntField(kNumber, 1, m_count, 1);
        SetItemNumber(kNumber, shown.current_frame + 1);
        SelectDialogItemText(Dialog(), kNumber, 0, 32767);
    }

    int16_t number = 0;

private:
    enum Item : int16_t { kNumber = 3 };

    bool FilterKey(uint8_t, const EventRecord& event) override { return m_fields.HandleArrowKey(kNumber, event); }
    bool Accept() override { return get_item_short(ItemHandle(kNumber), &number, 1, int16_t(m_count)); }

    const int m_count;
    EditControlHelper m_fields{Dialog()};
};

// The frame that is shown already keeps its steps of Undo.
void leave_for_frame(int frame)
{
    if (const movie* const shown = current_movie(); shown && shown->current_frame != frame)
        movie_go_to_frame_and_follow(frame);
}

} // namespace

bool movie_go_to_frame_and_follow(int frame, bool blank)
{
    movie* const shown = current_movie();
    if (!shown)
        return false;
    keep_clone_distance(*shown);
    if (!movie_go_to_frame(shown, frame, blank))
        return false;
    clone_source_follow(*shown);
    update_last_effect_items();
    return true;
}

bool movie_next_frame(bool blank)
{
    movie* const shown = current_movie();
    if (!shown)
        return false;
    keep_clone_distance(*shown);
    return movie_store_current_frame(shown) && // by which a new one may get another number
           movie_go_to_frame_and_follow(shown->current_frame + 1, blank);
}

void movie_previous_frame()
{
    if (const movie* const shown = current_movie(); shown && shown->current_frame > 0)
        movie_go_to_frame_and_follow(shown->current_frame - 1);
}

void movie_first_frame()
{
    leave_for_frame(0);
}

void movie_last_frame()
{
    if (const movie* const shown = current_movie())
        leave_for_frame(shown->CountWithNewFrame() - 1);
}

void movie_go_to_frame_dialog()
{
    movie* const shown = current_movie();
    if (!shown)
        return;
    int16_t number = 0;
    {
        GoToFrameDialog dialog(*shown);
        if (!dialog.IsOpen() || !dialog.RunModal())
            return;
        number = dialog.number;
    }
    leave_for_frame(number - 1);
}

void set_movie_clone_source()
{
    canvas* const document = current_document();
    const movie* const shown = current_movie();
    if (!shown)
        return;
    clone_points().clone_source = document;
    reset_clone_points();
    clone_source_is_movie() = true;
    clone_distance() = {.chosen_at = shown->current_frame, .pending = true};
    rebuild_window_menu();
    record_script_pstring(set_clone_source_opcode, document->file_name);
}

void keep_clone_distance(const movie& shown)
{
    CloneDistance& distance = clone_distance();
    if (!followed_movie(shown) || !distance.pending)
        return;
    distance.frames = distance.chosen_at - shown.current_frame;
    distance.pending = false;
}

bool clone_source_follow(const movie& shown, bool tell)
{
    movie* const followed = followed_movie(shown);
    if (!followed)
        return true;
    const int frame = shown.current_frame + clone_distance().frames;
    if (followed->HasFrame(frame))
        return movie_go_to_frame(followed, frame);
    if (tell)
        show_alert_message(clone_source_ends);
    return false;
}
