#include "tavolin/app/startup/quit.h"

#include "bristlon/engine/engine.h"
#include "platform/not_built.h"
#include "tavolin/app/binding/automatic_source.h"
#include "tavolin/app/binding/source_registry.h"
#include "tavolin/app/loop/event_loop.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_tracker.h"
#include "tavolin/views/document_windows.h"

namespace
{

bool quitting = false; // documents are closed, the engine has ended
bool agreed = false;
bool allowed = false;

} // namespace

bool quit_application()
{
    if (!loop_is_waiting() && !allowed)
        return false;
    allowed = false;
    if (!quitting) {
        quitting = true; // documents that close now are opened again at the next start
        run_if_built([&] { quitting = save_application_state() && close_all_documents(); });
        if (!quitting)
            return false;
        Bristlon_brush_terminate();
    }
    agreed = true;
    return true;
}

void allow_quitting()
{
    allowed = true;
}

bool is_quitting()
{
    return quitting;
}

bool quit_was_agreed()
{
    return agreed;
}

bool save_application_state()
{
    run_if_built([] { save_current_variant(); });
    run_if_built([] { save_last_brush(); });
    run_if_built([] { write_brush_tracker_lists(); });
    return true;
}

void app_shutdown()
{
    run_if_built([] { DataBinding::DataSourceRegistry::Instance().StoreAllAndDestroy(); });
}
