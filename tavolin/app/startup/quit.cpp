#include "tavolin/app/startup/quit.h"

#include "bristlon/engine/engine.h"
#include "platform/not_built.h"
#include "tavolin/app/binding/automatic_source.h"
#include "tavolin/app/binding/source_registry.h"
#include "tavolin/app/loop/event_loop.h"
#include "tavolin/brushes/brush_selection.h"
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
        bool closed = true;
        run_if_built([&] { closed = save_application_state() && close_all_documents(); });
        if (!closed)
            return false;
        Bristlon_brush_terminate();
        quitting = true;
    }
    agreed = true;
    return true;
}

void allow_quitting()
{
    allowed = true;
}

bool quit_was_agreed()
{
    return agreed;
}

bool save_application_state()
{
    run_if_built([] { save_current_variant(); });
    run_if_built([] { save_last_brush(); });
    return true;
}

void app_shutdown()
{
    run_if_built([] { DataBinding::DataSourceRegistry::Instance().StoreAllAndDestroy(); });
}
