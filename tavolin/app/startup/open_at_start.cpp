#include "tavolin/upcalls/first_document.h"

#include "platform/toolbox/events.h"
#include "platform/windows/window.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/base/binding/preference_values.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/commands/document_commands.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/welcome/welcome_book.h"

#include <utility>

namespace
{

bool open_command_line_documents()
{
    int16_t kind = 0;
    int16_t count = 0;
    std::vector<std::wstring> files;
    GetAppParms(&kind, &count, &files);
    for (const std::wstring& file : files)
        open_outside_file(file);
    return current_document() != nullptr; // some files are none
}

// Editions may begin with a sketchbook, the way the painter chose.
bool open_first_sketchbook()
{
    if (!feature_enabled("Sketchbook") || touch_mode_is_on())
        return false;
    int16_t mode = 3; // nothing, until the painter chooses
    DataBinding::read_preference("Dialog-Prefs-AtLaunch", mode);
    const bool started = Drafton::start_sketchbook(mode);
    Drafton::get_sketchbook().ImportPendingPages();
    return started && current_document();
}

} // namespace

bool open_first_document()
{
    tell_damaged_contents();
    const bool recovered = open_recovered_documents();
    if (open_command_line_documents() || recovered || reopen_documents_at_start() || open_first_sketchbook())
        return true;
    if (touch_mode_is_on())
        return true; // it has a dialog for that
    advance_offline_tip();
    if (preference_record().Get<bool>(preference_field::welcome_at_start))
        show_welcome_book_soon(WelcomePage::Welcome, true);
    else
        open_first_paper();
    return true;
}

static bool paper_waits = false;

void open_first_paper()
{
    paper_waits = dropped_files_wait();
    if (paper_waits)
        return;
    RECT inside;
    GetClientRect(program_windows().client, &inside);
    NewDocument first; // shown whole at 100%
    first.width = inside.right - GetSystemMetrics(SM_CXVSCROLL);
    first.height = inside.bottom - GetSystemMetrics(SM_CYHSCROLL);
    open_new_document(first);
}

void open_paper_that_waited()
{
    if (std::exchange(paper_waits, false) && !current_document())
        open_first_paper();
}
