#include "tavolin/base/toolbox/progress.h"

#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/regions.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/upcalls/starting.h"

#include <algorithm>
#include <string>
#include <vector>

namespace
{

constexpr int16_t progress_dialog = 99;
constexpr int16_t stop_text_item = 2, bar_item = 3;

struct Level {
    std::string title;
    bool silent = false;
    bool pending = true; // not shown yet
    uint32_t start = 0;
    float fraction = 0;
    DialogPtr dialog = nullptr;
    bool tells_stop = false;
};

std::vector<Level> levels;
int silences = 0;
void (*silent_step)() = nullptr;
bool cancelled = false;

// Whatever the work draws into, the dialog is drawn on the screen.
class DialogPort
{
public:
    explicit DialogPort(DialogPtr dialog)
    {
        GetGWorld(&m_port, &m_device);
        MacSetPort(dialog);
    }
    ~DialogPort()
    {
        SetGWorld(m_port, m_device);
        present_screen();
    }
    DialogPort(const DialogPort&) = delete;
    DialogPort& operator=(const DialogPort&) = delete;

private:
    GrafPort* m_port = nullptr;
    GDHandle m_device = nullptr;
};

Rect bar_of(DialogPtr dialog)
{
    Rect bar = {};
    GetDialogItem(dialog, bar_item, nullptr, nullptr, &bar);
    return bar;
}

int filled_width(const Rect& bar, float fraction)
{
    return int(float(bar.right - bar.left) * fraction);
}

void progress_bar_proc(DialogPtr dialog, int16_t)
{
    if (levels.empty() || levels.back().dialog != dialog)
        return;
    constexpr float height = 6;
    const Rect bar = bar_of(dialog);
    const FRect trough = {float(bar.left), float(bar.top + bar.bottom) / 2 - height / 2, float(bar.right - bar.left),
                          height};
    FRect filled = trough;
    filled.width = float(filled_width(bar, levels.back().fraction));
    PortGraphics graphics(*dialog);
    graphics.FillPath(Path().RoundRectangle(trough, height / 2), theme::trough);
    if (filled.width >= height)
        graphics.FillPath(Path().RoundRectangle(filled, height / 2), theme::accent);
}

void move_bar(Level& level, float fraction)
{
    const Rect bar = bar_of(level.dialog);
    const bool moves = filled_width(bar, level.fraction) != filled_width(bar, fraction);
    level.fraction = fraction;
    if (!moves)
        return;
    const DialogPort port(level.dialog);
    progress_bar_proc(level.dialog, bar_item);
}

void redraw_when_uncovered(DialogPtr dialog)
{
    if (EmptyRgn(dialog->updateRgn))
        return;
    const DialogPort port(dialog);
    BeginUpdate(dialog);
    DrawDialog(dialog);
    EndUpdate(dialog);
}

void set_title_text(const std::string& title)
{
    uint8_t text[256];
    string_to_pstring(title, text);
    ParamText(nullptr, nullptr, nullptr, text);
}

void progress_show_dialog(Level& level)
{
    constexpr int16_t upper_quarter = 25;
    level.pending = false;
    set_title_text(level.title);
    level.dialog = get_new_dialog_placed(progress_dialog, nullptr, upper_quarter);
    if (!level.dialog)
        return; // the work goes on without it
    const Rect bar = bar_of(level.dialog);
    SetDialogItem(level.dialog, bar_item, userItem + itemDisable, progress_bar_proc, &bar);
    HideDialogItem(level.dialog, stop_text_item);
    MacShowWindow(level.dialog);
    UpdateWindow(level.dialog->native); // the event loop, which does that else, does not run
    const DialogPort port(level.dialog);
    BeginUpdate(level.dialog);
    DrawDialog(level.dialog);
    EndUpdate(level.dialog);
}

// Only work that asks can be stopped.
void tell_stop(Level& level)
{
    if (level.tells_stop || !progress_may_be_cancelled())
        return;
    level.tells_stop = true;
    const DialogPort port(level.dialog);
    ShowDialogItem(level.dialog, stop_text_item);
}

bool is_time_to_show(const Level& level, float fraction)
{
    constexpr uint32_t patience = 90; // ticks
    constexpr float nearly_done = 0.75f;
    return TickCount() - level.start > patience && fraction < nearly_done;
}

bool user_cancels()
{
    if (!progress_may_be_cancelled() || !user_abort_pressed())
        return false;
    cancelled = true;
    return true;
}

} // namespace

void progress_begin(const char* title)
{
    cancelled = false;
    progress_open(title, true);
}

void progress_open(const char* title, bool deferred)
{
    Level& level = levels.emplace_back();
    level.title = title ? title : "";
    level.silent = silences > 0 || start_up_in_progress();
    clear_user_abort();
    if (level.silent)
        return;
    set_cursor(cursor_busy);
    level.start = TickCount();
    if (!deferred)
        progress_show_dialog(level);
}

bool progress_update(float fraction, bool check_cancel)
{
    if (levels.empty() || levels.back().silent) {
        if (silent_step)
            silent_step();
        return false;
    }
    if (check_cancel && user_cancels())
        return true;
    Level& level = levels.back();
    fraction = std::clamp(fraction, 0.0f, 1.0f);
    if (level.pending && is_time_to_show(level, fraction))
        progress_show_dialog(level);
    if (!level.dialog)
        return false;
    if (check_cancel)
        tell_stop(level);
    show_progress_on_panel(fraction);
    redraw_when_uncovered(level.dialog);
    if (fraction > level.fraction)
        move_bar(level, fraction);
    return false;
}

void progress_end()
{
    if (levels.empty())
        return;
    if (DialogPtr dialog = levels.back().dialog) {
        if (!user_cancels())
            move_bar(levels.back(), 1);
        DisposeDialog(dialog);
        show_progress_on_panel(0);
    }
    const bool was_silent = levels.back().silent;
    levels.pop_back();
    if (levels.empty() && !was_silent)
        set_cursor(cursor_arrow);
    if (!levels.empty())
        set_title_text(levels.back().title);
}

int open_progress_dialogs()
{
    return int(levels.size());
}

void end_progress_above(int dialogs)
{
    while (open_progress_dialogs() > dialogs)
        progress_end();
}

bool progress_was_cancelled()
{
    return cancelled;
}

bool& progress_may_be_cancelled()
{
    static bool may = true;
    return may;
}

ProgressSilence::ProgressSilence(void (*at_each_step)()) : m_step_before(silent_step)
{
    ++silences;
    if (at_each_step)
        silent_step = at_each_step;
}

ProgressSilence::~ProgressSilence()
{
    --silences;
    silent_step = m_step_before;
}
